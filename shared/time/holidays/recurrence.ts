// When a holiday rule may be saved, and where a company's own day falls.
import { twoDigits } from '../../days.ts'
import type { CompanyRecurrence, HolidayRecurrence, HolidayRuleSource, TemplateRecurrence } from '../../frames/index.ts'
import { unreachable } from '../../unreachable.ts'
import { dateOfDayNumber, dayNumber, isCalendarDay, weekdayOfDayNumber } from '../calendar-days.ts'
import { HOLIDAY_EVERY_N_MAX } from '../limits.ts'
import { isWholeBetween } from '../numbers.ts'

const LEAP_YEAR = 2024
const LAST = -1
const INVALID_DATE = 'That is not a valid date.'

export const isTemplateRecurrence = (recurrence: HolidayRecurrence): recurrence is TemplateRecurrence =>
  ['every', 'everyN', 'never'].includes(recurrence.kind)

/** What a day of the country's list starts with. */
export const defaultTemplateRecurrence = (type: string | undefined): TemplateRecurrence => ({
  kind: type === 'public' ? 'every' : 'never',
})

/** Null for a date that doesn't exist. */
function holidayDayKey(year: number, month: number, day: number): string | null {
  const dayKey = `${year}-${twoDigits(month)}-${twoDigits(day)}`
  return isCalendarDay(dayKey) ? dayKey : null
}

/** An `n` of -1 is the last. */
export function nthWeekdayOfMonth(year: number, month: number, weekday: number, n: number): string | null {
  if (n === LAST) {
    const last = dayNumber(year, month + 1, 0)
    return holidayDayKey(year, month, dateOfDayNumber(last).day - ((weekdayOfDayNumber(last) - weekday + 7) % 7))
  }
  const first = 1 + ((weekday - weekdayOfDayNumber(dayNumber(year, month, 1)) + 7) % 7)
  return holidayDayKey(year, month, first + 7 * (n - 1))
}

export function companyRuleDay(rule: CompanyRecurrence, year: number): string | null {
  if (rule.kind === 'fixed') return holidayDayKey(year, rule.month, rule.day)
  if (rule.kind === 'nth') return nthWeekdayOfMonth(year, rule.month, rule.weekday, rule.n)
  return isCalendarDay(rule.dayKey) && rule.dayKey.startsWith(`${year}-`) ? rule.dayKey : null
}

function fieldsRefusal(rule: HolidayRecurrence): string | null {
  switch (rule.kind) {
    case 'every':
    case 'never':
      return null
    case 'everyN':
      if (!isWholeBetween(rule.n, 2, HOLIDAY_EVERY_N_MAX)) return `"Every N years" takes 2 to ${HOLIDAY_EVERY_N_MAX}.`
      return isWholeBetween(rule.fromYear, 1900, 2200) ? null : 'That starting year is not one this can hold.'
    case 'fixed':
      return holidayDayKey(LEAP_YEAR, rule.month, rule.day) ? null : INVALID_DATE
    case 'nth':
      if (!isWholeBetween(rule.month, 1, 12)) return 'That is not a valid month.'
      if (!isWholeBetween(rule.weekday, 0, 6)) return 'That is not a valid weekday.'
      return rule.n === LAST || isWholeBetween(rule.n, 1, 4) ? null : 'Pick the first to the fourth, or the last.'
    case 'once':
      return isCalendarDay(rule.dayKey) ? null : INVALID_DATE
    default:
      return unreachable(rule)
  }
}

export function recurrenceRefusal(recurrence: HolidayRecurrence, source: HolidayRuleSource): string | null {
  if (isTemplateRecurrence(recurrence) === (source === 'template')) return fieldsRefusal(recurrence)
  return source === 'template'
    ? 'A day from the country list repeats every year, every few years, or never.'
    : 'A company day repeats on a date or a weekday, or happens once.'
}
