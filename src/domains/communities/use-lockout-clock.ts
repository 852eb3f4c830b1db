import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { MINUTE_MS } from '../../../shared/days.ts'
import { useStable } from '../../ground/state/latest.ts'

const LOCKOUT_TICK_MS = MINUTE_MS

/** The time now, renewed every minute while there is a lockout. Once it has ended, every tick calls `onExpired`. */
export function useLockoutClock(lockedUntil: number | null | undefined, onExpired: () => void): number {
  const [now, setNow] = useState(Date.now)
  const expire = useStable(onExpired)

  useEffect(() => {
    if (typeof lockedUntil !== 'number') return
    setNow(Date.now())
    return systemClock.every(LOCKOUT_TICK_MS, () => {
      setNow(Date.now())
      if (Date.now() >= lockedUntil) expire()
    })
  }, [lockedUntil, expire])

  return now
}
