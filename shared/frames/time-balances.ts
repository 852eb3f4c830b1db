// What a member's leave adds up to in one leave year, as the member, the leave settings and payroll see it.
import {
  amount,
  flag,
  id,
  listOf,
  nullable,
  oneOf,
  optional,
  orElse,
  type Readers,
  recordOf,
  text,
  uniqueListOf,
} from './readers.ts'
import { calendarDay, leaveYear, signed, wholeListOf } from './time-readers.ts'
import { type SickBalance, sickBalance } from './time-sick.ts'

export type LeavePot = 'carried' | 'year'

/** What carried hours and each of their batches have in common. */
export interface CarriedHours {
  remainingMinutes: number
  /** The first day on which they can't be used. Null or absent for never. */
  expiresOn?: string | null
  /** The part of the remainder that will expire. */
  atRiskMinutes?: number
  expiredMinutes?: number
}

export interface CarriedBatch extends CarriedHours {
  kind: 'statutory' | 'extra'
  /** The leave year that the hours were given for. */
  fromYear: string
}

export interface CarriedPot extends CarriedHours {
  /** What the year before ended with, before the cap. Below 0 for a deficit. */
  inMinutes: number
  /** The part above the cap, which didn't carry. */
  cappedMinutes: number
  takenMinutes: number
  /** When present, these decide what can be used and what expires. */
  lots?: readonly CarriedBatch[]
}

interface YearPot {
  entitlementMinutes: number | null
  /** The rest of the entitlement is extra. */
  statutoryMinutes?: number
  remainingMinutes: number | null
}

export interface LeavePots {
  year: YearPot
  /** Null when nothing was carried in; absent when that wasn't told. */
  carried?: CarriedPot | null
  /** What the year before had left while carrying over was off. */
  notCarriedMinutes?: number
}

const CARRIED_HOURS = {
  remainingMinutes: signed,
  expiresOn: optional(calendarDay),
  atRiskMinutes: optional(amount),
  expiredMinutes: optional(amount),
}

const carriedBatch = recordOf<CarriedBatch>({
  kind: oneOf('statutory', 'extra'),
  fromYear: (year) => leaveYear(typeof year === 'number' ? String(year) : year),
  ...CARRIED_HOURS,
})

const carriedPot = recordOf<CarriedPot>({
  inMinutes: signed,
  cappedMinutes: orElse(amount, 0),
  takenMinutes: orElse(signed, 0),
  lots: optional(listOf(carriedBatch)),
  ...CARRIED_HOURS,
})

const leavePots = recordOf<LeavePots>({
  year: recordOf<YearPot>({
    entitlementMinutes: orElse(amount, null),
    statutoryMinutes: optional(amount),
    remainingMinutes: orElse(signed, null),
  }),
  carried: optional(nullable(carriedPot)),
  notCarriedMinutes: optional(amount),
})

/** One line of the ledger. */
export interface LeaveEntry {
  typeId: string
  deducts: boolean
  /** Above 0 when taken, below 0 when given back. */
  minutes: number
  /** The page tells "reprice" and "sickRefund" from all others. */
  kind: string
}

/** Carried hours that were paid out in money. */
export interface LeavePayout {
  id: string
  /** The day it was recorded. */
  dayKey: string
  minutes: number
}

/** An optional field that is absent wasn't told, which is not the same as empty. */
export interface LeaveBalanceRecord {
  /** Null when none is set, and then so is `remainingMinutes`. */
  entitlementMinutes: number | null
  usedMinutes: number
  /** Includes carried hours. Below 0 when over. */
  remainingMinutes: number | null
  entries?: readonly LeaveEntry[]
  pots?: LeavePots
  payouts?: readonly LeavePayout[]
  sick?: SickBalance
}

const leaveEntry = recordOf<LeaveEntry>({
  typeId: id,
  deducts: orElse(flag, true),
  minutes: signed,
  kind: orElse(text, ''),
})

export const LEAVE_BALANCE = {
  entitlementMinutes: orElse(amount, null),
  usedMinutes: signed,
  remainingMinutes: orElse(signed, null),
  entries: optional(listOf(leaveEntry)),
  pots: optional(leavePots),
  payouts: optional(uniqueListOf(recordOf<LeavePayout>({ id, dayKey: calendarDay, minutes: amount }), 'id')),
  sick: optional(sickBalance),
} satisfies Readers<LeaveBalanceRecord>

export interface LeaveSetupRow {
  userId: string
  entitlementMinutes: number | null
  usedMinutes: number
  hasContract: boolean
  /** Whether the viewer may set this member's leave. */
  canEdit: boolean
  statutoryMinutes?: number
  suggestedStatutoryMinutes?: number
  /** What is left of the carried hours. Below 0 for a deficit. */
  carriedMinutes?: number
  carriedAtRiskMinutes?: number
  carriedExpiresOn?: string
  sick?: SickBalance
}

export const leaveSetupRow = recordOf<LeaveSetupRow>({
  userId: id,
  entitlementMinutes: orElse(amount, null),
  usedMinutes: signed,
  hasContract: orElse(flag, true),
  canEdit: orElse(flag, false),
  statutoryMinutes: optional(amount),
  suggestedStatutoryMinutes: optional(amount),
  carriedMinutes: optional(signed),
  carriedAtRiskMinutes: optional(amount),
  carriedExpiresOn: optional(calendarDay),
  sick: optional(sickBalance),
})

export interface PayrollRow {
  userId: string
  entitlementMinutes: number | null
  carriedInMinutes: number
  takenMinutes: number
  byType: readonly { typeId: string; minutes: number }[]
  paidOutMinutes: number
  expiredMinutes: number
  remainingMinutes: number | null
}

export const payrollRow = recordOf<PayrollRow>({
  userId: id,
  entitlementMinutes: orElse(amount, null),
  carriedInMinutes: signed,
  takenMinutes: signed,
  byType: wholeListOf(recordOf({ typeId: id, minutes: signed })),
  paidOutMinutes: signed,
  expiredMinutes: signed,
  remainingMinutes: orElse(signed, null),
})
