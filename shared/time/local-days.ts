// Steps, grids and titles of a calendar on this device's clock.
import {
  DEFAULT_FIRST_WEEKDAY,
  dayKey,
  isSameLocalDay,
  isSameLocalYear,
  localDateFormat,
  monthYear,
  shortDate,
  startOfDay,
  timeLabel,
} from '../days.ts'

const MAX_SPAN_DAYS = 62
const MONTH_GRID_DAYS = 42

/** The same clock time, which across a clock change isn't a multiple of 24 hours away. */
export function addDaysLocal(ts: number, days: number): number {
  const date = new Date(ts)
  return date.setDate(date.getDate() + days)
}

const lengthOfMonth = (year: number, monthIndex: number) => new Date(Date.UTC(year, monthIndex + 1, 0)).getUTCDate()

export function daysInMonth(ts: number): number {
  const date = new Date(ts)
  return lengthOfMonth(date.getFullYear(), date.getMonth())
}

/** A month after 31 January is the last day of February. */
export function addMonthsClamped(ts: number, months: number): number {
  const date = new Date(ts)
  const monthIndex = date.getMonth() + months
  return date.setMonth(monthIndex, Math.min(date.getDate(), lengthOfMonth(date.getFullYear(), monthIndex)))
}

/** The days that a span touches, at most 63. Its end is not part of it. */
export function daySpanKeys(start: number, end: number): string[] {
  const keys = [dayKey(start)]
  let midnight = startOfDay(start)
  while (keys.length <= MAX_SPAN_DAYS) {
    midnight = startOfDay(addDaysLocal(midnight, 1))
    if (!(midnight < end)) break
    keys.push(dayKey(midnight))
  }
  return keys
}

/** The midnights of six whole weeks, the first of which holds the 1st of the month. */
export function monthGridDays(ts: number, firstWeekday = DEFAULT_FIRST_WEEKDAY): number[] {
  const date = new Date(ts)
  const midnightOf = (day: number) => new Date(date.getFullYear(), date.getMonth(), day)
  const lead = (midnightOf(1).getDay() - firstWeekday + 7) % 7
  return Array.from({ length: MONTH_GRID_DAYS }, (_, at) => midnightOf(1 - lead + at).getTime())
}

const shortMonth = localDateFormat({ month: 'short' })
const year = localDateFormat({ year: 'numeric' })

/** "March 2026", "Mar – Apr 2026" or "Dec 2025 – Jan 2026" */
export function calendarRangeTitle(from: number, to: number): string {
  const end = `${shortMonth(to)} ${year(to)}`
  if (!isSameLocalYear(from, to)) return `${shortMonth(from)} ${year(from)} – ${end}`
  return new Date(from).getMonth() === new Date(to).getMonth() ? monthYear(from) : `${shortMonth(from)} – ${end}`
}

/** "Mar 2 22:00" */
export const dateTimeLabel = (ts: number): string => `${shortDate(ts)} ${timeLabel(ts)}`

/** "09:00 – 10:30", with both dates when the end is on another day. */
export function timeRangeLabel(start: number, end: number): string {
  const label = isSameLocalDay(start, end) ? timeLabel : dateTimeLabel
  return `${label(start)} – ${label(end)}`
}
