// Marks on single days, the spans in which they travel, and the check of a write.
import type { WorkLocationPart, WorkLocationSpan, WorkLocationWrite } from '../../frames/index.ts'
import {
  addCalendarDays,
  calendarDaysOf,
  type DayRange,
  dayCount,
  isCalendarDay,
  rangeHolds,
  weekdayOfDayKey,
} from '../calendar-days.ts'
import { MAX_WORK_LOCATION_SET_DAYS, MAX_WORK_PLACE_LEN, WORK_LOCATION_PAST_DAYS } from '../limits.ts'
import type { WorkDay } from '../work-location.ts'
import { isValidTimeZone } from '../zones.ts'
import {
  applyWorkLocationToDay,
  atLiveOffice,
  EMPTY_WORK_DAY,
  foldWorkDay,
  overlayWorkDay,
  type PartAt,
  sameWorkLocation,
  workDayParts,
} from './days.ts'
import { type RawPattern, workPatternDay } from './patterns.ts'

interface WorkMark extends PartAt {
  dayKey: string
}

/**
 * Sorts the marks of one day, as the names themselves would put "am" before "day".
 */
const PART_ORDER = { day: 0, am: 1, pm: 2 }
/**
 * Needs a letter first and allows no colon, so "+01:00" fails while "Etc/GMT+1" passes.
 */
const PLACE_ZONE_SHAPE = /^[A-Za-z][\w+/-]*$/

export const marksOfWorkDay = (dayKey: string, day: WorkDay): WorkMark[] =>
  workDayParts(day).map((part) => ({ dayKey, ...part }))

/** By first day, and within a day: whole day, morning, afternoon. */
export function workLocationSpans(marks: readonly WorkMark[]): WorkLocationSpan[] {
  const spans: WorkLocationSpan[] = []
  // The latest span of each part. Mornings on successive days can join even though afternoon marks
  // lie between them in the sorted list.
  const open: Partial<Record<WorkLocationPart, WorkLocationSpan>> = {}
  const inOrder = (a: WorkMark, b: WorkMark) =>
    a.dayKey === b.dayKey ? PART_ORDER[a.part] - PART_ORDER[b.part] : a.dayKey < b.dayKey ? -1 : 1
  // Day keys sort by date as text. Sorting a copy leaves the caller's marks in order, and joining
  // relies on ascending days.
  for (const { dayKey, part, location } of marks.toSorted(inOrder)) {
    const last = open[part]
    // Joins only the very next day at the same place. A gap, another place or a second mark for
    // the same day and part starts a new span.
    if (last && addCalendarDays(last.toDay, 1) === dayKey && sameWorkLocation(last.location, location)) {
      // The span is already in `spans`, so this lengthens the result itself.
      last.toDay = dayKey
      continue
    }
    const span = { fromDay: dayKey, toDay: dayKey, part, location }
    open[part] = span
    spans.push(span)
  }
  return spans
}

export const expandWorkLocationSpans = (spans: readonly WorkLocationSpan[], clip?: DayRange): WorkMark[] =>
  spans.flatMap(({ fromDay, toDay, part, location }) => {
    // Takes the later start and the earlier end: 11 to 25 within 13 to 15 gives three marks, one
    // for each day.
    const first = clip && clip.fromDay > fromDay ? clip.fromDay : fromDay
    const last = clip && clip.toDay < toDay ? clip.toDay : toDay
    return calendarDaysOf(first, last).map((dayKey) => ({ dayKey, part, location }))
  })

/** Incoming days outside the range are ignored. */
export function replaceWorkLocationRange(
  held: readonly WorkLocationSpan[],
  fromDay: string,
  toDay: string,
  incoming: readonly WorkLocationSpan[],
): WorkLocationSpan[] {
  // Both ends belong to the range, so an empty `incoming` clears them too.
  const range = { fromDay, toDay }
  // Works on single days so that a range inside a span can split it: clearing 13 to 15 from 10 to
  // 20 leaves 10 to 12 and 16 to 20.
  const kept = expandWorkLocationSpans(held).filter(({ dayKey }) => !rangeHolds(range, dayKey))
  // Regrouping everything joins new days with kept neighbours at the same place.
  return workLocationSpans([...kept, ...expandWorkLocationSpans(incoming, range)])
}

/** Someone's own marks, laid over their usual week. */
export function workLocationOn(spans: readonly WorkLocationSpan[], day: string, pattern?: RawPattern): WorkDay {
  // Spans that overlap on a part are settled by their order in the list: the later one counts.
  const own = foldWorkDay(spans.filter((span) => rangeHolds(span, day)))
  return pattern?.length ? overlayWorkDay(workPatternDay(pattern, weekdayOfDayKey(day)), own) : own
}

/**
 * Folds the marks again, since two offices that both lose their id become equal. A morning and an
 * afternoon at two such offices turn into one whole day.
 */
export function withoutDeadOffices(marks: readonly WorkMark[], live: ReadonlySet<string>): WorkMark[] {
  const days = new Map<string, WorkDay>()
  for (const { dayKey, part, location } of marks)
    days.set(dayKey, applyWorkLocationToDay(days.get(dayKey) ?? EMPTY_WORK_DAY, part, atLiveOffice(location, live)))
  return [...days].flatMap(([dayKey, day]) => marksOfWorkDay(dayKey, day))
}

/** The days that can be marked. */
export const workLocationWindow = (today: string, horizonDays: number, padDays = 0): DayRange => ({
  fromDay: addCalendarDays(today, -WORK_LOCATION_PAST_DAYS - padDays),
  toDay: addCalendarDays(today, horizonDays + padDays),
})

/** A name, not an offset such as "+01:00". */
export const isPlaceTimeZone = (zone: string): boolean => PLACE_ZONE_SHAPE.test(zone) && isValidTimeZone(zone)

export const UNKNOWN_PLACE_ZONE = 'That time zone is not one we know.'

/**
 * Gives the first refusal that applies, or null if the write may go ahead. The order matters: real
 * dates are needed before they can be compared as text or counted.
 */
export function workLocationRefusal(write: WorkLocationWrite, allowed: DayRange): string | null {
  const { fromDay, toDay, part, location } = write
  if (!isCalendarDay(fromDay) || !isCalendarDay(toDay)) return 'Pick a day.'
  if (toDay < fromDay) return 'The last day is before the first.'
  if (dayCount(fromDay, toDay) > MAX_WORK_LOCATION_SET_DAYS)
    return `Mark at most ${MAX_WORK_LOCATION_SET_DAYS} days at a time.`
  // A span with a part would mean that half on each of its days, which one write may not set.
  if (part !== 'day' && fromDay !== toDay) return 'A morning or an afternoon is one day.'
  if (fromDay < allowed.fromDay) return 'You can only mark days from last week on.'
  if (toDay > allowed.toDay) return 'That is further ahead than your company plans.'
  // Clearing, home and an office need no more. Whether the office exists isn't checked here.
  if (location?.kind !== 'away') return null

  // Trimmed for the checks only; the write keeps its text as it came.
  const place = location.place.trim()
  if (place === '') return 'Say where you will be.'
  if (place.length > MAX_WORK_PLACE_LEN) return `A place name is at most ${MAX_WORK_PLACE_LEN} characters.`
  // The zone is optional, but one that is given must be a known name.
  return location.zone === undefined || isPlaceTimeZone(location.zone) ? null : UNKNOWN_PLACE_ZONE
}
