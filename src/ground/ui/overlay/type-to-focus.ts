import { type RefObject, useEffect } from 'react'
import { useStable } from '../../state/latest.ts'
import { listen } from './events.ts'
import { isComposing, isTextEntry, typesText } from './keys.ts'
import { isAdrift, MODAL, tellLostWords } from './last-input.ts'
import { isReservedKeybindCode } from './reserved-keys.ts'

const DIALOG = '[role="dialog"], [role="alertdialog"]'
const LETTER = /^\p{L}$/u
const SLIDER = 'input[type="range"]' // takes no letters, as whoever has set the volume of a call knows
/** While the call is minimised, its controlled screen takes no keys. */
const APP_MODALS = '[aria-modal="true"], .control-surface:not([inert] *)'

const typesFreely = (event: KeyboardEvent): boolean =>
  !event.defaultPrevented && typesText(event) && !isComposing(event) && !isReservedKeybindCode(event.code)

/** Whether someone who is in no field begins to write. A blank presses what has the focus. */
export const startsWords = (event: KeyboardEvent): boolean => event.key !== ' ' && typesFreely(event)

const startsAMessage = (event: KeyboardEvent) => startsWords(event) || (isAdrift() && typesFreely(event))

interface FocusState {
  root: Element | null
  activeElement: Element | null
  doc: Document
}

function isThreadInFront({ root, activeElement, doc }: FocusState): boolean {
  const takesLetters = isTextEntry(activeElement) || activeElement?.closest(DIALOG)
  if (takesLetters && !activeElement?.matches(SLIDER)) return false
  if (doc.querySelector(APP_MODALS) || !root?.getClientRects().length) return false
  return doc.fullscreenElement?.contains(root) ?? true
}

/** Over a profile or a picture, say, where one may believe to be writing. A ring knows which keys are meant for it. */
const isLostInDialog = ({ key }: KeyboardEvent, { activeElement }: FocusState) =>
  LETTER.test(key) && !isTextEntry(activeElement) && !!activeElement?.closest(`${MODAL}:not(.urgent *)`)

/** Typing anywhere starts a message. The key isn't cancelled, so it lands in the composer that now has the focus. */
export function useTypeToFocus(thread: { rootRef: RefObject<Element | null>; focusComposer(): void }): void {
  const onKeyDown = useStable((event: KeyboardEvent) => {
    const state = { root: thread.rootRef.current, activeElement: document.activeElement, doc: document }
    if (!startsAMessage(event)) return
    if (isThreadInFront(state)) thread.focusComposer()
    else if (isLostInDialog(event, state)) tellLostWords()
  })
  useEffect(() => listen(window, 'keydown', onKeyDown), [onKeyDown])
}
