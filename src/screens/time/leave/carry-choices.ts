// The choices and hints of the year-end settings.
import { plural } from '../../../../shared/text.ts'
import {
  describeLeaveCarryExpiry,
  describeLeaveCarryExtraExpiry,
  leaveCarryExpiryMonthDay,
} from '../../../../shared/time/leave/carry-policy.ts'
import {
  LEAVE_CARRY_CAP_MAX_MINUTES,
  LEAVE_CARRY_EXPIRY_MAX_MONTHS,
  LEAVE_CARRY_EXTRA_EXPIRY_MAX_MONTHS,
} from '../../../../shared/time/limits.ts'
import { formatMinutes, hoursToMinutes } from '../../../../shared/time/minutes.ts'

/** Null for a text that is no cap. */
export function parseCap(text: string): number | null {
  const typed = text.trim().replace(',', '.')
  const minutes = /^\d+(\.\d+)?$/.test(typed) ? hoursToMinutes(typed) : Infinity
  return minutes <= LEAVE_CARRY_CAP_MAX_MINUTES ? minutes : null
}

export const capHint = (cap: number | null): string =>
  cap === null
    ? 'No limit: everything left over carries.'
    : `At most ${formatMinutes(cap)} carries; anything above it shows on the person’s statement as not carried.`

export const EXPIRY_OPTIONS = Array.from({ length: LEAVE_CARRY_EXPIRY_MAX_MONTHS }, (_, at) => at + 1)

export const expiryLabel = (months: number): string =>
  months === LEAVE_CARRY_EXPIRY_MAX_MONTHS
    ? 'At the year end'
    : `After ${plural(months, 'month')} (${leaveCarryExpiryMonthDay(months)})`

export const expiryHint = (months: number | null): string =>
  months === null
    ? 'Never: carried hours stay until they are taken or paid out.'
    : `Carried hours that are still left ${describeLeaveCarryExpiry(months)}, in each person’s own time zone. People see it coming on their card. Turning this on or making it earlier applies from the next year end, so hours already carried never lapse at short notice; making it later or turning it off applies now if you manage the leave of everyone it affects.`

/** Whole years, and the stored term where it is none of them. */
export function extraExpiryOptions(stored: number | null): number[] {
  const years = Array.from({ length: LEAVE_CARRY_EXTRA_EXPIRY_MAX_MONTHS / 12 }, (_, at) => (at + 1) * 12)
  return stored === null || years.includes(stored) ? years : [...years, stored].sort((a, b) => a - b)
}

export const extraExpiryLabel = (months: number): string =>
  `After ${months % 12 === 0 ? plural(months / 12, 'year') : plural(months, 'month')}`

export function extraExpiryHint(months: number | null): string {
  const term =
    months === null
      ? 'Never: extra hours stay until they are taken or paid out.'
      : `Extra hours ${describeLeaveCarryExtraExpiry(months)}, counted from the end of the year they were given for.`
  return `${term} Extra hours are the part of someone’s entitlement above its statutory part, which you set per person in the entitlement table. A change applies to hours carried at the next year end, never to hours already carried.`
}
