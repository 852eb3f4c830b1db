// Sick reports: the checks on their days, how long they are kept, their follow-up steps, and a member's sick figure.
import type { SickBalance, SickReportRecord, SickStep } from '../frames/index.ts'
import { addCalendarDays, isCalendarDay } from './calendar-days.ts'
import { type ContractWeek, leaveDayMinutes } from './leave/balance.ts'
import { leaveEarliestDay } from './leave/window.ts'
import { formatMinutes } from './minutes.ts'
import { isWholeBetween } from './numbers.ts'

/**
 * The fallback of `sickRetainYearsOf`; it has to lie within the two bounds below.
 */
export const SICK_RETAIN_YEARS = 2
export const SICK_RETAIN_YEARS_MIN = 1
export const SICK_RETAIN_YEARS_MAX = 5
/** A shorter retention starts this long after it was saved, so that a mistake can be put back. */
export const SICK_RETAIN_SHORTEN_GRACE_DAYS = 7
/**
 * Counted from today, not from the first sick day.
 */
export const MAX_SICK_EXPECTED_BACK_DAYS = 365

/**
 * Shared by the first sick day, the expected day back and the actual one.
 */
const INVALID_DATE = 'That is not a valid date.'

/**
 * An empty `recoveredDay` counts as open, just like a missing one.
 */
export const isSickReportOpen = (report: Pick<SickReportRecord, 'recoveredDay'>): boolean => !report.recoveredDay

/**
 * The type is checked first, so a number written as text, such as "2", is refused.
 */
export const isSickRetainYears = (value: unknown): value is number =>
  typeof value === 'number' && isWholeBetween(value, SICK_RETAIN_YEARS_MIN, SICK_RETAIN_YEARS_MAX)

/**
 * A value out of range is replaced, not moved to the nearest bound: 7 gives 2, not 5.
 */
export const sickRetainYearsOf = (stored: unknown): number => (isSickRetainYears(stored) ? stored : SICK_RETAIN_YEARS)

/** An empty `expectedBackDay` counts as not given. */
export function sickReportRefusal(fromDay: string, expectedBackDay: string | undefined, today: string): string | null {
  // Days are compared as text below, which follows the calendar only for the fixed form
  // YYYY-MM-DD. That is why each day is validated before it is compared; `today` is taken as
  // valid.
  const [earliest, latest] = [leaveEarliestDay(today), addCalendarDays(today, MAX_SICK_EXPECTED_BACK_DAYS)]
  if (!isCalendarDay(fromDay)) return INVALID_DATE
  if (fromDay > today) return 'A sick report starts today or earlier.'
  if (fromDay < earliest) return `A sick report can reach back to ${earliest} at the earliest.`
  // The first day has passed by now, and without a day back there is nothing more to check.
  if (!expectedBackDay) return null
  if (!isCalendarDay(expectedBackDay)) return INVALID_DATE
  // Being back on the first sick day is refused here, although `sickRecoveredRefusal` accepts it.
  if (expectedBackDay <= fromDay) return 'The day you expect to be back is after the first sick day.'
  return expectedBackDay > latest ? `The day you expect to be back is ${latest} at the latest.` : null
}

/** Being back on the first sick day passes, and withdraws the report. */
export function sickRecoveredRefusal(fromDay: string, recoveredDay: string, today: string): string | null {
  // Only the day back is validated; `fromDay` is expected to be a valid day already.
  if (!isCalendarDay(recoveredDay)) return INVALID_DATE
  if (recoveredDay < fromDay) return 'The first day back cannot be before the first sick day.'
  // Tomorrow is allowed, so someone can say today that they will be back the next day.
  return recoveredDay > addCalendarDays(today, 1) ? 'The first day back is tomorrow at the latest.' : null
}

