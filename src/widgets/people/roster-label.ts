import { useEffect, useReducer } from 'react'
import type { Presence } from '../../../shared/frames/index.ts'
import { activeCustomStatus, customStatusLabel, isPresent, presenceSubLabel } from '../../ground/ui/identity/index.ts'

const AGEING_STEP_MS = 30_000

/** The line under someone's name: their own words while they are here, else their presence. */
function rosterSubLabel({ status, lastSeen, customStatus, mobile }: Presence, now = Date.now()): string {
  const words = isPresent(status) && customStatusLabel(activeCustomStatus(customStatus, now))
  return words || presenceSubLabel(status, lastSeen, mobile, now)
}

/** Keeps up with the time: "just now" ages, and a status ends. Empty unless `shown`. */
export function useRosterSubLabel(person: Presence, shown: boolean): string {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const ages = shown && Boolean(isPresent(person.status) ? person.customStatus?.expiresAt : person.lastSeen)
  useEffect(() => {
    if (!ages) return
    const timer = setInterval(redraw, AGEING_STEP_MS)
    return () => clearInterval(timer)
  }, [ages])
  return shown ? rosterSubLabel(person) : ''
}
