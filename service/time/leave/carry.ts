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
  /** What came back only after it would have expired here. It is added to the year's own hours. */
  late: readonly OnDay[]
  /** Below 0 for a deficit, which has no lots. */
  inMinutes: number
  cappedMinutes: number
  notCarriedMinutes?: number
}

export const NOTHING_CARRIED: Carried = { lots: [], late: [], inMinutes: 0, cappedMinutes: 0 }

export interface OnDay {
  dayKey: string
  minutes: number
}

/** Carried hours can pay unless they have expired by `dayKey`. */
export interface Charge extends OnDay {
  pot: LeavePot
  /** What was charged too, and given back on that day. */
  returned?: readonly OnDay[]
}

export interface YearFigures {
  leaveYear: string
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
  yearMinutes: number
  /** What came back to the year's own hours. */
  cameBack: readonly OnDay[]
}

interface Minutes {
  minutes: number
  expiresOn?: string | null
}

const hasExpired = ({ expiresOn }: Minutes, day: string) => Boolean(expiresOn && expiresOn <= day)
const minutesOf = (lots: readonly Minutes[]) => sumOf(lots, ({ minutes }) => minutes)
const usableOn = (lots: readonly Lot[], day: string) => lots.filter((lot) => !hasExpired(lot, day))

/** Takes from the front, and passes over the lots that have expired by `day`. */
export function takeFrom<Row extends Minutes>(lots: readonly Row[], minutes: number, day = ''): Row[] {
  let left = minutes
  return lots.map((lot) => {
    const taken = hasExpired(lot, day) ? 0 : Math.min(left, lot.minutes)
    left -= taken
    return { ...lot, minutes: lot.minutes - taken }
  })
}

/** Payouts go first: the money has left, while leave can still come from the year's own hours. */
export function spendYear(carried: Carried, figures: YearFigures): SpentYear {
  let { lots } = carried
  let owedMinutes = Math.max(0, -carried.inMinutes)
  let yearMinutes = (figures.entitlement?.minutes ?? 0) + minutesOf(carried.late)
  const cameBack = [...carried.late]
  let takenMinutes = 0
  for (const { dayKey, minutes } of figures.payouts) {
    owedMinutes += Math.max(0, minutes - minutesOf(usableOn(lots, dayKey)))
    lots = takeFrom(lots, minutes, dayKey)
  }
  for (const { dayKey, minutes, pot, returned = [] } of figures.charges) {
    const splitNow = (charged: number) =>
      splitLeaveCharge(charged, pot, { carried: minutesOf(usableOn(lots, dayKey)), year: yearMinutes })
    const split = splitNow(minutes)
    lots = takeFrom(lots, split.carried, dayKey)
    takenMinutes += split.carried
    yearMinutes -= split.year
    // What came back after its lot had expired could never be used there, so it goes to the year's own hours.
    for (const back of returned) {
      const splitBack = splitNow(back.minutes)
      const others = takeFrom(lots, splitBack.carried, dayKey)
      const left = lots.map((lot, at) => (hasExpired(lot, back.dayKey) ? (others[at] ?? lot) : lot))
      const moved = minutesOf(lots) - minutesOf(left)
      yearMinutes += moved
      lots = left
      cameBack.push({ dayKey: back.dayKey, minutes: splitBack.year + moved })
    }
  }
  return { ...figures, carried, lots, takenMinutes, owedMinutes, yearMinutes, cameBack }
}

/** The day that lies so many months after the end of a year. */
export const monthsAfter = (leaveYear: string, months: number | null | undefined) =>
  months ? calendarDayFromDayNumber(dayNumber(Number(leaveYear) + 1, months + 1, 1)) : null

export const firstDayAfter = (leaveYear: string): string => `${Number(leaveYear) + 1}-01-01`

/** The statutory part is used first. A year without an entitlement leaves nothing, and owes nothing. */
function ownLots({ leaveYear: fromYear, entitlement, yearMinutes }: SpentYear, policy: LeaveCarryPolicy): Lot[] {
  if (!entitlement || yearMinutes <= 0) return []
  const extra = Math.min(yearMinutes, entitlement.minutes - (entitlement.statutoryMinutes ?? entitlement.minutes))
  return [
    { kind: 'statutory', fromYear, minutes: yearMinutes - extra, expiresOn: null },
    { kind: 'extra', fromYear, minutes: extra, expiresOn: monthsAfter(fromYear, policy.extraExpiryMonths) },
  ]
}

const byExpiry = (a: Lot, b: Lot) => compareDays(a.expiresOn ?? 'never', b.expiresOn ?? 'never')

/** What would have expired in this lot before it came back. */
function lateFor(lot: Lot, cameBack: readonly OnDay[]): OnDay[] {
  const late = cameBack.filter(({ dayKey }) => hasExpired(lot, dayKey))
  return takeFrom(late, Math.max(0, minutesOf(late) - lot.minutes))
}

/** Extra hours keep the term with which they were first carried; statutory hours get that of each year end. */
export function rollOver(year: SpentYear, policy: LeaveCarryPolicy): Carried {
  const expiresOn = monthsAfter(year.leaveYear, policy.expiryMonths)
  const left = [...usableOn(year.lots, firstDayAfter(year.leaveYear)), ...ownLots(year, policy)]
    .map((lot) => (lot.kind === 'statutory' ? { ...lot, expiresOn } : lot))
    .sort(byExpiry)
  const over = year.owedMinutes + (year.entitlement ? Math.max(0, -year.yearMinutes) : 0)
  const inMinutes = minutesOf(left) - over

  if (!policy.enabled) return { ...NOTHING_CARRIED, notCarriedMinutes: inMinutes > 0 ? inMinutes : undefined }
  if (inMinutes <= 0) return { ...NOTHING_CARRIED, inMinutes: policy.deficit ? inMinutes : 0 }
  const cappedMinutes = Math.max(0, inMinutes - (policy.capMinutes ?? Infinity))
  const lots = takeFrom(left, over + cappedMinutes)
  const own = lots.find(({ kind, fromYear }) => kind === 'statutory' && fromYear === year.leaveYear)
  const late = own ? lateFor(own, year.cameBack) : []
  if (own) own.minutes -= minutesOf(late)
  return { lots: lots.filter(({ minutes }) => minutes > 0), late, inMinutes, cappedMinutes }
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
