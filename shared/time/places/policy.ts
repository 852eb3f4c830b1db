// What a company says about where people work: whether it is shown at all, and how much of it may be remote.
import { isCompanyCommunity } from '../../communities/kinds.ts'
import type { CommunityRecord, ServerFeatures, WorkLimit } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import {
  calendarDayFromDayNumber,
  calendarDayLabel,
  type DayRange,
  dayNumberFromCalendarDay,
  rangeHolds,
  weekdayOfDayKey,
  weekStartDayNumber,
} from '../calendar-days.ts'
import { WEEK_DISPLAY_ORDER, WEEKDAY_NAMES } from '../hours/weeks.ts'
import { WORK_LIMIT_MAX_REMOTE_DAYS } from '../limits.ts'
import { isWholeBetween, sumOf } from '../numbers.ts'
import type { WorkDay } from '../work-location.ts'
import { EMPTY_WORK_DAY, overlayWorkDay, remoteShareOf } from './days.ts'
import { type RawPattern, workPatternDay } from './patterns.ts'

type Switched = Pick<CommunityRecord, 'kind' | 'workLocationsOff'> | undefined
type Limit = WorkLimit | null | undefined
/**
 * The limit checks call this for days of the whole week, also for days that the change doesn't
 * touch.
 */
type DayOf = (dayKey: string) => WorkDay

/**
 * Weeks are counted from Monday here, whatever first weekday a calendar shows.
 */
const MONDAY = 1

/**
 * A feature flag that is absent counts as off. When this is false, the places are neither enabled
 * nor paused.
 */
const isOffered = (community: Switched, features: ServerFeatures) =>
  community !== undefined && isCompanyCommunity(community.kind) && features.workLocations === true

export const workLocationsEnabled = (community: Switched, features: ServerFeatures): boolean =>
  isOffered(community, features) && community?.workLocationsOff !== true

/** The company has switched it off: marks are kept, but hidden. */
export const workLocationsPaused = (community: Switched, features: ServerFeatures): boolean =>
  isOffered(community, features) && community?.workLocationsOff === true

/**
 * Compares with null because a maximum of 0 is a real limit: no remote days at all.
 */
const hasWorkLimit = (limit: Limit): boolean =>
  limit ? limit.maxRemoteDays !== null || limit.officeWeekdays.length > 0 : false

/** Null for a limit that sets nothing. */
export function normalizeWorkLimit(limit: Limit): WorkLimit | null {
  if (!limit) return null
  const cap = limit.maxRemoteDays
  // A maximum outside 0 to 6 is dropped, not clamped. Filtering the display order sorts the
  // weekdays from Monday and removes duplicates and unknown numbers.
  const normal = {
    maxRemoteDays: cap !== null && isWholeBetween(cap, 0, WORK_LIMIT_MAX_REMOTE_DAYS) ? cap : null,
    officeWeekdays: WEEK_DISPLAY_ORDER.filter((weekday) => limit.officeWeekdays.includes(weekday)),
    block: limit.block,
  }
  // `block` alone doesn't make a limit.
  return hasWorkLimit(normal) ? normal : null
}

export function workLimitSummary({ maxRemoteDays, officeWeekdays }: WorkLimit): string {
  const cap = maxRemoteDays !== null && `At most ${plural(maxRemoteDays, 'remote day')} a week`
  const names = officeWeekdays.map((weekday) => WEEKDAY_NAMES[weekday]).join(', ')
  // Drops the false of a missing maximum and the empty text of no weekdays, so the dot only stands
  // between two pieces.
  return [cap, names && `${names} at the office`].filter(Boolean).join(' · ')
}

const mondayOf = (day: string) => weekStartDayNumber(dayNumberFromCalendarDay(day), MONDAY)
const weekFrom = (monday: number) => Array.from({ length: 7 }, (_, at) => calendarDayFromDayNumber(monday + at))
/**
 * Days of one week share the number of their Monday, so the set keeps each week once. The sort
 * compares numbers, as the default would compare text.
 */
const weeksOf = (days: readonly string[]) => [...new Set(days.map(mondayOf))].sort((a, b) => a - b).map(weekFrom)

