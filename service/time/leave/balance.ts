// A balance is worked out anew from the ledger, year after year. So leave that is booked late still moves what carried.
import type { LeaveBalanceRecord, LeaveCarryPolicy } from '../../../shared/frames/index.ts'
import { DEFAULT_LEAVE_CARRY_POLICY } from '../../../shared/time/leave/carry-policy.ts'
import { leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { calendarDayInZone } from '../../../shared/time/zones.ts'
import type { Context } from '../../core/context.ts'
import { timeOn } from '../absences.ts'
import type { Person } from '../person.ts'
import {
  entitlements,
  type LeaveRequest,
  type LedgerLine,
  leaveRequests,
  ledger,
  payouts,
  settingsOf,
  sickAllowances,
} from '../records.ts'
import { keyOf } from '../tables.ts'
import {
  type Charge,
  carriedPotOf,
  firstDayAfter,
  monthsAfter,
  NOTHING_CARRIED,
  type OnDay,
  rollOver,
  spendYear,
  takeFrom,
  type YearFigures,
} from './carry.ts'
import { costIn } from './ledger.ts'

/**
 * Works out a person's leave balance for one year from entitlements, ledger lines, payouts and
 * policies, and stores nothing. `figuresOf` gathers the input of one year. `carriedInto` runs the
 * earlier years through `spendYear` and `rollOver`, oldest first, because each starts with what
 * the one before left. `balanceOf` then spends the asked year on top of that and shapes the
 * record. An `extra` request is passed along the whole way, so that leave can be tried out before
 * it is approved.
 */
const yearsWithRows = (ctx: Context, person: Person) =>
  [entitlements, ledger, payouts, sickAllowances].flatMap((rows) => rows.of(ctx, person).map((row) => row.leaveYear))

/** The years that a change may move, oldest first. */
export function balanceYearsOf(ctx: Context, person: Person): string[] {
  // In 2025 this adds 2024, 2025 and 2026, even when no row mentions them. The set drops
  // duplicates, and years of four digits sort rightly as text.
  const thisYear = Number(leaveYearOfDay(person.today))
  const near = [thisYear - 1, thisYear, thisYear + 1].map(String)
  return [...new Set([...yearsWithRows(ctx, person), ...near])].sort()
}

/** The policy of that year's end. A longer term counts at once, for hours that are still left when it is saved. */
function policyAtEndOf(ctx: Context, person: Person, leaveYear: string): LeaveCarryPolicy {
  const history = settingsOf(ctx, person).carryPolicies
  const end = timeOn(person, firstDayAfter(leaveYear), 0)
  const policy = history.findLast(({ since }) => since < end)?.policy ?? DEFAULT_LEAVE_CARRY_POLICY
  let { expiryMonths } = policy
  // A term of 3 months after 2025 ends on 2026-04-01. A policy of 6 months with `extendsNow`,
  // saved in February, moves that to 2026-07-01, and another one saved in May can then extend it
  // further. Without the first, the one from May comes too late and ends the loop. This needs
  // `carryPolicies` in the order of `since`.
  for (const later of history.filter(({ since, extendsNow }) => extendsNow && since >= end)) {
    const expiresOn = monthsAfter(leaveYear, expiryMonths)
    if (!expiresOn || later.since >= timeOn(person, expiresOn, 0)) break
    // Null means no term at all, so it counts as the longest.
    if ((later.policy.expiryMonths ?? Infinity) > (expiryMonths ?? Infinity)) expiryMonths = later.policy.expiryMonths
  }
  return { ...policy, expiryMonths }
}

/** Hours that had expired when the leave was asked for can't pay for it, though its days came before. */
function chargeOf(person: Person, { fromDay, pot, createdAt }: LeaveRequest, leaveYear: string, minutes: number) {
  const askedOn = calendarDayInZone(createdAt, person.zone)
  // The latest of the three days counts. Leave from 2026-03-02 that is asked for on 2026-05-04 is
  // charged as of 2026-05-04, so hours that expired on 2026-04-01 can't pay for it. Leave that
  // began in December counts from January 1 in the new year.
  const [dayKey = fromDay] = [fromDay, `${leaveYear}-01-01`, askedOn].sort().reverse()
  return { dayKey, minutes, pot, bookedOn: person.today }
}

/** Newest first. A later charge undoes the newest. What sickness took off in the approval itself was never charged. */
function returnedOf({ zone }: Person, lines: readonly LedgerLine[]): OnDay[] {
  let returned: OnDay[] = []
  for (const { minutes, bookedAt = 0 } of lines) {
    // With 480 charged, 480 given back later and then 240 charged again, 240 stay returned, on the
    // day they were given back.
    if (minutes > 0) returned = takeFrom(returned, minutes)
    else if (bookedAt > (lines[0]?.bookedAt ?? 0))
      returned = [{ dayKey: calendarDayInZone(bookedAt, zone), minutes: -minutes }, ...returned]
  }
  return returned
}

function figuresOf(ctx: Context, person: Person, leaveYear: string, extra?: LeaveRequest): YearFigures {
  const charged = new Map<string, LedgerLine[]>()
  for (const line of ledger.of(ctx, person)) {
    if (line.deducts && line.leaveYear === leaveYear)
      charged.set(line.requestId, [...(charged.get(line.requestId) ?? []), line])
  }
  // A map keeps the order of insertion, so the charges follow each request's first ledger line,
  // and `spendYear` spends them in that order.
  const charges = [...charged].flatMap(([requestId, lines]): Charge[] => {
    const request = leaveRequests.find(ctx, person, requestId)
    const minutes = sumOf(lines, (line) => line.minutes)
    const bookedOn = calendarDayInZone(lines[0]?.bookedAt ?? 0, person.zone)
    // Lines whose request can't be found make no charge.
    return request
      ? [{ ...chargeOf(person, request, leaveYear, minutes), bookedOn, returned: returnedOf(person, lines) }]
      : []
  })
  return {
    leaveYear,
    policy: policyAtEndOf(ctx, person, leaveYear),
    entitlement: entitlements.find(ctx, person, keyOf(person, leaveYear)),
    payouts: payouts.of(ctx, person).filter((payout) => payout.leaveYear === leaveYear),
    charges: extra ? [...charges, chargeOf(person, extra, leaveYear, costIn(extra, leaveYear))] : charges,
  }
}

/** Nothing is carried into a year that hasn't begun for this person. */
function carriedInto(ctx: Context, person: Person, leaveYear: string, extra?: LeaveRequest) {
  let carried = NOTHING_CARRIED
  if (!ctx.settings.features.leaveCarry || leaveYear > leaveYearOfDay(person.today)) return carried
  // Without any rows the minimum is Infinity and the loop doesn't run. A year in between without
  // rows is still rolled over, so that carried hours can expire in it.
  for (let year = Math.min(...yearsWithRows(ctx, person).map(Number)); year < Number(leaveYear); year++) {
    carried = rollOver(spendYear(carried, figuresOf(ctx, person, String(year), extra)))
  }
  return carried
}

type Balance = Required<Omit<LeaveBalanceRecord, 'sick'>>

/** With `extra`: as if that request were approved too. */
export function balanceOf(ctx: Context, person: Person, leaveYear: string, extra?: LeaveRequest): Balance {
  const figures = figuresOf(ctx, person, leaveYear, extra)
  const year = spendYear(carriedInto(ctx, person, leaveYear, extra), figures)
  const carried = carriedPotOf(year, person.today)
  const { entitlement } = figures
  // Null says that there is no entitlement, which differs from one of 0. The remaining minutes are
  // null then too.
  const entitlementMinutes = entitlement?.minutes ?? null
  const inYear = (row: { leaveYear: string }) => row.leaveYear === leaveYear
  return {
    entitlementMinutes,
    usedMinutes: sumOf(figures.charges, ({ minutes }) => minutes),
    remainingMinutes: entitlement ? year.yearMinutes + (carried?.remainingMinutes ?? 0) : null,
    entries: ledger
      .of(ctx, person)
      .filter(inYear)
      .map(({ typeId, deducts, minutes, kind }) => ({ typeId, deducts, minutes, kind })),
    pots: {
      year: {
        entitlementMinutes,
        statutoryMinutes: entitlement?.statutoryMinutes,
        remainingMinutes: entitlement ? year.yearMinutes : null,
      },
      carried,
      notCarriedMinutes: year.carried.notCarriedMinutes,
    },
    payouts: payouts
      .of(ctx, person)
      .filter(inYear)
      .map(({ id, dayKey, minutes }) => ({ id, dayKey, minutes })),
  }
}
