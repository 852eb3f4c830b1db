import { useEffect, useReducer } from 'react'
import { systemClock } from '../../../../shared/clock.ts'

/** The time of day. Redraws every second until `until`. */
export function useDirectClock(until: number | null): number {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const now = systemClock.now()
  const isCounting = until !== null && until > now
  useEffect(() => (isCounting ? systemClock.every(1000, redraw) : undefined), [isCounting])
  return now
}
