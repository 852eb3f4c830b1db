import { type RefObject, useEffect } from 'react'
import { useStable } from '../../state/latest.ts'
import { listen } from './events.ts'
import { isComposing, isTextEntry, typesText } from './keys.ts'
import { cutOffConversation } from './last-input.ts'
import { isReservedKeybindCode } from './reserved-keys.ts'

const OVERLAY_ANCESTORS = '[role="menu"], [role="dialog"], [role="alertdialog"]'
/** While the call is minimised, its controlled screen takes no keys. */
const APP_MODALS = '[aria-modal="true"], .control-surface:not([inert] *)'

function startsAMessage(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || !typesText(event) || isComposing(event)) return false
  if (event.key === ' ' && cutOffConversation() === null) return false // it presses a button, or scrolls
  return !isReservedKeybindCode(event.code)
}

interface FocusState {
  root: Element | null
  activeElement: Element | null
  doc: Document
}

function isThreadInFront({ root, activeElement, doc }: FocusState): boolean {
  if (isTextEntry(activeElement) || activeElement?.closest(OVERLAY_ANCESTORS)) return false
  if (doc.querySelector(APP_MODALS) || !root?.getClientRects().length) return false
  return doc.fullscreenElement?.contains(root) ?? true
}

const shouldFocusComposer = (event: KeyboardEvent, state: FocusState) => startsAMessage(event) && isThreadInFront(state)

/** Typing anywhere starts a message. The key isn't cancelled, so it lands in the composer that now has the focus. */
export function useTypeToFocus(thread: { rootRef: RefObject<Element | null>; focusComposer(): void }): void {
  const onKeyDown = useStable((event: KeyboardEvent) => {
    const state = { root: thread.rootRef.current, activeElement: document.activeElement, doc: document }
    if (shouldFocusComposer(event, state)) thread.focusComposer()
  })
  useEffect(() => listen(window, 'keydown', onKeyDown), [onKeyDown])
}
