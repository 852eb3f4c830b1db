// A calendar day is "YYYY-MM-DD" and has no zone. A day number counts days since 1970-01-01.
import { DAY_MS, twoDigits } from '../days.ts'

/** The month counts from 1. Fields out of range roll over. */
export const dayNumber = (year: number, month: number, day: number): number => Date.UTC(year, month - 1, day) / DAY_MS

export const dayNumberFromCalendarDay = (day: string): number =>
  dayNumber(Number(day.slice(0, 4)), Number(day.slice(5, 7)), Number(day.slice(8, 10)))

export function calendarDayFromDayNumber(number: number): string {
  const date = new Date(number * DAY_MS)
  return `${date.getUTCFullYear()}-${twoDigits(date.getUTCMonth() + 1)}-${twoDigits(date.getUTCDate())}`
}

/** In UTC, so that the day is the same on every device. */
const formatted = (day: string, fields: Intl.DateTimeFormatOptions) =>
  new Date(dayNumberFromCalendarDay(day) * DAY_MS).toLocaleDateString(undefined, { ...fields, timeZone: 'UTC' })

export const calendarDayShortLabel = (day: string): string => formatted(day, { day: 'numeric', month: 'short' })

/** Names the year only when it isn't that of `today`. */
export function calendarDayLabel(day: string, today = day): string {
  const year = day.slice(0, 4) === today.slice(0, 4) ? undefined : 'numeric'
  return formatted(day, { weekday: 'short', day: 'numeric', month: 'short', year })
}
