// The pots of one leave year, and what they hand on to the next. Pure: the caller brings the year's figures.
import type { CarriedBatch, CarriedPot, LeaveCarryPolicy, LeavePot } from '../../../shared/frames/index.ts'
import { calendarDayFromDayNumber, dayNumber } from '../../../shared/time/calendar-days.ts'
import { splitLeaveCharge } from '../../../shared/time/leave/pots.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { compareDays } from '../person.ts'

/** Hours from one earlier year. */
interface Lot extends Pick<CarriedBatch, 'kind' | 'fromYear'> {
  minutes: number
  expiresOn: string | null
}

/** What a year starts with. */
interface Carried {
  /** In the order of their use: what expires first, then the oldest. */
  lots: readonly Lot[]
  /** A deficit. */
  owedMinutes: number
  /** What comes back late, in this year or a later one. */
  returned: readonly OnDay[]
  /** All of that before the cap. Below 0 for a deficit. */
  inMinutes: number
  cappedMinutes: number
  notCarriedMinutes?: number
}

export const NOTHING_CARRIED: Carried = { lots: [], owedMinutes: 0, returned: [], inMinutes: 0, cappedMinutes: 0 }

export interface OnDay {
  dayKey: string
  minutes: number
}

/** Carried hours can pay unless they have expired by `dayKey`. */
export interface Charge extends OnDay {
  bookedOn: string
  pot: LeavePot
  /** What was charged too, and given back on that day. */
  returned?: readonly OnDay[]
}

export interface YearFigures {
  leaveYear: string
  /** At its end. */
  policy: LeaveCarryPolicy
  entitlement?: { minutes: number; statutoryMinutes?: number }
  payouts: readonly OnDay[]
  /** In the order of their approval. */
  charges: readonly Charge[]
}

interface SpentYear extends YearFigures {
  carried: Carried
  /** What is left of each lot, expired or not. */
  lots: readonly Lot[]
  takenMinutes: number
  /** A carried deficit, and payouts that the lots no longer cover. */
  owedMinutes: number
  /** With all that comes back late. */
  yearMinutes: number
  /** What of it comes back only after this year, and can't expire before. */
  returned: readonly OnDay[]
}

const hasExpired = ({ expiresOn }: { expiresOn: string | null }, day: string) => Boolean(expiresOn && expiresOn <= day)
const minutesOf = (rows: readonly { minutes: number }[]) => sumOf(rows, ({ minutes }) => minutes)

/** Takes from the front, and from each row at most what `roomOf` allows. */
export function takeFrom<Row extends { minutes: number }>(
  rows: readonly Row[],
  minutes: number,
  roomOf = (row: Row) => row.minutes,
): Row[] {
  let left = minutes
  return rows.map((row) => {
    const taken = Math.min(left, roomOf(row))
    left -= taken
    return { ...row, minutes: row.minutes - taken }
  })
}

/** The day that lies so many months after the end of a year. */
export const monthsAfter = (leaveYear: string, months: number | null | undefined) =>
  months ? calendarDayFromDayNumber(dayNumber(Number(leaveYear) + 1, months + 1, 1)) : null

export const firstDayAfter = (leaveYear: string): string => `${Number(leaveYear) + 1}-01-01`

/**
 * Leave that is given back counts as never charged. But if carried hours have expired since it was booked, it comes back
 * late: the charge stands, and that day adds the hours to the year's own.
 */
function lateIn({ lots }: Carried, { leaveYear, policy }: YearFigures) {
  // Without a term, the hours that this year leaves may get one at the end of the next.
  const terms = [...lots, { expiresOn: monthsAfter(leaveYear, policy.expiryMonths ?? 12) }]
  return ({ bookedOn, returned = [] }: Charge) =>
    returned.filter(({ dayKey }) => terms.some((term) => !hasExpired(term, bookedOn) && hasExpired(term, dayKey)))
}

/** Payouts go first: the money has left, while leave can still come from the year's own hours. */
export function spendYear(carried: Carried, figures: YearFigures): SpentYear {
  let { lots, owedMinutes } = carried
  let yearMinutes = figures.entitlement?.minutes ?? 0
  let takenMinutes = 0
  for (const { dayKey, minutes } of figures.payouts) {
    const roomOf = (lot: Lot) => (hasExpired(lot, dayKey) ? 0 : lot.minutes)
    owedMinutes += Math.max(0, minutes - sumOf(lots, roomOf))
    lots = takeFrom(lots, minutes, roomOf)
  }
  const lateOf = lateIn(carried, figures)
  const returned = [...carried.returned, ...figures.charges.flatMap(lateOf)]
  for (const charge of figures.charges) {
    const roomOf = (lot: Lot) => (hasExpired(lot, charge.dayKey) ? 0 : lot.minutes)
    const cameBack = minutesOf(returned.filter(({ dayKey }) => dayKey <= charge.bookedOn))
    const take = (minutes: number) => {
      const room = { carried: sumOf(lots, roomOf), year: yearMinutes + cameBack }
      const split = splitLeaveCharge(minutes, charge.pot, room)
      lots = takeFrom(lots, split.carried, roomOf)
      yearMinutes -= split.year
      return split.carried
    }
    takenMinutes += take(charge.minutes)
    take(minutesOf(lateOf(charge)))
  }
  const repaid = Math.min(owedMinutes, minutesOf(returned))
  owedMinutes -= repaid
  yearMinutes += minutesOf(returned) - repaid
  const later = returned.filter(({ dayKey }) => dayKey >= firstDayAfter(figures.leaveYear))
  return { ...figures, carried, lots, takenMinutes, owedMinutes, yearMinutes, returned: later }
}

