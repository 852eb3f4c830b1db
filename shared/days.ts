// Calendar days, in this device's time zone and language.

export const MINUTE_MS = 60_000
export const HOUR_MS = 3_600_000
export const DAY_MS = 86_400_000

export const twoDigits = (value: number) => String(value).padStart(2, '0')

export const startOfDay = (ts: number): number => new Date(ts).setHours(0, 0, 0, 0)

/** Rounded, since the days on which the clocks change have 23 or 25 hours. */
const daysBetween = (earlier: number, later: number) => Math.round((startOfDay(later) - startOfDay(earlier)) / DAY_MS)

/** "YYYY-MM-DD" */
export function dayKey(ts: number): string {
  const date = new Date(ts)
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/** The heading of a day in a list. */
export function dayLabel(ts: number, todayStart: number): string {
  const daysAgo = daysBetween(ts, todayStart)
  if (daysAgo <= 0) return 'Today'
  if (daysAgo === 1) return 'Yesterday'

  const date = new Date(ts)
  return date.toLocaleDateString(undefined, {
    weekday: daysAgo < 7 ? 'long' : undefined,
    day: 'numeric',
    month: 'long',
    year: date.getFullYear() === new Date(todayStart).getFullYear() ? undefined : 'numeric',
  })
}

export const shortDate = (ts: number): string =>
  new Date(ts).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })

export const fullDate = (ts: number): string =>
  new Date(ts).toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' })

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

/** "09:05" */
export function timeLabel(ts: number): string {
  const date = new Date(ts)
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** When something was read: the longer ago, the less exact. */
export function seenTimeLabel(ts: number, now = Date.now()): string {
  const daysAgo = daysBetween(ts, now)
  const date = new Date(ts)
  if (daysAgo <= 0) return timeLabel(ts)
  if (daysAgo === 1) return `yesterday ${timeLabel(ts)}`
  if (daysAgo < 7) return `${date.toLocaleDateString(undefined, { weekday: 'short' })} ${timeLabel(ts)}`
  if (date.getFullYear() === new Date(now).getFullYear()) return shortDate(ts)
  return date.toLocaleDateString(undefined, { dateStyle: 'medium' })
}

const DAYS_KNOWN_BY_NAME = 6

/** The time for today, the weekday for the past week, else the date. */
export function railTimeLabel(ts: number, now = Date.now()): string {
  const today = new Date(startOfDay(now))
  const time = new Date(ts)
  if (time >= today) return time.toTimeString().slice(0, 'hh:mm'.length)

  const weekAgo = new Date(today.getFullYear(), today.getMonth(), today.getDate() - DAYS_KNOWN_BY_NAME)
  return time >= weekAgo ? time.toLocaleDateString(undefined, { weekday: 'short' }) : shortDate(ts)
}
