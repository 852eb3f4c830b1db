import { useEffect, useReducer } from 'react'
import { activeCustomStatus } from '../../../../shared/custom-status.ts'
import type { CustomStatus } from '../../../../shared/frames/index.ts'

const LOOK_AGAIN_MS = 60_000 // timers pause while the computer sleeps

/** The status for as long as it lasts: the component redraws when it ends. */
export function useActiveStatus(status: CustomStatus | null | undefined): CustomStatus | undefined {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const active = activeCustomStatus(status)
  useEffect(() => {
    if (!active?.expiresAt) return
    const timer = setTimeout(redraw, Math.min(active.expiresAt - Date.now(), LOOK_AGAIN_MS))
    return () => clearTimeout(timer)
  })
  return active
}
