// What a company's record and its roster carry about working time.
import { amount, between, flag, listOf, optional, orElse, recordOf, text, time } from './readers.ts'

export interface WorkingHoursProjection {
  /** The state before the first of the `transitions`. */
  working: boolean
  transitions?: readonly { at: number; working: boolean }[]
  /** After this time nothing is known. */
  until?: number
  zone?: string
}

export const workingHoursProjection = recordOf<WorkingHoursProjection>({
  working: flag,
  transitions: optional(listOf(recordOf({ at: time, working: flag }))),
  until: optional(time),
  zone: optional(text),
})

export interface AbsenceWindow {
  startsAt: number
  /** The first moment after the absence. */
  endsAt: number
  /** The last day off, as "YYYY-MM-DD". */
  lastDay: string
}

export const absenceWindow = recordOf<AbsenceWindow>({ startsAt: time, endsAt: time, lastDay: text })

/** A company's limit on remote work. */
export interface WorkLimit {
  /** In a week; null for no cap. */
  maxRemoteDays: number | null
  /** Sunday is 0. */
  officeWeekdays: readonly number[]
  /** A breach is refused, not only warned of. */
  block: boolean
}

export const workLimit = recordOf<WorkLimit>({
  maxRemoteDays: orElse(amount, null),
  officeWeekdays: orElse(listOf(between(0, 6)), []),
  block: orElse(flag, false),
})

/** What becomes of leave that is left at the end of a year. */
export interface LeaveCarryPolicy {
  enabled: boolean
  /** A negative balance carries too. */
  deficit: boolean
  /** Null for no limit. */
  capMinutes: number | null
  /** Both null or absent for never. */
  expiryMonths?: number | null
  extraExpiryMonths?: number | null
}

export const leaveCarryPolicy = recordOf<LeaveCarryPolicy>({
  enabled: flag,
  deficit: flag,
  capMinutes: orElse(amount, null),
  expiryMonths: orElse(amount, null),
  extraExpiryMonths: orElse(amount, null),
})

/** A shorter retention of sick reports starts at `untilTs`; until then `years` hold. */
export interface SickRetentionGrace {
  untilTs: number
  years: number
}

export const sickRetentionGrace = recordOf<SickRetentionGrace>({ untilTs: time, years: amount })
