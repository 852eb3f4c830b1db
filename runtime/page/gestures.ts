/*
 * Turns what a person does in the page into messages on the line: followed links, right clicks and
 * focus. Links and right clicks go through byDefault, so a page that prevents the default causes
 * no report. Focus runs one of two ways: either the document's own focus is told to the line, or
 * the line's word replaces document.hasFocus and raises the events. Closing sends no message; it
 * is told apart from leaving a page by the time since the last navigation.
 */
import type { RightClick } from '../bridge/messages.ts'
import type { Line } from './line.ts'

const MIDDLE_BUTTON = 1
const LEAVING_MS = 1000

/**
 * The path runs from the innermost element outwards, so a click on an image inside a link still
 * finds the link.
 */
const linkOf = (event: Event) => event.composedPath().find((target) => target instanceof HTMLAnchorElement)

/** Runs after the page's own listeners, and only for what they left alone. */
function byDefault(type: 'click' | 'auxclick' | 'contextmenu', act: (event: MouseEvent) => void) {
  const last = (event: MouseEvent) => event.defaultPrevented || act(event)
  const moveToTheEnd = () => {
    // Adding a listener that is already there keeps its old place. Removing it first puts it
    // behind those that the page has added to the window since.
    removeEventListener(type, last)
    addEventListener(type, last)
  }
  addEventListener(type, moveToTheEnd, { capture: true })
}

/** New windows are never opened, only reported. */
export function reportNewWindows(line: Line) {
  function followLink(event: MouseEvent) {
    const link = linkOf(event)
    const apart = link?.target === '_blank' || event.button === MIDDLE_BUTTON || event.ctrlKey || event.shiftKey
    // The right button raises auxclick too, with button 2, and must not open the link.
    if (!link?.href || !apart || event.button > MIDDLE_BUTTON) return
    event.preventDefault()
    line.tell({ kind: 'open', url: link.href })
  }
  byDefault('click', followLink)
  byDefault('auxclick', followLink)
  window.open = (url) => {
    // A relative address is resolved as the page would do it, since the receiver doesn't know the
    // page's base.
    line.tell({ kind: 'open', url: url ? new URL(url, document.baseURI).href : 'about:blank' })
    return null
  }
}

function describe(event: MouseEvent): RightClick {
  // The first entry is the real target even inside an open shadow tree, where event.target would
  // name the host.
  const [target] = event.composedPath()
  const field = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : null
  const rich = target instanceof HTMLElement && target.isContentEditable
  return {
    x: event.clientX,
    y: event.clientY,
    selectionText: String(getSelection() ?? ''),
    isEditable: field ? !field.readOnly && !field.disabled : rich,
    canEditRichly: rich,
    canUndo: document.queryCommandEnabled('undo'),
    canRedo: document.queryCommandEnabled('redo'),
    canSelectAll: field?.value !== '',
    isPassword: field?.type === 'password',
    linkURL: linkOf(event)?.href ?? '',
    image: target instanceof HTMLImageElement ? { url: target.currentSrc, loaded: target.naturalWidth > 0 } : null,
  }
}

export const reportRightClicks = (line: Line) =>
  byDefault('contextmenu', (event) => {
    event.preventDefault()
    // The click must be described at once, because composedPath is empty after the event has been
    // dispatched.
    line.tell({ kind: 'right-click', click: describe(event) })
  })

/** On a display, the window system decides who has the focus. */
export function reportFocus(line: Line) {
  const report = () => line.tell({ kind: 'focus', focused: document.hasFocus() })
  // The load event reports the state at the start, when neither focus nor blur may have come.
  for (const type of ['focus', 'blur', 'load']) addEventListener(type, report)
}

/** Without a display, the main process does. */
export function followFocus(line: Line) {
  let focused = true
  Document.prototype.hasFocus = () => focused
  line.listen((message) => {
    if (message.kind !== 'focus' || message.focused === focused) return
    // Set before the event goes out, so that a listener which calls hasFocus gets the new answer.
    focused = message.focused
    dispatchEvent(new FocusEvent(focused ? 'focus' : 'blur'))
  })
}

/** The window's close button then raises a dialog, which the runtime answers for the program. */
export function askBeforeClosing() {
  // Before the first navigation the difference is infinite, so closing then raises the dialog.
  let navigatedAt = Number.NEGATIVE_INFINITY
  navigation.addEventListener('navigate', (event) => {
    if (!event.destination.sameDocument) navigatedAt = performance.now()
  })
  addEventListener('beforeunload', (event) => {
    // A navigation 200 ms ago lets the page go without a dialog; after 1500 ms the unload counts
    // as closing.
    if (performance.now() - navigatedAt > LEAVING_MS) event.preventDefault()
  })
}
