// Whether a member is at work or on leave at some moment, and when that changes.
import { twoDigits } from '../days.ts'
import type { AbsenceWindow, WorkingHoursProjection } from '../frames/index.ts'
import { calendarDayLabel, calendarDayShortLabel } from './calendar-days.ts'
import { calendarDayInZone, isValidTimeZone, zonedDateParts } from './zones.ts'

/**
 * `zonedDateParts` throws for a name that the platform rejects, so a missing or unknown zone
 * becomes UTC first.
 */
const safeZone = (zone: string | null | undefined): string => (zone && isValidTimeZone(zone) ? zone : 'UTC')

/** Null when unknown. Of two changes at one instant, the later listed counts. */
export function workingHoursAt(hours: WorkingHoursProjection, now: number): boolean | null {
  // The instant `until` itself still counts as known; without one the projection does not run out.
  if (hours.until !== undefined && now > hours.until) return null
  let latest = { at: -Infinity, working: hours.working }
  // The list may be in any order. Starting at -Infinity lets any past change replace the initial
  // value, and `>=` rather than `>` makes the later listed win a tie.
  for (const change of hours.transitions ?? []) if (change.at <= now && change.at >= latest.at) latest = change
  return latest.working
}

/**
 * Scans the whole list for the earliest change strictly after `now`, as the order is not relied
 * on. A change at `now` already counts in `workingHoursAt`.
 */
export function nextWorkingTransition({ transitions = [] }: WorkingHoursProjection, now: number): number | null {
  let next: number | null = null
  for (const { at } of transitions) if (at > now && (next === null || at < next)) next = at
  return next
}

/** "09:05" */
export function memberLocalTime(zone: string | null | undefined, ts: number): string {
  const { hour, minute } = zonedDateParts(ts, safeZone(zone))
  return `${twoDigits(hour)}:${twoDigits(minute)}`
}

export const workingHoursLabel = (working: boolean): string => (working ? 'Working now' : 'Outside working hours')

/** The next change, on the member's own clock. */
export function workingHoursDetail(hours: WorkingHoursProjection, now: number): string | null {
  const next = nextWorkingTransition(hours, now)
  const working = workingHoursAt(hours, now)
  // With no change ahead, or an unknown state, there is nothing to tell.
  if (next === null || working === null) return null

  const zone = safeZone(hours.zone)
  // Both days are read in the member's zone, because a change later today in UTC can fall on their
  // tomorrow.
  const [today, day] = [calendarDayInZone(now, zone), calendarDayInZone(next, zone)]
  const time = memberLocalTime(zone, next)
  // `today` goes along so that the label can name the year when it differs.
  const when = day === today ? time : `${time} on ${calendarDayLabel(day, today)}`
  return working ? `until ${when}` : `back at ${when}`
}

/**
 * The end is exclusive, so at `endsAt` the member is no longer on leave.
 */
export const absenceAt = (absence: AbsenceWindow | undefined, now: number): boolean =>
  absence !== undefined && absence.startsAt <= now && now < absence.endsAt

/**
 * The start is listed before the end, so the first one still ahead is the next flip. Null without
 * an absence, or once it is over.
 */
export const nextAbsenceFlip = (absence: AbsenceWindow | undefined, now: number): number | null =>
  (absence && [absence.startsAt, absence.endsAt].find((at) => now < at)) ?? null

/**
 * Names the last day of the leave itself, which is its own field and not worked out from `endsAt`.
 */
export const absenceUntilPhrase = ({ lastDay }: AbsenceWindow): string => `until ${calendarDayLabel(lastDay)}`

export const absenceLabel = (absence: AbsenceWindow): string => `On leave ${absenceUntilPhrase(absence)}`

export const absenceShortLabel = ({ lastDay }: AbsenceWindow): string => `until ${calendarDayShortLabel(lastDay)}`
