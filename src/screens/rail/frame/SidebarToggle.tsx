import PanelLeftClose from 'lucide-react/icons/panel-left-close'
import PanelLeftOpen from 'lucide-react/icons/panel-left-open'
import { useEffect, useId, useRef } from 'react'
import { flushSync } from 'react-dom'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { closeAllPopovers, letterOf } from '../../../ground/ui/overlay/index.ts'
import { getSidebarCollapsed, setSidebarCollapsed, useSidebarCollapsed } from '../../../ground/ui/panes/index.ts'
import styles from './CommunityRail.module.css'
import { RAIL_COLUMN_ID, useColumnHasCall } from './column.ts'

const SIDEBAR_SHORTCUT_LABEL = 'Ctrl+Shift+B'
const SIDEBAR_SHORTCUT_ARIA = 'Control+Shift+B'

const isSidebarShortcut = (event: KeyboardEvent): boolean =>
  event.ctrlKey && event.shiftKey && !event.altKey && !event.metaKey && letterOf(event) === 'b'

/** `toggle` takes the focus if the focused element disappears: the column, or an icon shown only while folded. */
function toggleSidebar(toggle: HTMLElement | null) {
  flushSync(closeAllPopovers)
  const focused = document.activeElement
  const wasInColumn = document.getElementById(RAIL_COLUMN_ID)?.contains(focused)
  flushSync(() => setSidebarCollapsed(!getSidebarCollapsed()))
  if (wasInColumn || !focused?.isConnected) toggle?.focus()
}

export function SidebarToggle() {
  const collapsed = useSidebarCollapsed()
  const hidesCall = useColumnHasCall() && collapsed
  const button = useRef<HTMLButtonElement>(null)
  const callNote = useId()

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isSidebarShortcut(event) || event.defaultPrevented || event.repeat) return
      if (document.querySelector('[aria-modal="true"]')) return
      event.preventDefault()
      toggleSidebar(button.current)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])

  return (
    <IconButton
      ref={button}
      icon={collapsed ? PanelLeftOpen : PanelLeftClose}
      label="Sidebar"
      title={`${collapsed ? 'Show sidebar' : 'Hide sidebar'}${hidesCall ? ' — you’re in a call' : ''} (${SIDEBAR_SHORTCUT_LABEL})`}
      className={styles.toggle}
      aria-expanded={!collapsed}
      aria-controls={RAIL_COLUMN_ID}
      aria-keyshortcuts={SIDEBAR_SHORTCUT_ARIA}
      aria-describedby={hidesCall ? callNote : undefined}
      onClick={() => toggleSidebar(button.current)}
    >
      {hidesCall && (
        <span className={styles.inCall}>
          <span id={callNote} className="sr">
            You’re in a call
          </span>
        </span>
      )}
    </IconButton>
  )
}
