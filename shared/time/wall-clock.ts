// From a date and a clock time to an instant, and the date-time fields that show them. Every zone must be valid.
import { dayKey, HOUR_MS, MINUTE_MS, timeLabel, twoDigits } from '../days.ts'
import { zonedDateParts } from './zones.ts'

const LOCAL_DATETIME_RE = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)(?::(\d\d))?$/

/** How far the zone's clock is ahead of UTC, in milliseconds. Exact for an instant on a whole second. */
function offsetAt(ts: number, zone: string): number {
  const { year, month, day, hour, minute, second } = zonedDateParts(ts, zone)
  return Date.UTC(year, month - 1, day, hour, minute, second) - ts
}

/** The first whole minute after `from` that has another offset. */
function transitionBetween(from: number, to: number, zone: string): number {
  const before = offsetAt(from, zone)
  let [low, high] = [from, to]
  while (high - low >= 2 * MINUTE_MS) {
    const middle = low + Math.floor((high - low) / 2 / MINUTE_MS) * MINUTE_MS
    if (offsetAt(middle, zone) === before) low = middle
    else high = middle
  }
  return high
}

/**
 * A clock time that is skipped gives the end of the gap. One that happens twice gives the first of the two, where the
 * clocks go back by one hour, as nearly all do. Fields out of range roll over.
 */
export function zonedWallClockToTs(year: number, month: number, day: number, minute: number, zone: string): number {
  const asIfUtc = Date.UTC(year, month - 1, day, 0, minute)
  const readsAs = (ts: number) => ts + offsetAt(ts, zone) === asIfUtc
  const guess = asIfUtc - offsetAt(asIfUtc, zone)
  const candidate = asIfUtc - offsetAt(guess, zone)
  if (readsAs(candidate)) return readsAs(candidate - HOUR_MS) ? candidate - HOUR_MS : candidate
  return transitionBetween(Math.min(guess, candidate), Math.max(guess, candidate), zone)
}

/** The instant at which the zone's clock shows a minute of a calendar day. Minute 1440 is the end of that day. */
export const calendarDayTs = (day: string, minute: number, zone: string): number =>
  zonedWallClockToTs(Number(day.slice(0, 4)), Number(day.slice(5, 7)), Number(day.slice(8, 10)), minute, zone)

/** "YYYY-MM-DDTHH:MM" */
export const toLocalDateTimeValue = (ts: number): string => `${dayKey(ts).padStart(10, '0')}T${timeLabel(ts)}`

export function toZonedDateTimeValue(ts: number, zone: string): string {
  const { year, month, day, hour, minute } = zonedDateParts(ts, zone)
  const date = `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)}`
  return `${date}T${twoDigits(hour)}:${twoDigits(minute)}`
}

function fieldsOf(text: string) {
  const match = LOCAL_DATETIME_RE.exec(text.trim())
  if (!match) return undefined
  const at = (group: number) => Number(match[group] ?? 0)
  return {
    value: match[0].slice(0, 16),
    year: at(1),
    month: at(2),
    day: at(3),
    hour: at(4),
    minute: at(5),
    second: at(6),
  }
}

/** Undefined unless the instant writes back as the same text, which refuses 30 February and a skipped clock time. */
export function parseLocalDateTimeValue(text: string): number | undefined {
  const fields = fieldsOf(text)
  if (!fields) return undefined
  const { value, year, month, day, hour, minute, second } = fields
  const ts = new Date(year, month - 1, day, hour, minute, second).getTime()
  return toLocalDateTimeValue(ts) === value ? ts : undefined
}

/** Like `parseLocalDateTimeValue`, but drops the seconds. */
export function parseZonedDateTimeValue(text: string, zone: string): number | undefined {
  const fields = fieldsOf(text)
  if (!fields) return undefined
  const { value, year, month, day, hour, minute } = fields
  const ts = zonedWallClockToTs(year, month, day, hour * 60 + minute, zone)
  return toZonedDateTimeValue(ts, zone) === value ? ts : undefined
}
