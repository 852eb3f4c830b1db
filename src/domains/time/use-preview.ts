import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { useStable } from '../../ground/state/latest.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../ground/state/load-timeout.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { PreviewType } from './previews.ts'
import type { TimeFrame } from './state.ts'
import { useTimeApi } from './sync.ts'

/** Waits for one preview at a time, for ten seconds, and no longer than the screen is open. */
export function usePreview<Type extends PreviewType>(type: Type) {
  const claimPreview = useTimeApi((api) => api.claimPreview)
  const [waiting, setWaiting] = useState(false)
  const stops = useOnce<(() => void)[]>(() => [])

  const cancel = useStable(() => {
    for (const stop of stops.splice(0)) stop()
    setWaiting(false)
  })
  useEffect(() => cancel, [cancel])

  /** Call it before sending the frame with that nonce. An earlier wait ends without a word. */
  const expect = useStable((nonce: string, onAnswer: (frame: TimeFrame<Type>) => void, onTimeout?: () => void) => {
    cancel()
    setWaiting(true)
    stops.push(
      claimPreview(type, nonce, (frame) => {
        cancel()
        onAnswer(frame)
      }),
      systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => {
        cancel()
        onTimeout?.()
      }),
    )
  })
  return { waiting, expect, cancel }
}
