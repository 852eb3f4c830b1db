// The gallery of the UI kit. The address picks the section and the look: index.html?theme=light&density=compact#rows
import '../../../src/ground/design/index.css'
import './gallery.css'
import { type ComponentType, StrictMode, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { Controls } from './controls.tsx'
import { Foundations } from './foundations.tsx'
import { Identity } from './identity.tsx'
import { NewGroup, NobodyToAdd } from './member-picker.tsx'
import { Confirm, ConfirmWord, Dialog, Menus, Toasts, ToastsOverDialog } from './overlays.tsx'
import { Panes, States } from './panes.tsx'
import { MasterDetail, SaveBars, SettingRows } from './settings.tsx'

/**
 * Each key is the address hash, the tab's text, the data-section value and the hidden heading in
 * one, so renaming a key changes the links into the gallery as well.
 */
const SECTIONS: Record<string, ComponentType> = {
  foundations: Foundations,
  controls: Controls,
  identity: Identity,
  settings: SettingRows,
  'save-bars': SaveBars,
  'master-detail': MasterDetail,
  panes: Panes,
  states: States,
  menus: Menus,
  toasts: Toasts,
  dialog: Dialog,
  confirm: Confirm,
  'confirm-word': ConfirmWord,
  'toasts-over-dialog': ToastsOverDialog,
  picker: NewGroup,
  'picker-empty': NobodyToAdd,
}

/**
 * Kept outside the component so that it stays the same function between renders; a new one each
 * time would make React unsubscribe and subscribe again.
 */
function onHashChange(listener: () => void) {
  window.addEventListener('hashchange', listener)
  return () => window.removeEventListener('hashchange', listener)
}

function Gallery() {
  // '#menus' gives 'menus', and an empty hash falls back to 'foundations'. The tabs are plain
  // links: following one changes the hash, and the event redraws the gallery.
  const shown = useSyncExternalStore(onHashChange, () => location.hash.slice(1) || 'foundations')
  // A hash that names no section gives undefined, and the page then shows the tabs and an empty
  // main.
  const Section = SECTIONS[shown]
  return (
    <>
      <nav className="tabs" aria-label="Sections">
        {Object.keys(SECTIONS).map((name) => (
          <a key={name} className="tab" href={`#${name}`} aria-current={name === shown ? 'page' : undefined}>
            {name}
          </a>
        ))}
      </nav>
      <main data-section={shown}>
        <h1 className="sr">{shown}</h1>
        {Section && <Section />}
      </main>
    </>
  )
}

// Runs before the first render, so sections are drawn with their theme and density already set:
// theme=light becomes data-theme="light" on the html element.
Object.assign(document.documentElement.dataset, Object.fromEntries(new URLSearchParams(location.search)))

const root = document.getElementById('root')
if (!root) throw new Error('The gallery has no root element')
createRoot(root).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
)
