import { useEffect, useState } from 'react'
import type { Clock } from '../../../../shared/clock.ts'
import { isOnItsWaySince } from '../controls/index.ts'
import type { Toast } from './toasts.ts'

const STILL_MS = 2000 // longer than until someone clicks again, since nothing seems to happen
const LOOK_MS = 50

/** Where a toast stood that was opened. */
export interface OpenedToast extends Pick<Toast, 'id'> {
  width: number
  height: number
}

interface StillStack {
  opened: readonly OpenedToast[]
  /** Of the stack, which stands on the composer of whatever is opened. */
  bottom: number | undefined
}

const MOVING: StillStack = { opened: [], bottom: undefined }

/** Keeps the stack as it was when one of its toasts was opened by mouse or finger: a second click would open the next one. */
export function useStillStack(clock: Clock, noteMove: () => void) {
  const [still, setStill] = useState(MOVING)
  useEffect(() => {
    if (still === MOVING) return
    let stop = clock.after(STILL_MS, settle)
    function settle() {
      if (isOnItsWaySince(performance.now())) {
        stop = clock.after(LOOK_MS, settle)
        return
      }
      noteMove()
      setStill(MOVING)
    }
    return () => stop()
  }, [clock, still, noteMove])
  function keepPlace(id: number, card: HTMLElement) {
    const place = { id, width: card.offsetWidth, height: card.offsetHeight }
    const stackBottom = card.closest('.toasts')?.getBoundingClientRect().bottom ?? innerHeight
    setStill(({ opened, bottom = innerHeight - stackBottom }) => ({ opened: [...opened, place], bottom }))
  }
  return { ...still, keepPlace }
}