/** The statutory part is used first. A year without an entitlement leaves nothing, and owes nothing. */
function ownLots({ leaveYear: fromYear, entitlement, policy }: SpentYear, minutes: number): Lot[] {
  if (!entitlement || minutes <= 0) return []
  const extra = Math.min(minutes, entitlement.minutes - (entitlement.statutoryMinutes ?? entitlement.minutes))
  return [
    { kind: 'statutory', fromYear, minutes: minutes - extra, expiresOn: null },
    { kind: 'extra', fromYear, minutes: extra, expiresOn: monthsAfter(fromYear, policy.extraExpiryMonths) },
  ]
}

const byExpiry = (a: Lot, b: Lot) => compareDays(a.expiresOn ?? 'never', b.expiresOn ?? 'never')

/** Extra hours keep the term with which they were first carried; statutory hours get that of each year end. */
export function rollOver(year: SpentYear): Carried {
  const { policy } = year
  const expiresOn = monthsAfter(year.leaveYear, policy.expiryMonths)
  const end = firstDayAfter(year.leaveYear)
  const ownMinutes = year.yearMinutes - minutesOf(year.returned)
  const left = [...year.lots.filter((lot) => !hasExpired(lot, end)), ...ownLots(year, ownMinutes)]
    .map((lot) => (lot.kind === 'statutory' ? { ...lot, expiresOn } : lot))
    .sort(byExpiry)
  const overdraft = Math.max(0, -ownMinutes)
  const over = year.owedMinutes + (year.entitlement ? overdraft : 0)
  const leftMinutes = Math.max(0, minutesOf(left) - over)
  const unpaid = Math.max(0, over - minutesOf(left))
  const owedMinutes = policy.deficit ? unpaid : 0
  // What was overdrawn and forgiven can't come back.
  const returned = takeFrom(year.returned, unpaid - owedMinutes + (year.entitlement ? 0 : overdraft))
  const inMinutes = leftMinutes + minutesOf(returned) - owedMinutes
  if (!policy.enabled) return { ...NOTHING_CARRIED, notCarriedMinutes: inMinutes > 0 ? inMinutes : undefined }

  const cappedMinutes = Math.max(0, leftMinutes - (policy.capMinutes ?? Infinity))
  const lots = takeFrom(left, over + cappedMinutes).filter(({ minutes }) => minutes > 0)
  return { lots, owedMinutes, returned, inMinutes, cappedMinutes }
}

function batchOn(lot: Lot, day: string): Required<CarriedBatch> {
  const { kind, fromYear, expiresOn, minutes } = lot
  const remainingMinutes = hasExpired(lot, day) ? 0 : minutes
  const atRiskMinutes = expiresOn ? remainingMinutes : 0
  return { kind, fromYear, expiresOn, remainingMinutes, atRiskMinutes, expiredMinutes: minutes - remainingMinutes }
}

/** As it stands on `today`. What outlived its year has moved on, and doesn't expire here. */
export function carriedPotOf(year: SpentYear, today: string): CarriedPot | undefined {
  const { carried, takenMinutes, owedMinutes } = year
  if (carried.inMinutes === 0 && owedMinutes === 0) return undefined
  const end = firstDayAfter(year.leaveYear)
  const lots = year.lots.map((lot) => batchOn(lot, today < end ? today : end))
  const next = lots.find((lot) => lot.atRiskMinutes > 0) ?? lots.findLast((lot) => lot.expiredMinutes > 0)
  return {
    inMinutes: carried.inMinutes,
    cappedMinutes: carried.cappedMinutes,
    takenMinutes,
    remainingMinutes: sumOf(lots, (lot) => lot.remainingMinutes) - owedMinutes,
    expiresOn: (next ?? lots[0])?.expiresOn ?? null,
    atRiskMinutes: sumOf(lots, (lot) => (lot.expiresOn === next?.expiresOn ? lot.atRiskMinutes : 0)),
    expiredMinutes: sumOf(lots, (lot) => lot.expiredMinutes),
    lots,
  }
}
