// A week of working time. Its days are indexed from Sunday, and shown from Monday.
import { weekdayLabels } from '../../days.ts'
import type { DayBlock, WeekBlocks } from '../../frames/index.ts'
import { formatMinutes } from '../minutes.ts'
import { sumOf } from '../numbers.ts'
import { dayBlockMinutes, sameDayBlocks, validateDayBlocks } from './blocks.ts'

export const WEEK_DISPLAY_ORDER = [1, 2, 3, 4, 5, 6, 0] as const

/** For refusals, which the service words too. */
export const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const

/** Short, in the device's language. */
export const DAY_NAMES: readonly string[] = /* @__PURE__ */ weekdayLabels(0)

/**
 * The callback makes a new array for each day, so filling one day leaves the others empty.
 */
export const emptyWeekBlocks = (): DayBlock[][] => Array.from({ length: 7 }, () => [])

export const weekBlockMinutes = (week: WeekBlocks): number => sumOf(week, dayBlockMinutes)

/**
 * Positive while time is unplaced, negative when too much is: 2400 contracted and 2520 placed
 * gives −120.
 */
export const weekMinutesRemaining = (week: WeekBlocks, contractedMinutes: number): number =>
  contractedMinutes - weekBlockMinutes(week)

export const sameWeekBlocks = (a: WeekBlocks, b: WeekBlocks): boolean =>
  a.length === b.length && a.every((day, at) => sameDayBlocks(day, b[at] ?? []))

/**
 * The length is checked first, since the names and the messages go by position. Without names,
 * Sunday is called 'Day 1'.
 */
export function validateWeekBlocks(week: WeekBlocks, dayNames: readonly string[] = []): string | null {
  if (week.length !== 7) return 'A week needs exactly seven days.'
  // Valid days map to null, which `find(Boolean)` skips, so the earliest bad day counted from
  // Sunday is the one reported.
  return week.map((day, at) => validateDayBlocks(day, dayNames[at] ?? `Day ${at + 1}`)).find(Boolean) ?? null
}

export function validateWeekSum(week: WeekBlocks, contractedMinutes: number): string | null {
  const remaining = weekMinutesRemaining(week, contractedMinutes)
  if (remaining === 0) return null
  return remaining > 0
    ? `${formatMinutes(remaining)} of the contracted week is still unplaced.`
    : `The week is ${formatMinutes(remaining)} over the contracted hours.`
}

/** "Mon–Fri 09:00–17:00 · Sat no hours". A day whose text is null is left out. */
export function summarizeWeek<Day>(week: readonly Day[], textOf: (day: Day) => string | null): string {
  // Days that are left out get a run too, with null text. It keeps equal days on either side
  // apart: with Wednesday null, Monday to Tuesday and Thursday stay two runs. These runs are
  // dropped only after the grouping.
  const runs: { first: number; last: number; text: string | null }[] = []
  for (const weekday of WEEK_DISPLAY_ORDER) {
    const [day, run] = [week[weekday], runs.at(-1)]
    const text = day === undefined ? null : textOf(day)
    // On the first pass there is no run, and undefined equals neither a string nor null, so a run
    // is opened.
    if (run?.text === text) run.last = weekday
    else runs.push({ first: weekday, last: weekday, text })
  }
  return runs
    .filter(({ text }) => text !== null)
    .map(({ first, last, text }) => `${DAY_NAMES[first]}${first === last ? '' : `–${DAY_NAMES[last]}`} ${text}`)
    .join(' · ')
}
