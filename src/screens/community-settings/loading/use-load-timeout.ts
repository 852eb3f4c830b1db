import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/gateway/load-timeout.ts'

/** True once the answer to `ask` is overdue. Each ask is a new object; null means that nothing is awaited. */
export function useLoadTimeout(ask: object | null): boolean {
  const [overdue, setOverdue] = useState<object | null>(null)
  useEffect(() => {
    if (ask) return systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => setOverdue(ask))
  }, [ask])
  return ask !== null && overdue === ask
}
