import { useEffect, useState } from 'react'
import type { Clock } from '../../../../shared/clock.ts'
import { useMovingHand } from '../rows/index.ts'
import type { Toast } from './toasts.ts'

const SETTLES_MS = 1000 // after the hand has come to rest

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

/**
 * Keeps the stack as it was when one of its toasts was opened by mouse or finger, until the hand rests: who clicks again,
 * since nothing seems to happen, would open the next one.
 */
export function useStillStack(clock: Clock) {
  const [still, setStill] = useState(MOVING)
  const isMoving = useMovingHand()
  useEffect(
    () => (still === MOVING || isMoving ? undefined : clock.after(SETTLES_MS, () => setStill(MOVING))),
    [clock, still, isMoving],
  )
  function keepPlace(id: number, card: HTMLElement) {
    const place = { id, width: card.offsetWidth, height: card.offsetHeight }
    const stackBottom = card.closest('.toasts')?.getBoundingClientRect().bottom ?? innerHeight
    setStill(({ opened, bottom = innerHeight - stackBottom }) => ({ opened: [...opened, place], bottom }))
  }
  return { ...still, keepPlace }
}
