import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'

/** The time of day, renewed on an interval. */
export function useNowTick(intervalMs = 30_000): number {
  const [now, setNow] = useState(systemClock.now)
  useEffect(() => systemClock.every(intervalMs, () => setNow(systemClock.now())), [intervalMs])
  return now
}