/** Monday to Sunday. */
export const workWeekOf = (day: string): string[] => weekFrom(mondayOf(day))

/**
 * The range picks the marks, not the days of the result: a week at its edge is still given whole.
 */
export const workWeeksWithMarks = (markedDays: readonly string[], range: DayRange): string[][] =>
  weeksOf(markedDays.filter((day) => rangeHolds(range, day)))

/** "1½ remote days" */
function remoteDays(count: number): string {
  // Counts come in halves. 2.5 gives "2½", and 0.5 gives "½" because the leading 0 is left out.
  const number = Number.isInteger(count) ? count : `${Math.floor(count) || ''}½`
  return `${number} remote ${count === 1 ? 'day' : 'days'}`
}

/**
 * One message for a weekday, however many of its dates are breached.
 */
const officeDayIssues = (limit: WorkLimit, isBreached: (weekday: number) => boolean) =>
  WEEK_DISPLAY_ORDER.filter((weekday) => limit.officeWeekdays.includes(weekday) && isBreached(weekday)).map(
    (weekday) => `${WEEKDAY_NAMES[weekday]} is an office day at your company.`,
  )

/** A change that makes nothing worse is no issue. Give `usual` for a change that clears marks. */
export function workLimitIssues(
  limit: Limit,
  days: readonly string[],
  before: DayOf,
  after: DayOf,
  usual: DayOf = () => EMPTY_WORK_DAY,
): string[] {
  if (!limit) return []
  const share = (some: readonly string[], dayOf: DayOf) => sumOf(some, (day) => remoteShareOf(dayOf(day)))
  // Growth is measured from the higher of the old state and the usual week. With 1 remote day
  // before and 3 in the usual week, going to 3 is no growth, but 3½ is.
  const grows = (some: readonly string[]) => share(some, after) > Math.max(share(some, before), share(some, usual))
  // Without a maximum no week can be over it, and only the office days are checked.
  const cap = limit.maxRemoteDays ?? Infinity
  // The total covers the full week of each given day, so `before` and `after` must also answer for
  // days outside `days`.
  const overCap = weeksOf(days).filter((week) => share(week, after) > cap && grows(week))
  // Unlike the weekly total, office days are checked only on the given days, each by itself.
  return [
    ...officeDayIssues(limit, (weekday) => days.some((day) => weekdayOfDayKey(day) === weekday && grows([day]))),
    ...overCap.map(
      (week) =>
        `That makes ${remoteDays(share(week, after))} in the week of ${calendarDayLabel(week[0] ?? '')} — your company asks for at most ${cap}.`,
    ),
  ]
}

function workPatternLimitIssues(limit: Limit, before: RawPattern, after: RawPattern): string[] {
  if (!limit) return []
  const share = (pattern: RawPattern, weekdays: readonly number[] = WEEK_DISPLAY_ORDER) =>
    sumOf(weekdays, (weekday) => remoteShareOf(workPatternDay(pattern, weekday)))
  const issues = officeDayIssues(limit, (weekday) => share(after, [weekday]) > share(before, [weekday]))
  const cap = limit.maxRemoteDays ?? Infinity
  // Silent unless the new week exceeds both the maximum and the old week. With a maximum of 2,
  // going from 4 to 3 passes, and from 3 to 3½ doesn't.
  if (share(after) <= Math.max(cap, share(before))) return issues
  return [...issues, `Your usual week has ${remoteDays(share(after))} — your company asks for at most ${cap}.`]
}

/** Also catches a usual week that pushes one of the `weeks` with own marks over the limit. */
export function workPatternChangeIssues(
  limit: Limit,
  prior: RawPattern,
  next: RawPattern,
  weeks: readonly (readonly string[])[],
  own: DayOf,
): string[] {
  // Own marks win over the pattern. They are the same in both states, so any difference comes from
  // the pattern.
  const over = (pattern: RawPattern) => (day: string) =>
    overlayWorkDay(workPatternDay(pattern, weekdayOfDayKey(day)), own(day))
  const inWeeks = workLimitIssues(limit, weeks.flat(), over(prior), over(next))
  // Both checks word a breached office day alike, so the set keeps one of the two.
  return [...new Set([...workPatternLimitIssues(limit, prior, next), ...inWeeks])]
}
