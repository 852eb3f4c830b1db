// Clocks that move only when what a screen shows can change.
import { useEffect, useMemo, useState } from 'react'
import { MINUTE_MS } from '../../../shared/days.ts'
import type { AbsenceWindow, WorkingHoursProjection } from '../../../shared/frames/index.ts'
import { nextAbsenceFlip, nextWorkingTransition } from '../../../shared/time/working-hours.ts'

/**
 * `setTimeout` keeps its delay in a signed 32-bit number. A longer one would overflow and fire at
 * once, so long waits go in steps of this length.
 */
const MAX_TIMEOUT_MS = 2_147_483_000
/**
 * A change that is already due, as when new lists meet an old `now`, still waits this long, so
 * renders can't chase each other without a pause.
 */
const MIN_TIMEOUT_MS = 250
const QUARTER_MS = 15 * MINUTE_MS
const PAST_QUARTER_MS = 50

type Hours = readonly (WorkingHoursProjection | undefined)[]
type Absences = readonly (AbsenceWindow | undefined)[]

const NO_ABSENCES: Absences = []

/** Infinity when nothing will change. Hours also change just after `until`, when they become unknown. */
function nextChange(hours: Hours, absences: Absences, now: number): number {
  let next = Infinity
  for (const one of hours) {
    if (!one) continue
    next = Math.min(next, nextWorkingTransition(one, now) ?? Infinity)
    // With `until` at 1000 the change is at 1001. Once `now` is there, the test fails and the same
    // end isn't found again.
    if (one.until !== undefined && one.until >= now) next = Math.min(next, one.until + 1)
  }
  for (const absence of absences) next = Math.min(next, nextAbsenceFlip(absence, now) ?? Infinity)
  return next
}

/** A time that moves when anyone's hours or absence change. The lists are compared by identity. */
export function useWorkingHoursNow(hours: Hours, absences = NO_ABSENCES): number {
  const [now, setNow] = useState(Date.now)
  const next = useMemo(() => nextChange(hours, absences, now), [hours, absences, now])

  useEffect(() => {
    if (next === Infinity) return
    let timer: ReturnType<typeof setTimeout>
    function arm() {
      const wait = Math.max(MIN_TIMEOUT_MS, next - Date.now())
      timer = wait > MAX_TIMEOUT_MS ? setTimeout(waitOn, MAX_TIMEOUT_MS) : setTimeout(arrive, wait)
    }
    // `next` usually stays the same here, so the effect won't run again and the rest of the wait
    // must be armed by hand.
    function waitOn() {
      setNow(Date.now())
      arm()
    }
    // If the timer fires early by the wall clock, `now` still reaches `next`. Left short of it,
    // `next` would stay equal, the effect wouldn't run and the clock would stop.
    const arrive = () => setNow(Math.max(Date.now(), next))
    arm()
    return () => clearTimeout(timer)
  }, [next])
  return now
}

/**
 * Ticks at once when it becomes active. While inactive it keeps the last time and holds no timer.
 */
export function useQuarterHourNow(active: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!active) return
    let timer: ReturnType<typeof setTimeout>
    function tick() {
      const time = Date.now()
      setNow(time)
      // Measured from the wall clock at each tick, so late timers don't add up.
      timer = setTimeout(tick, QUARTER_MS - (time % QUARTER_MS) + PAST_QUARTER_MS)
    }
    tick()
    return () => clearTimeout(timer)
  }, [active])
  return now
}
