// What a request for leave would cost, which pot would pay, and what would be left.
import { isolate } from '../../../../shared/bidi.ts'
import type { LeavePot, LeaveTypeRecord } from '../../../../shared/frames/index.ts'
import { calendarDayLabel, type DayRange } from '../../../../shared/time/calendar-days.ts'
import { approxLeaveDays, formatApproxDays } from '../../../../shared/time/leave/balance.ts'
import { leaveCarryExpiryLabel } from '../../../../shared/time/leave/carry-policy.ts'
import { carriedClosedBy, carriedLapsingBy, carriedRoomOn, splitForPots } from '../../../../shared/time/leave/pots.ts'
import { leaveYearOfDay } from '../../../../shared/time/leave/window.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import type { TextPart } from '../../../../shared/time/phrases.ts'
import type { MyTime } from './use-my-time.ts'

const PRICED_AGAIN =
  'Priced again when it’s approved — if your hours change in between, the approved cost is what counts.'
/**
 * The leading space matters, because this is appended straight to PRICED_AGAIN.
 */
const GOING_OVER = ' Going over is allowed to ask for; approving it is the approver’s call.'

export interface AskPreview {
  big: TextPart[]
  /**
   * Null where the request doesn't touch the shown balance, or the balance or the cost isn't
   * known.
   */
  after: { text: string; approx: string | null; over: boolean } | null
  notes: string[]
  small: string | null
  /** The request takes the balance below zero. */
  over: boolean
}

export type ShownBalance = Pick<
  MyTime,
  'year' | 'balance' | 'pots' | 'carryOn' | 'scheduleToday' | 'pricingTo' | 'todayKey'
>

interface Asked {
  span: DayRange
  type: LeaveTypeRecord | undefined
  pot: LeavePot
  /** Absent while the days can't be priced. */
  cost: number | undefined
}

/**
 * Looks at the first and last day only. The set merges equal years, so a span within one leave
 * year gives one entry, and one that runs into the next gives two.
 */
const yearsOf = ({ fromDay, toDay }: DayRange) => [...new Set([fromDay, toDay].map(leaveYearOfDay))]

/**
 * Both ends must fall in the shown year, because the balance and the pots held here belong to that
 * year alone.
 */
const inShownYear = (t: ShownBalance, span: DayRange) => yearsOf(span).every((year) => year === t.year)

/** The carried hours that could pay for these days. Only the shown year's are known. */
export function carriedFor(t: ShownBalance, span: DayRange | undefined, deducts: boolean) {
  const pots = span && inShownYear(t, span) ? t.pots : undefined
  // These neutral values let askPreview go on without a special case: a `lapsingFirst` of 0 leaves
  // its subtraction unchanged.
  if (!span || !pots) return { offerPot: false, carriedMinutes: 0, lapsesOn: null, lapsingFirst: 0 }
  const applies = t.carryOn && deducts && (pots.carried?.remainingMinutes ?? 0) > 0
  const closedOn = carriedClosedBy(pots, span.fromDay)
  return {
    offerPot: applies && closedOn === null,
    carriedMinutes: carriedRoomOn(pots, span.fromDay),
    lapsesOn: applies ? closedOn : null,
    lapsingFirst: carriedLapsingBy(pots, span.fromDay),
  }
}

function potNotes(t: ShownBalance, { span, pot, cost }: Asked, carried: ReturnType<typeof carriedFor>): string[] {
  // Comes before the cost is looked at, so the member learns that the carried hours are closed
  // even while the price is still being worked out.
  if (carried.lapsesOn) {
    const day = leaveCarryExpiryLabel(carried.lapsesOn, t.year)
    return [`Your carried hours expire on ${day}, so this comes from ${t.year}’s hours.`]
  }
  // A cost of 0 stops here as well as an unknown one, since there would be no share to name.
  if (!carried.offerPot || !t.pots || !cost) return []
  const split = splitForPots(cost, pot, t.pots, span.fromDay)
  // A share of 0 becomes false and is filtered out, so a cost paid from one pot gives a single
  // phrase without a separator.
  const shares = [
    split.carried > 0 && `${formatMinutes(split.carried)} from carried hours`,
    split.year > 0 && `${formatMinutes(split.year)} from ${t.year}’s hours`,
  ]
  return [shares.filter(Boolean).join(' · ')]
}

/**
 * Used only when there is no "left" line. The order carries meaning: by the second test the span
 * lies in one year, and if that is the shown one, a known cost without that line means the balance
 * itself is missing.
 */
function chargedTo(t: ShownBalance, span: DayRange): string {
  const years = yearsOf(span)
  if (years.length > 1) return ` — charged to ${years.join(' and ')}’s leave, each year for its own days.`
  if (inShownYear(t, span)) return '. Your entitlement isn’t set yet, so there is no balance to take it from.'
  return `, charged to ${years.join()}’s leave.`
}

function bigLine(t: ShownBalance, { span, type, cost }: Asked, hasAfter: boolean): TextPart[] {
  // Tested before the missing cost; otherwise days beyond the priced range could read as still
  // being worked out.
  if (span.toDay > t.pricingTo) {
    const last = calendarDayLabel(t.pricingTo, t.todayKey)
    return [{ text: `That reaches past ${last}, the last day this can be priced here.` }]
  }
  if (cost === undefined) return [{ text: 'Working out what it costs…' }]
  const price = { text: formatMinutes(cost), name: true }
  // Only an explicit false counts as not deducting. An unknown type is treated as deducting, as in
  // askPreview, so the two lines agree.
  if (type?.deductsFromBalance === false)
    return [{ text: 'This is ' }, price, { text: ` of ${isolate(type.name)}, which doesn’t come out of your balance.` }]
  return [{ text: 'This uses ' }, price, ...(hasAfter ? [] : [{ text: chargedTo(t, span) }])]
}

function afterLine(t: ShownBalance, minutes: number): AskPreview['after'] {
  const days = approxLeaveDays(minutes, t.scheduleToday ?? null)
  // Exactly 0 is still "left"; only a negative result counts as going over.
  const over = minutes < 0
  return {
    text: `${formatMinutes(minutes)} ${over ? 'over' : 'left'}`,
    approx: days === null ? null : formatApproxDays(days),
    over,
  }
}

export function askPreview(t: ShownBalance, asked: Asked): AskPreview {
  const { span, type, cost } = asked
  const deducts = type?.deductsFromBalance !== false
  const carried = carriedFor(t, span, deducts)
  // Null stands for no balance. A remaining balance of 0 is a real one and is still charged.
  const remaining = t.balance?.remainingMinutes ?? null
  // The shown balance says nothing about days of another year.
  const isCharged = deducts && inShownYear(t, span) && remaining !== null && cost !== undefined
  // Carried hours that lapse by the first day can't pay for it, so they come off before the cost.
  // With 2400 minutes remaining, 300 lapsing and a cost of 480, 1620 are left; with 600 remaining
  // the result is -180, which sets `over`.
  const after = isCharged ? afterLine(t, remaining - carried.lapsingFirst - cost) : null
  const over = after?.over ?? false
  return {
    big: bigLine(t, asked, after !== null),
    after,
    notes: potNotes(t, asked, carried),
    small: cost === undefined ? null : PRICED_AGAIN + (over ? GOING_OVER : ''),
    over,
  }
}
