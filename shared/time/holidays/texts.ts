// Holiday rules in words.
import { monthName } from '../../days.ts'
import type { CompanyRecurrence, HolidayRecurrence } from '../../frames/index.ts'
import { unreachable } from '../../unreachable.ts'
import { dayWithYear } from '../calendar-days.ts'
import { DAY_NAMES } from '../hours/weeks.ts'
import { companyRuleDay } from './recurrence.ts'

/** January first, in the device's language. */
export const MONTHS: readonly string[] = Array.from({ length: 12 }, (_, at) =>
  monthName(new Date(2026, at, 15).getTime()),
)

export const NTH: ReadonlyMap<number, string> = new Map([
  [1, 'first'],
  [2, 'second'],
  [3, 'third'],
  [4, 'fourth'],
  [-1, 'last'],
])

export const NOT_PUBLIC_HINT = 'Not a public holiday by law — often depends on your collective agreement (CAO).'

export function describeRecurrence(rule: HolidayRecurrence): string {
  switch (rule.kind) {
    case 'every':
      return 'Every year'
    case 'everyN':
      return `Every ${rule.n} years from ${rule.fromYear}`
    case 'never':
      return 'Never'
    case 'fixed':
      return `Every year on ${rule.day} ${MONTHS[rule.month - 1] ?? ''}`
    case 'nth':
      return `The ${NTH.get(rule.n) ?? ''} ${DAY_NAMES[rule.weekday] ?? ''} of ${MONTHS[rule.month - 1] ?? ''}`
    case 'once':
      return `Once, on ${dayWithYear(rule.dayKey)}`
    default:
      return unreachable(rule)
  }
}

export function whereItFalls(rule: CompanyRecurrence, now = Date.now()): string {
  const thisYear = new Date(now).getFullYear()
  const days = [thisYear, thisYear + 1].flatMap((year) => companyRuleDay(rule, year) ?? [])
  return days.length > 0 ? `Falls on ${days.map(dayWithYear).join(' · ')}.` : 'Falls on no day this year or next.'
}
