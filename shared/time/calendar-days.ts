// A calendar day is "YYYY-MM-DD" and has no zone; two of them compare as texts. A day number counts days since
// 1970-01-01. Only `isCalendarDay` validates: elsewhere, fields out of range roll over.
import { DAY_MS, DEFAULT_FIRST_WEEKDAY, twoDigits, utcDateFormat } from '../days.ts'

/** Both days are included. */
export interface DayRange {
  fromDay: string
  toDay: string
}

/** The month counts from 1. */
export const dayNumber = (year: number, month: number, day: number): number => Date.UTC(year, month - 1, day) / DAY_MS

export const dayNumberFromCalendarDay = (day: string): number =>
  dayNumber(Number(day.slice(0, 4)), Number(day.slice(5, 7)), Number(day.slice(8, 10)))

/** Reads the "YYYYMMDD" of `dayKeyInZone`. */
export const dayNumberFromKey = (key: string): number =>
  dayNumber(Number(key.slice(0, 4)), Number(key.slice(4, 6)), Number(key.slice(6, 8)))

export function dateOfDayNumber(number: number) {
  const date = new Date(number * DAY_MS)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() }
}

export function calendarDayFromDayNumber(number: number): string {
  const { year, month, day } = dateOfDayNumber(number)
  return `${year}-${twoDigits(month)}-${twoDigits(day)}`
}

/** A date that exists, from 1900 to 2999. */
export const isCalendarDay = (text: string): boolean =>
  /^(19|2\d)\d\d-\d\d-\d\d$/.test(text) && calendarDayFromDayNumber(dayNumberFromCalendarDay(text)) === text

export const addCalendarDays = (day: string, days: number): string =>
  calendarDayFromDayNumber(dayNumberFromCalendarDay(day) + days)

/** Sunday is 0. Day 0 is a Thursday. */
export const weekdayOfDayNumber = (number: number): number => (((number + 4) % 7) + 7) % 7

export const weekdayOfDayKey = (day: string): number => weekdayOfDayNumber(dayNumberFromCalendarDay(day))

export const weekStartDayNumber = (number: number, firstWeekday = DEFAULT_FIRST_WEEKDAY): number =>
  number - ((weekdayOfDayNumber(number) - firstWeekday + 7) % 7)

/** Counts both ends: 1 for a single day, 0 or less for a range that runs backwards. */
export const dayCount = (fromDay: string, toDay: string): number =>
  dayNumberFromCalendarDay(toDay) - dayNumberFromCalendarDay(fromDay) + 1

/** Every day, both ends included. Callers bound the range first. */
export const calendarDaysOf = (fromDay: string, toDay: string): string[] =>
  Array.from({ length: dayCount(fromDay, toDay) }, (_, at) => addCalendarDays(fromDay, at))

export const rangeHolds = ({ fromDay, toDay }: DayRange, day: string): boolean => fromDay <= day && day <= toDay

export const rangesOverlap = (a: DayRange, b: DayRange): boolean => a.fromDay <= b.toDay && b.fromDay <= a.toDay

export const rangeCovers = (outer: DayRange, inner: DayRange): boolean =>
  outer.fromDay <= inner.fromDay && inner.toDay <= outer.toDay

/** The days that lie in both; null when there are none. */
export function sharedDays(a: DayRange, b: DayRange): DayRange | null {
  const fromDay = (a.fromDay > b.fromDay ? a : b).fromDay
  const toDay = (a.toDay < b.toDay ? a : b).toDay
  return fromDay <= toDay ? { fromDay, toDay } : null
}

/** The range's first `count` days. */
export function firstDaysOf({ fromDay, toDay }: DayRange, count: number): DayRange {
  return { fromDay, toDay: dayCount(fromDay, toDay) > count ? addCalendarDays(fromDay, count - 1) : toDay }
}

/** From the earlier first day to the later last day. */
export const rangeCovering = (a: DayRange, b: DayRange): DayRange => ({
  fromDay: (a.fromDay < b.fromDay ? a : b).fromDay,
  toDay: (a.toDay > b.toDay ? a : b).toDay,
})

export const rangeContaining = <Range extends DayRange>(ranges: readonly Range[] | undefined, day: string) =>
  ranges?.find((range) => rangeHolds(range, day))

/** In UTC, so that the day is the same on every device. */
function dayFormat(fields: Intl.DateTimeFormatOptions): (day: string) => string {
  const format = utcDateFormat(fields)
  return (day) => format(dayNumberFromCalendarDay(day) * DAY_MS)
}

export const calendarDayShortLabel = dayFormat({ day: 'numeric', month: 'short' })
export const dayWithYear = dayFormat({ weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' })
const dayWithoutYear = dayFormat({ weekday: 'short', day: 'numeric', month: 'short' })

/** Names the year only when it isn't that of `today`. */
export const calendarDayLabel = (day: string, today = day): string =>
  day.slice(0, 4) === today.slice(0, 4) ? dayWithoutYear(day) : dayWithYear(day)

/** "Mon 3 Aug – Fri 7 Aug", one day alone, or nothing without a first day. */
export function timeSpanLabel(fromDay: string | undefined, toDay: string | undefined, today?: string): string {
  if (!fromDay) return ''
  const days = toDay && toDay !== fromDay ? [fromDay, toDay] : [fromDay]
  return days.map((day) => calendarDayLabel(day, today)).join(' – ')
}
