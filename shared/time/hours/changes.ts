// A change of hours: what it moves, and what it does to the length of days and to the rest between them.

import type { DayBlocks, DayChange, HoursChangeRequestRecord } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import { addCalendarDays, type DayRange, isCalendarDay } from '../calendar-days.ts'
import {
  MAX_BLOCKS_PER_DAY,
  MAX_CHANGE_DAYS,
  MAX_SELF_DAY_MINUTES,
  MIN_DAILY_REST_MINUTES,
  MINUTES_PER_DAY,
} from '../limits.ts'
import { dayHoursText, formatMinutes } from '../minutes.ts'
import { sumOf } from '../numbers.ts'
import { blockEnd, dayBlockMinutes, validateDayBlocks } from './blocks.ts'

export const HOURS_NO_CHANGES = 'This request has no readable changes.'
export const SHORTER_DAY_HINT = 'Work less on one day and make the hours up on another — no leave is used.'
export const HOURS_OFFLINE = 'Waiting for the connection — you can send once Palvorin is back online.'

export interface RestViolation extends DayRange {
  restMinutes: number
}

/** Below 0 for a day that gets shorter. */
export const gainedMinutes = ({ from, to }: DayChange): number => dayBlockMinutes(to) - dayBlockMinutes(from)

export const netMinutesOf = (changes: readonly DayChange[]): number => sumOf(changes, gainedMinutes)

export function validateDayChanges(changes: readonly Pick<DayChange, 'dayKey' | 'to'>[]): string | null {
  if (changes.length === 0) return 'A schedule change has to touch at least one day.'
  if (changes.length > MAX_CHANGE_DAYS) return `A schedule change can cover at most ${MAX_CHANGE_DAYS} days.`
  const seen = new Set<string>()
  for (const { dayKey, to } of changes) {
    if (!isCalendarDay(dayKey)) return 'That is not a valid date.'
    if (seen.has(dayKey)) return 'That change lists the same day twice.'
    if (to.length > MAX_BLOCKS_PER_DAY) return `${dayKey}: at most ${MAX_BLOCKS_PER_DAY} time blocks in a day.`
    const problem = validateDayBlocks(to, dayKey)
    if (problem) return problem
    seen.add(dayKey)
  }
  return null
}

/** A member's own change moves hours; it never adds or removes any. */
export function validateNeutral(changes: readonly DayChange[]): string | null {
  const net = netMinutesOf(changes)
  if (net === 0) return null
  return net > 0
    ? `This adds ${formatMinutes(net)} you have not taken from another day. A schedule change has to move hours, not add them.`
    : `This leaves ${formatMinutes(net)} unplaced. Move those hours to another day — time you do not intend to work at all is leave, not a schedule change.`
}

/** Moved is what the days lose. */
export const changeSummary = (changes: readonly DayChange[]) => ({
  days: changes.length,
  movedMinutes: sumOf(changes, (change) => Math.max(0, -gainedMinutes(change))),
})

/** "2h across 2 days" */
export function hoursDecideSummary({ changes }: Pick<HoursChangeRequestRecord, 'changes'>): string {
  const { days, movedMinutes } = changeSummary(changes)
  return `${formatMinutes(movedMinutes)} across ${plural(days, 'day')}`
}

export const hoursChangeText = ({ from, to }: DayChange): string => [from, to].map(dayHoursText).join(' → ')

/** Of changes in the order of their days. */
export function hoursRequestSpan(changes: readonly DayChange[]): DayRange | null {
  const [first, last] = [changes[0], changes.at(-1)]
  return first && last ? { fromDay: first.dayKey, toDay: last.dayKey } : null
}

/** The first day that a member's own change makes too long. A day that was too long already may stay as long. */
export function overlongDay(changes: readonly DayChange[], firstDay = ''): string | null {
  const isOverlong = (change: DayChange) =>
    dayBlockMinutes(change.to) > MAX_SELF_DAY_MINUTES && gainedMinutes(change) > 0
  return changes.find((change) => !change.revert && change.dayKey >= firstDay && isOverlong(change))?.dayKey ?? null
}

/** Null when either day is free. */
function restAcross(day: DayBlocks, nextDay: DayBlocks): number | null {
  const [last, first] = [day.at(-1), nextDay[0]]
  return last && first ? MINUTES_PER_DAY - blockEnd(last) + first.startMinute : null
}

/** The nights that the change makes too short, and shorter than they were. A warning, not a refusal. */
export function restViolations(
  changes: readonly DayChange[],
  blocksOn: (dayKey: string) => DayBlocks | null,
): RestViolation[] {
  const changed = new Map(changes.map((change) => [change.dayKey, change]))
  const evenings = [...changed.keys()].filter(isCalendarDay).flatMap((day) => [addCalendarDays(day, -1), day])
  const hours = (day: string, side: 'from' | 'to') => changed.get(day)?.[side] ?? blocksOn(day) ?? []

  return [...new Set(evenings)].sort().flatMap((fromDay) => {
    const toDay = addCalendarDays(fromDay, 1)
    const restMinutes = restAcross(hours(fromDay, 'to'), hours(toDay, 'to'))
    if (restMinutes === null || restMinutes >= MIN_DAILY_REST_MINUTES) return []
    const before = restAcross(hours(fromDay, 'from'), hours(toDay, 'from'))
    return before !== null && before <= restMinutes ? [] : [{ fromDay, toDay, restMinutes }]
  })
}
