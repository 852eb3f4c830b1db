// Days and clock times as this device shows them: in its time zone and its language.
import { plural } from './text.ts'

export const MINUTE_MS = 60_000
export const HOUR_MS = 3_600_000
export const DAY_MS = 86_400_000
/** Monday. Weekdays count from Sunday as 0. */
export const DEFAULT_FIRST_WEEKDAY = 1

export const twoDigits = (value: number) => String(value).padStart(2, '0')

/**
 * Formats instants as UTC dates, and one that isn't a number as "". The costly formatter is built once, when needed.
 * A language lends its words and not its calendar, since the program counts months and years itself.
 */
export function utcDateFormat(fields: Intl.DateTimeFormatOptions): (ts: number) => string {
  let formatter: Intl.DateTimeFormat | undefined
  return (ts) => {
    formatter ??= new Intl.DateTimeFormat(undefined, { ...fields, calendar: 'gregory', timeZone: 'UTC' })
    return Number.isFinite(ts) ? formatter.format(ts) : ''
  }
}

/** A kept formatter would stay in the zone it was built in, so the local date is read first and formatted as UTC. */
export function localDateFormat(fields: Intl.DateTimeFormatOptions): (ts: number) => string {
  const format = utcDateFormat(fields)
  return (ts) => {
    const date = new Date(ts)
    return format(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()))
  }
}

export const shortDate = localDateFormat({ day: 'numeric', month: 'short' })
export const fullDate = localDateFormat({ day: 'numeric', month: 'short', year: 'numeric' })
export const monthYear = localDateFormat({ month: 'long', year: 'numeric' })
export const monthName = localDateFormat({ month: 'long' })
export const weekdayShort = localDateFormat({ weekday: 'short' })
const weekdayNarrow = localDateFormat({ weekday: 'narrow' })

/** Seven short names. 4 January 2026 is a Sunday. */
export const weekdayLabels = (firstWeekday = DEFAULT_FIRST_WEEKDAY, label = weekdayShort): string[] =>
  Array.from({ length: 7 }, (_, at) => label(new Date(2026, 0, 4 + firstWeekday + at, 12).getTime()))

/** Two letters of each name. Where those tell fewer days apart than the language's narrow names, as in Arabic, these. */
export function weekdayInitials(): string[] {
  const cut = weekdayLabels().map((name) => name.slice(0, 2))
  const narrow = weekdayLabels(DEFAULT_FIRST_WEEKDAY, weekdayNarrow)
  return new Set(cut).size < new Set(narrow).size ? narrow : cut
}

export const startOfDay = (ts: number): number => new Date(ts).setHours(0, 0, 0, 0)

/** Rounded, since the days on which the clocks change have 23 or 25 hours. */
const daysBetween = (earlier: number, later: number) => Math.round((startOfDay(later) - startOfDay(earlier)) / DAY_MS)

export const isSameLocalYear = (a: number, b: number): boolean =>
  new Date(a).getFullYear() === new Date(b).getFullYear()

/** "YYYY-MM-DD" */
export function dayKey(ts: number): string {
  const date = new Date(ts)
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

export const todayKey = (): string => dayKey(Date.now())

export const isSameLocalDay = (a: number, b: number): boolean => dayKey(a) === dayKey(b)

const headingFormats = (year?: 'numeric') => ({
  recent: localDateFormat({ weekday: 'long', day: 'numeric', month: 'long', year }),
  older: localDateFormat({ day: 'numeric', month: 'long', year }),
})
const HEADINGS = { thisYear: headingFormats(), otherYear: headingFormats('numeric') }

/** The heading of a day in a list. */
export function dayLabel(ts: number, todayStart: number): string {
  const daysAgo = daysBetween(ts, todayStart)
  if (daysAgo <= 0) return 'Today'
  if (daysAgo === 1) return 'Yesterday'
  const { recent, older } = isSameLocalYear(ts, todayStart) ? HEADINGS.thisYear : HEADINGS.otherYear
  return daysAgo < 7 ? recent(ts) : older(ts)
}

/** "Last seen 5m ago". Counts whole units of elapsed time: "yesterday" is 24 to 47 hours ago, not the calendar day. */
export function relativeSince(prefix: string, ts: number, now = Date.now()): string {
  const minutes = Math.floor((now - ts) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 1) return `${prefix} just now`
  if (hours < 1) return `${prefix} ${minutes}m ago`
  if (days < 1) return `${prefix} ${hours}h ago`
  if (days === 1) return `${prefix} yesterday`
  return days < 7 ? `${prefix} ${days}d ago` : `${prefix} on ${shortDate(ts)}`
}

/** "Starts in 5m". From an hour on it counts calendar days: "tomorrow" is the next one, at any hour. */
export function relativeUntil(prefix: string, ts: number, now = Date.now()): string {
  const minutes = Math.floor((ts - now) / MINUTE_MS)
  if (minutes < 1) return `${prefix} now`
  if (minutes < 60) return `${prefix} in ${minutes}m`
  const days = daysBetween(now, ts)
  if (days === 0) return `${prefix} in ${Math.floor(minutes / 60)}h`
  if (days === 1) return `${prefix} tomorrow`
  return days < 7 ? `${prefix} in ${days}d` : `${prefix} on ${shortDate(ts)}`
}

/** "Ends in 47h", or in words "Ends in 3 days". */
export function relativeRemaining(prefix: string, end: number, now = Date.now(), inWords = false): string {
  const minutes = Math.floor((end - now) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  const left = (count: number, unit: string) => `${prefix} in ${inWords ? plural(count, unit) : count + unit.charAt(0)}`
  if (minutes < 1) return `${prefix} now`
  if (hours < 1) return left(minutes, 'minute')
  return hours < 48 ? left(hours, 'hour') : left(Math.floor(hours / 24), 'day')
}

/** "09:05" */
export function timeLabel(ts: number): string {
  const date = new Date(ts)
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** When something was read: the longer ago, the less exact. */
export function seenTimeLabel(ts: number, now = Date.now()): string {
  const daysAgo = daysBetween(ts, now)
  if (daysAgo <= 0) return timeLabel(ts)
  if (daysAgo === 1) return `yesterday ${timeLabel(ts)}`
  if (daysAgo < 7) return `${weekdayShort(ts)} ${timeLabel(ts)}`
  return isSameLocalYear(ts, now) ? shortDate(ts) : fullDate(ts)
}

/** The time for today, the weekday for the past week, else the date. */
export function railTimeLabel(ts: number, now = Date.now()): string {
  const daysAgo = daysBetween(ts, now)
  if (daysAgo <= 0) return timeLabel(ts)
  return daysAgo < 7 ? weekdayShort(ts) : shortDate(ts)
}
