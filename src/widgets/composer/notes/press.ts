import type { MouseEvent, PointerEvent } from 'react'
import type { NoteKind, NoteRecorder } from '../../../domains/media/index.ts'
import { endAll, listen } from '../../../ground/ui/overlay/index.ts'

/** Watches the whole page, since the pressed button may be gone by the time of the release. */
function watchRelease({ currentTarget, pointerId }: PointerEvent, onRelease: (inside: boolean) => void) {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
  function onEnd({ pointerId: ended, type, clientX: x, clientY: y }: globalThis.PointerEvent) {
    if (ended !== pointerId) return
    stop()
    onRelease(type === 'pointerup' && x >= left && x <= right && y >= top && y <= bottom)
  }
  const stop = endAll(listen(window, 'pointerup', onEnd, true), listen(window, 'pointercancel', onEnd, true))
}

/** A press records while it is held, or hands-free if it is short. Enter and Space record hands-free. */
export const notePress = (recorder: NoteRecorder, kind: NoteKind) => ({
  style: { touchAction: 'none' }, // or the browser ends the press of a finger that moves a little, to scroll
  onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return
    watchRelease(event, (inside) => recorder.release(inside))
    void recorder.start(kind, 'hold')
  },
  onClick(event: MouseEvent) {
    if (event.detail === 0) void recorder.start(kind, 'free')
  },
})