/** What Dutch law asks of an employer, by week of sickness. */
export const POORTWACHTER_STEPS = [
  { week: 1, label: 'Tell the occupational health service' },
  { week: 6, label: 'Problem analysis' },
  { week: 8, label: 'Plan of action' },
  { week: 42, label: 'Report the sickness to UWV' },
  { week: 52, label: 'First-year evaluation' },
  { week: 104, label: 'End of wage continuation' },
] as const

/**
 * Matches the exact week only: 6 gives "Problem analysis", 7 gives an empty string.
 */
export const poortwachterLabel = (week: number): string =>
  POORTWACHTER_STEPS.find((step) => step.week === week)?.label ?? ''

/**
 * Takes the first open step in the order given, without sorting, so the caller must pass the steps
 * in week order. Undefined when all are done or there are none.
 */
export const nextPoortwachterStep = (steps: readonly SickStep[]): SickStep | undefined =>
  steps.find(({ done }) => !done)

/**
 * The helpers below build everything except `headline`, which `describeSickBalance` adds from the
 * label and the figure.
 */
interface SickFigure {
  /** "none" shows nothing; "unset" has no allowance. */
  state: 'none' | 'unset' | 'ok' | 'over'
  figure: string
  headline: string
  /** The hours, when the figure is in days. */
  secondary?: string
}

/**
 * Rounds to one decimal and drops the sign. A whole number shows no decimal: 480 minutes of a
 * 480-minute day give "1", not "1.0".
 */
const approxNumber = (days: number) => String(Math.round(Math.abs(days) * 10) / 10)
/**
 * Takes the rounded text, so that the word agrees with what is shown: 1.04 days read as "1 day".
 */
const daysWord = (number: string) => (number === '1' ? 'day' : 'days')
const hours = (minutes: number) => (minutes === 0 ? '0h' : formatMinutes(minutes))

/**
 * An allowance of 0 is a real one, unlike null: 0 used of 0 is "ok", and a single minute is
 * "over".
 */
function inHours({ usedMinutes: used, allowanceMinutes: allowance }: SickBalance): Omit<SickFigure, 'headline'> {
  if (allowance === null) return { state: 'unset', figure: hours(used) }
  // Only more than the allowance is over; using it up exactly is still "ok".
  if (used > allowance) return { state: 'over', figure: `${hours(used)} · ${hours(used - allowance)} over` }
  return { state: 'ok', figure: `${hours(used)} of ${hours(allowance)}` }
}

/**
 * `dayMinutes` is a divisor and must not be 0; `describeSickBalance` sees to that.
 */
function inDays(sick: SickBalance, dayMinutes: number): Omit<SickFigure, 'headline'> {
  const { usedMinutes: used, allowanceMinutes: allowance } = sick
  const number = (minutes: number) => approxNumber(minutes / dayMinutes)
  const days = (minutes: number) => `${number(minutes)} ${daysWord(number(minutes))}`
  if (allowance === null) return { state: 'unset', figure: `≈ ${days(used)}`, secondary: hours(used) }
  if (used > allowance)
    return { state: 'over', figure: `≈ ${days(used)} · ${days(used - allowance)} over`, secondary: hours(used) }
  // The unit follows the allowance, as in "≈ 1.3 of 10 days". `inHours` reaches its own "ok" case
  // here, so the hours read "10h of 80h".
  return { state: 'ok', figure: `≈ ${number(used)} of ${days(allowance)}`, secondary: inHours(sick).figure }
}

export function describeSickBalance(
  sick: SickBalance,
  schedule: ContractWeek | null,
  label = 'Sick this year',
): SickFigure {
  // An allowance, even 0, keeps the figure visible when nothing was used.
  if (sick.allowanceMinutes === null && sick.usedMinutes <= 0) return { state: 'none', figure: '', headline: '' }
  // No schedule, another mode, or a day length of 0 or null all lead to hours, which also avoids
  // dividing by zero.
  const dayMinutes = schedule?.mode === 'fullDays' ? leaveDayMinutes(schedule) : null
  const told = dayMinutes ? inDays(sick, dayMinutes) : inHours(sick)
  return { ...told, headline: `${label}: ${told.figure}` }
}
