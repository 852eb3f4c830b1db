// The occurrences of a weekly series, their labels, and the days of an all-day event. Every zone must be valid.
import { DAY_MS, isSameLocalDay, shortDate, timeLabel, twoDigits, weekdayLabels, weekdayShort } from '../days.ts'
import {
  calendarDayFromDayNumber,
  dateOfDayNumber,
  dayCount,
  dayNumberFromKey,
  isCalendarDay,
  weekdayOfDayNumber,
  weekStartDayNumber,
} from './calendar-days.ts'
import { MAX_EVENT_SPAN_DAYS } from './limits.ts'
import { dateTimeLabel } from './local-days.ts'
import { zonedWallClockToTs } from './wall-clock.ts'
import { dayKeyInZone, zonedDateParts } from './zones.ts'

export interface WeeklyOccurrenceRule {
  /** Bit 0 is Sunday. */
  daysMask: number
  /** On the clock of `zone`. */
  startMinute: number
  zone: string
  /** `dayKeyInZone` of the series' first occurrence, from whose week the interval counts. */
  firstDayKey: string
  intervalWeeks?: number
  firstWeekday?: number
}

const DEFAULT_OCCURRENCE_CAP = 512
const MAX_WALKED_DAYS = 800
const MONTH_ABBREVIATIONS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

export const weekdayBit = (weekday: number): number => 1 << weekday

export const maskHasWeekday = (mask: number, weekday: number): boolean => (mask & weekdayBit(weekday)) !== 0

function occursOn(number: number, { daysMask, firstDayKey, intervalWeeks = 1, firstWeekday }: WeeklyOccurrenceRule) {
  if (!maskHasWeekday(daysMask, weekdayOfDayNumber(number))) return false
  const firstWeek = weekStartDayNumber(dayNumberFromKey(firstDayKey), firstWeekday)
  const weeks = (weekStartDayNumber(number, firstWeekday) - firstWeek) / 7
  return intervalWeeks <= 1 || weeks % intervalWeeks === 0
}

/**
 * The occurrences that start from `from` to `to`, both included, ascending. Also gives those before the series' first
 * day. `slot` is the rule's day as "YYYYMMDD"; where the clocks skip the last hour of a day, the start is on the next.
 */
export function weeklySlots(rule: WeeklyOccurrenceRule, from: number, to: number, cap = DEFAULT_OCCURRENCE_CAP) {
  const slots: { slot: string; start: number }[] = []
  if (!rule.daysMask || from > to) return slots
  const first = dayNumberFromKey(dayKeyInZone(from, rule.zone)) - 1
  const last = Math.min(first + MAX_WALKED_DAYS - 1, to / DAY_MS + 2)
  for (let number = first; number <= last && slots.length < cap; number++) {
    if (!occursOn(number, rule)) continue
    const { year, month, day } = dateOfDayNumber(number)
    const start = zonedWallClockToTs(year, month, day, rule.startMinute, rule.zone)
    if (start > to) break
    if (start >= from) slots.push({ slot: calendarDayFromDayNumber(number).replaceAll('-', ''), start })
  }
  return slots
}

export const weeklyOccurrences = (...asked: Parameters<typeof weeklySlots>): number[] =>
  weeklySlots(...asked).map(({ start }) => start)

/** "Mon Mar 2 · 09:00 – 10:30" */
export function occurrenceRangeLabel(start: number, end: number): string {
  const until = isSameLocalDay(start, end) ? timeLabel(end) : dateTimeLabel(end)
  return `${weekdayShort(start)} ${shortDate(start)} · ${timeLabel(start)} – ${until}`
}

function zonedWords(ts: number, zone: string) {
  const { year, month, day, hour, minute, weekday } = zonedDateParts(ts, zone)
  const date = `${day} ${MONTH_ABBREVIATIONS[month - 1]}`
  return { year, weekday, date, clock: `${twoDigits(hour)}:${twoDigits(minute)}` }
}

/** "Mon 2 Mar · 22:00 – 3 Mar 01:00" */
export function zonedOccurrenceRangeLabel(start: number, end: number, zone: string): string {
  const [from, to] = [zonedWords(start, zone), zonedWords(end, zone)]
  const until = from.year === to.year && from.date === to.date ? to.clock : `${to.date} ${to.clock}`
  return `${weekdayLabels(0)[from.weekday]} ${from.date} · ${from.clock} – ${until}`
}

export function allDaySpanError(startDay: string, endDay: string): string | undefined {
  if (!isCalendarDay(startDay) || !isCalendarDay(endDay)) return 'Pick a start and end date.'
  if (endDay < startDay) return 'It has to end on or after the day it starts.'
  if (dayCount(startDay, endDay) <= MAX_EVENT_SPAN_DAYS) return undefined
  return `An event cannot run longer than ${MAX_EVENT_SPAN_DAYS} days.`
}
