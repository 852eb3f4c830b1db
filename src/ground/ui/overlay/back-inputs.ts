import { goBack } from './back.ts'
import { endAll, listen } from './events.ts'

const MOUSE_BACK = 3
const MOUSE_FORWARD = 4

/** Alt, and no other modifier. */
export const bare = (event: Pick<KeyboardEvent, 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>): boolean =>
  event.altKey && !event.ctrlKey && !event.metaKey && !event.shiftKey

const isSideButton = ({ button }: MouseEvent) => button === MOUSE_BACK || button === MOUSE_FORWARD

function onKeyDown(event: KeyboardEvent) {
  const back = event.key === 'BrowserBack' || (event.key === 'ArrowLeft' && bare(event))
  const forward = event.key === 'BrowserForward' || (event.key === 'ArrowRight' && bare(event))
  if (back || forward) event.preventDefault()
  if (back && !event.repeat) goBack('keyboard')
}

function onMouseDown(event: MouseEvent) {
  if (!isSideButton(event)) return
  event.preventDefault()
  // Otherwise the press would close a popover as a press outside, and the release would close a second layer.
  event.stopImmediatePropagation()
}

function onMouseUp(event: MouseEvent) {
  if (isSideButton(event)) event.preventDefault()
  if (event.button === MOUSE_BACK) goBack()
}

/** Turns the Back key, Alt+Left and the mouse's back button into Back. The page itself never navigates. */
export const installBackInputs = (target: Window): (() => void) =>
  endAll(
    listen(target, 'keydown', onKeyDown, true),
    listen(target, 'mousedown', onMouseDown, true),
    listen(target, 'mouseup', onMouseUp, true),
  )
