// A company's policy for the end of a leave year, and the labels of its expiry days.
import type { LeaveCarryPolicy } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import { LEAVE_CARRY_EXPIRY_MAX_MONTHS } from '../limits.ts'
import { leaveYearOfDay } from './window.ts'

const MONTH_NAMES = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]

export const DEFAULT_LEAVE_CARRY_POLICY: LeaveCarryPolicy = {
  enabled: true,
  deficit: true,
  capMinutes: null,
  expiryMonths: null,
}

export const expiryMonthsOf = (policy: LeaveCarryPolicy): number | null => policy.expiryMonths ?? null

export const extraExpiryMonthsOf = (policy: LeaveCarryPolicy): number | null => policy.extraExpiryMonths ?? null

export const sameLeaveCarryPolicy = (a: LeaveCarryPolicy, b: LeaveCarryPolicy): boolean =>
  a.enabled === b.enabled &&
  a.deficit === b.deficit &&
  a.capMinutes === b.capMinutes &&
  expiryMonthsOf(a) === expiryMonthsOf(b) &&
  extraExpiryMonthsOf(a) === extraExpiryMonthsOf(b)

/** "1 April", with the day's year when that isn't the leave year. */
export function leaveCarryExpiryLabel(dayKey: string, leaveYear?: string): string {
  const label = `${Number(dayKey.slice(8, 10))} ${MONTH_NAMES[Number(dayKey.slice(5, 7)) - 1]}`
  const year = leaveYearOfDay(dayKey)
  return leaveYear && leaveYear !== year ? `${label} ${year}` : label
}

/** The day that lies so many months into a year: "1 February" to "1 December". */
export const leaveCarryExpiryMonthDay = (months: number): string =>
  `1 ${MONTH_NAMES[Math.min(Math.max(months, 1), 11)]}`

export function describeLeaveCarryExpiry(months: number | null): string {
  if (months === null) return 'never expire'
  if (months >= LEAVE_CARRY_EXPIRY_MAX_MONTHS) return 'expire at the year end'
  return `expire on ${leaveCarryExpiryMonthDay(months)}`
}

export function describeLeaveCarryExtraExpiry(months: number | null): string {
  if (months === null) return 'never expire'
  return `expire after ${months % 12 === 0 ? plural(months / 12, 'year') : plural(months, 'month')}`
}
