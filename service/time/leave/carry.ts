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
  /** What of it was charged and given back, and when. */
  cameBack: readonly OnDay[]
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

/** Carried hours can pay unless they have expired by `dayKey`, or came back only after the charge was booked. */
export interface Charge extends OnDay {
  bookedOn: string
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
const returnedAfter = (cameBack: readonly OnDay[], day: string) =>
  minutesOf(cameBack.filter(({ dayKey }) => dayKey > day))

/** Takes from the front, and from each row at most what `roomOf` allows. */
export function takeFrom<Row extends Minutes>(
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

/** Takes out what came back only after it had expired there. It could never be used, so it goes to the year's own hours. */
function withoutLate(lots: readonly Lot[]) {
  const late = lots.map((lot) => {
    const rows = lot.cameBack.filter(({ dayKey }) => hasExpired(lot, dayKey))
    return takeFrom(rows, Math.max(0, minutesOf(rows) - lot.minutes))
  })
  const kept = lots.map((lot, at) => ({
    ...lot,
    minutes: lot.minutes - minutesOf(late[at] ?? []),
    cameBack: lot.cameBack.filter(({ dayKey }) => !hasExpired(lot, dayKey)),
  }))
  return { lots: kept, late: late.flat() }
}

/** Payouts go first: the money has left, while leave can still come from the year's own hours. */
export function spendYear(carried: Carried, figures: YearFigures): SpentYear {
  let { lots } = carried
  let owedMinutes = Math.max(0, -carried.inMinutes)
  let yearMinutes = (figures.entitlement?.minutes ?? 0) + minutesOf(carried.late)
  const cameBack = [...carried.late]
  let takenMinutes = 0
  for (const { dayKey, minutes } of figures.payouts) {
    const roomOf = (lot: Lot) => (hasExpired(lot, dayKey) ? 0 : lot.minutes)
    owedMinutes += Math.max(0, minutes - sumOf(lots, roomOf))
    lots = takeFrom(lots, minutes, roomOf)
  }
  for (const { dayKey, bookedOn, minutes, pot, returned = [] } of figures.charges) {
    const roomOf = (lot: Lot) =>
      hasExpired(lot, dayKey) ? 0 : Math.max(0, lot.minutes - returnedAfter(lot.cameBack, bookedOn))
    const returnedLater = returnedAfter(cameBack, bookedOn)
    const splitFrom = (from: readonly Lot[], year: number, charged: number) =>
      splitLeaveCharge(charged, pot, { carried: sumOf(from, roomOf), year: year - returnedLater })
    const split = splitFrom(lots, yearMinutes, minutes)
    lots = takeFrom(lots, split.carried, roomOf)
    takenMinutes += split.carried
    yearMinutes -= split.year

    // Charging what came back once more tells what had paid for it.
    let [rest, restOfYear] = [lots, yearMinutes]
    for (const back of returned) {
      const again = splitFrom(rest, restOfYear, back.minutes)
      const [before, after] = [rest, takeFrom(rest, again.carried, roomOf)]
      const paid = (at: number) => (before[at]?.minutes ?? 0) - (after[at]?.minutes ?? 0)
      lots = lots.map((lot, at) => ({ ...lot, cameBack: [...lot.cameBack, { ...back, minutes: paid(at) }] }))
      cameBack.push({ ...back, minutes: again.year })
      rest = after
      restOfYear -= again.year
    }
  }
  const { late, lots: left } = withoutLate(lots)
  yearMinutes += minutesOf(late)
  return { ...figures, carried, lots: left, takenMinutes, owedMinutes, yearMinutes, cameBack: [...cameBack, ...late] }
}

/** The day that lies so many months after the end of a year. */
export const monthsAfter = (leaveYear: string, months: number | null | undefined) =>
  months ? calendarDayFromDayNumber(dayNumber(Number(leaveYear) + 1, months + 1, 1)) : null

export const firstDayAfter = (leaveYear: string): string => `${Number(leaveYear) + 1}-01-01`

/** The statutory part is used first. A year without an entitlement leaves nothing, and owes nothing. */
function ownLots(year: SpentYear, policy: LeaveCarryPolicy): Lot[] {
  const { leaveYear: fromYear, entitlement, yearMinutes } = year
  if (!entitlement || yearMinutes <= 0) return []
  const extra = Math.min(yearMinutes, entitlement.minutes - (entitlement.statutoryMinutes ?? entitlement.minutes))
  const statutory = yearMinutes - extra
  const expiresOn = monthsAfter(fromYear, policy.extraExpiryMonths)
  // What is used first comes back last.
  const cameBack = year.cameBack.toSorted((a, b) => compareDays(a.dayKey, b.dayKey))
  const earlier = takeFrom(cameBack.toReversed(), statutory)
  return [
    { kind: 'statutory', fromYear, minutes: statutory, expiresOn: null, cameBack },
    { kind: 'extra', fromYear, minutes: extra, expiresOn, cameBack: earlier },
  ]
}

const byExpiry = (a: Lot, b: Lot) => compareDays(a.expiresOn ?? 'never', b.expiresOn ?? 'never')

/** Extra hours keep the term with which they were first carried; statutory hours get that of each year end. */
export function rollOver(year: SpentYear, policy: LeaveCarryPolicy): Carried {
  const expiresOn = monthsAfter(year.leaveYear, policy.expiryMonths)
  const end = firstDayAfter(year.leaveYear)
  const left = [...year.lots.filter((lot) => !hasExpired(lot, end)), ...ownLots(year, policy)]
    .map((lot) => (lot.kind === 'statutory' ? { ...lot, expiresOn } : lot))
    .sort(byExpiry)
  const over = year.owedMinutes + (year.entitlement ? Math.max(0, -year.yearMinutes) : 0)
  const inMinutes = minutesOf(left) - over

  if (!policy.enabled) return { ...NOTHING_CARRIED, notCarriedMinutes: inMinutes > 0 ? inMinutes : undefined }
  if (inMinutes <= 0) return { ...NOTHING_CARRIED, inMinutes: policy.deficit ? inMinutes : 0 }
  const cappedMinutes = Math.max(0, inMinutes - (policy.capMinutes ?? Infinity))
  const { lots, late } = withoutLate(takeFrom(left, over + cappedMinutes))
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
