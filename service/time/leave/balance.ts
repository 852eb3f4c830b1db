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
  leaveRequests,
  ledger,
  payouts,
  settingsOf,
  sickAllowances,
} from '../records.ts'
import { keyOf } from '../tables.ts'
import { carriedPotOf, firstDayAfter, NOTHING_CARRIED, rollOver, spendYear, type YearFigures } from './carry.ts'
import { costIn } from './ledger.ts'

const yearsWithRows = (ctx: Context, person: Person) =>
  [entitlements, ledger, payouts, sickAllowances].flatMap((rows) => rows.of(ctx, person).map((row) => row.leaveYear))

/** The years that a change may move, oldest first. */
export function balanceYearsOf(ctx: Context, person: Person): string[] {
  const thisYear = Number(leaveYearOfDay(person.today))
  const near = [thisYear - 1, thisYear, thisYear + 1].map(String)
  return [...new Set([...yearsWithRows(ctx, person), ...near])].sort()
}

/** The policy of that year's end. A term that was lengthened during the next year counts at once. */
function policyAtEndOf(ctx: Context, person: Person, leaveYear: string): LeaveCarryPolicy {
  const history = settingsOf(ctx, person).carryPolicies
  if (history.length === 0) return DEFAULT_LEAVE_CARRY_POLICY
  const endOf = (year: string) => timeOn(person, firstDayAfter(year), 0)
  const [end, nextEnd] = [endOf(leaveYear), endOf(String(Number(leaveYear) + 1))]
  const policy = history.findLast(({ since }) => since < end)?.policy ?? DEFAULT_LEAVE_CARRY_POLICY
  const later = history.filter(({ since, extendsNow }) => extendsNow && since >= end && since < nextEnd)
  const longest = Math.max(
    ...[policy, ...later.map((each) => each.policy)].map((each) => each.expiryMonths ?? Infinity),
  )
  return { ...policy, expiryMonths: longest === Infinity ? null : longest }
}

/** Hours that had expired when the leave was asked for can't pay for it, though its days came before. */
function chargeOf({ zone }: Person, { fromDay, pot, createdAt }: LeaveRequest, leaveYear: string, minutes: number) {
  const askedOn = calendarDayInZone(createdAt, zone)
  const [dayKey = fromDay] = [fromDay, `${leaveYear}-01-01`, askedOn].sort().reverse()
  return { dayKey, minutes, pot }
}

function figuresOf(ctx: Context, person: Person, leaveYear: string, extra?: LeaveRequest): YearFigures {
  const charged = new Map<string, number>()
  for (const { requestId, minutes, deducts, leaveYear: year } of ledger.of(ctx, person))
    if (deducts && year === leaveYear) charged.set(requestId, (charged.get(requestId) ?? 0) + minutes)
  const charges = [...charged].flatMap(([requestId, minutes]) => {
    const request = leaveRequests.find(ctx, person, requestId)
    return request ? chargeOf(person, request, leaveYear, minutes) : []
  })
  return {
    leaveYear,
    entitlement: entitlements.find(ctx, person, keyOf(person, leaveYear)),
    payouts: payouts.of(ctx, person).filter((payout) => payout.leaveYear === leaveYear),
    charges: extra ? [...charges, chargeOf(person, extra, leaveYear, costIn(extra, leaveYear))] : charges,
  }
}

/** Nothing is carried into a year that hasn't begun for this person. */
function carriedInto(ctx: Context, person: Person, leaveYear: string, extra?: LeaveRequest) {
  let carried = NOTHING_CARRIED
  if (!ctx.settings.features.leaveCarry || leaveYear > leaveYearOfDay(person.today)) return carried
  for (let year = Math.min(...yearsWithRows(ctx, person).map(Number)); year < Number(leaveYear); year++) {
    const spent = spendYear(carried, figuresOf(ctx, person, String(year), extra))
    carried = rollOver(spent, policyAtEndOf(ctx, person, String(year)))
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
