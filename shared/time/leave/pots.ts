// The year's hours and the carried hours of a balance: which can be used on a day, and which a request is charged to.
import type { CarriedHours, LeavePot, LeavePots } from '../../frames/index.ts'
import { sumOf } from '../numbers.ts'

type LeaveCharge = Record<LeavePot, number>

/** A server that sends no batches has told of the whole pot as one. */
export const carriedBatches = ({ carried }: LeavePots): readonly CarriedHours[] =>
  carried ? (carried.lots ?? [carried]) : []

const hasExpired = ({ expiresOn }: CarriedHours, day?: string) => Boolean(expiresOn && day && expiresOn <= day)

/** The preferred pot first, then the other. What neither has room for overdraws the year. */
export function splitLeaveCharge(
  minutes: number,
  preferred: LeavePot,
  room: { carried: number; year: number | null },
): LeaveCharge {
  const charge = Math.max(0, minutes)
  const fromYearFirst = preferred === 'year' ? Math.min(charge, Math.max(0, room.year ?? 0)) : 0
  const carried = Math.min(charge - fromYearFirst, Math.max(0, room.carried))
  return { carried, year: charge - carried }
}

/** Without a day, nothing counts as expired. */
export const carriedRoomOn = (pots: LeavePots, day?: string): number =>
  sumOf(carriedBatches(pots), (batch) => (hasExpired(batch, day) ? 0 : Math.max(0, batch.remainingMinutes)))

export const splitForPots = (minutes: number, preferred: LeavePot, pots: LeavePots, firstDay: string): LeaveCharge =>
  splitLeaveCharge(minutes, preferred, { carried: carriedRoomOn(pots, firstDay), year: pots.year.remainingMinutes })

export const carriedLapsingBy = (pots: LeavePots, day: string): number =>
  sumOf(carriedBatches(pots), (batch) => (hasExpired(batch, day) ? (batch.atRiskMinutes ?? 0) : 0))

/** In the order of the calendar. */
export const expiryDaysOf = (batches: readonly CarriedHours[]): string[] =>
  batches.flatMap(({ expiresOn }) => expiresOn ?? []).sort()

/** The day on which the last of the carried hours expire, if that is no later than `day`. */
export function carriedClosedBy(pots: LeavePots, day: string): string | null {
  if (carriedRoomOn(pots, day) > 0) return null
  return expiryDaysOf(carriedBatches(pots).filter((batch) => batch.remainingMinutes > 0)).at(-1) ?? null
}

export function entitlementSplitOf(pots: LeavePots | undefined) {
  if (!pots) return null
  const { entitlementMinutes, statutoryMinutes } = pots.year
  if (statutoryMinutes === undefined || entitlementMinutes === null) return null
  return { statutoryMinutes, extraMinutes: Math.max(0, entitlementMinutes - statutoryMinutes) }
}
