import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'

/** How long a screen waits for the answer to a read before it says that it couldn't load. */
export const SCHEDULE_LOAD_TIMEOUT_MS = 10_000

/** True once the answer to `read` is overdue. Another one starts the clock anew; null means that nothing is awaited. */
export function useLoadTimeout(read: string | object | null): boolean {
  const [overdue, setOverdue] = useState<typeof read>(null)
  if (overdue !== null && overdue !== read) setOverdue(null)
  useEffect(() => {
    if (read !== null) return systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => setOverdue(read))
  }, [read])
  return read !== null && overdue === read
}
