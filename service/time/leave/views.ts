// The frames about leave, as each reader is sent them.
import type { LeaveRequestRecord, LeaveSetupRow, ServerFrameOf } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { carriedLapsingBy } from '../../../shared/time/leave/pots.ts'
import { MAX_HR_APPROVED_LEAVE_LISTED } from '../../../shared/time/limits.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import type { Context } from '../../core/context.ts'
import type { Frozen } from '../../store/frozen.ts'
import { deciderFields, ownList, waitsFor } from '../deciders.ts'
import { compareDays, daysIn, type Person, personOf } from '../person.ts'
import { approvedLeaveOf, type LeaveRequest, leaveRequests, leaveTypes } from '../records.ts'
import { type Colleague, colleaguesIn, mayWrite } from '../rights.ts'
import { sickBalanceOf, sickDefaultOf } from '../sick/views.ts'
import { type OfCompany, whoOf } from '../tables.ts'
import { balanceOf } from './balance.ts'
import { deductsNow, priceBesideSickness, yearsOf } from './ledger.ts'

/** The law's minimum is four working weeks a year. */
const STATUTORY_WEEKS = 4

/**
 * Drops what the reader isn't sent and passes on all the rest, so a field added to LeaveRequest
 * goes out unless it is named here too.
 */
const recordOf = ({ communityId: _, pot: __, nonce: ___, ...record }: LeaveRequest): LeaveRequestRecord => record

/** A pending request shows what it would cost if it were approved now. */
function atTodaysPrice(ctx: Context, person: Person, request: LeaveRequest): LeaveRequest {
  // Leave in any other state keeps its stored price. The new price is for this frame only and
  // isn't stored.
  const price = request.state === 'pending' && priceBesideSickness(ctx, person, request)
  // Pricing can come back without days; the request then shows the price it was stored with.
  return price && 'days' in price ? { ...request, ...price } : request
}

/**
 * Archived types are included with their archivedAt. Callers that want only live ones filter for
 * themselves.
 */
export const typesOf = (ctx: Context, company: OfCompany) =>
  leaveTypes.inCompany(ctx, company).map(({ communityId: _, ...type }) => type)

export const ownLeaveFrame = (ctx: Context, person: Person): ServerFrameOf<'leave-requests'> => ({
  type: 'leave-requests',
  communityId: person.communityId,
  scope: 'mine',
  requests: ownList(leaveRequests.of(ctx, person)).map((request) => ({
    ...recordOf(atTodaysPrice(ctx, person, request)),
    ...deciderFields(ctx, request),
  })),
})

function forDecider(ctx: Context, stored: LeaveRequest): LeaveRequestRecord {
  // The member who asked, not the reader of the queue.
  const person = personOf(ctx, stored)
  const request = atTodaysPrice(ctx, person, stored)
  // Leave that doesn't deduct moves no balance, so the record goes out without balanceAfter.
  if (!deductsNow(ctx, request)) return recordOf(request)
  // Carried hours that expire before the leave begins can't pay for it.
  const balanceAfter = yearsOf(request).map((leaveYear) => {
    const { remainingMinutes, pots } = balanceOf(ctx, person, leaveYear, request)
    const lapsing = carriedLapsingBy(pots, request.fromDay)
    // An unknown balance stays null instead of turning into a negative number. With 2400 minutes
    // remaining, of which 600 lapse before the first day, the decider sees 1800.
    return { leaveYear, remainingMinutes: remainingMinutes === null ? null : remainingMinutes - lapsing }
  })
  return { ...recordOf(request), balanceAfter }
}

/** Only what this reader can decide: a request names its reason. */
export const leaveQueueFrame = (ctx: Context, reader: Colleague): ServerFrameOf<'leave-requests'> => ({
  type: 'leave-requests',
  communityId: reader.communityId,
  scope: 'pending',
  requests: leaveRequests
    .inCompany(ctx, reader)
    .filter((request) => waitsFor(ctx, reader, request))
    .map((request) => forDecider(ctx, request))
    .reverse(),
})

/**
 * Sorted from the latest first day to the earliest before the cut, so the limit drops the oldest
 * leave.
 */
export const approvedLeaveFrame = (ctx: Context, person: Person): ServerFrameOf<'leave-member-approved'> => ({
  type: 'leave-member-approved',
  ...whoOf(person),
  requests: approvedLeaveOf(ctx, person)
    .sort((a, b) => compareDays(b.fromDay, a.fromDay))
    .slice(0, MAX_HR_APPROVED_LEAVE_LISTED)
    .map(recordOf),
})

/** Without the parts whose feature is switched off. */
export function balanceFrame(ctx: Context, person: Person, leaveYear: string): Frozen<ServerFrameOf<'leave-balance'>> {
  const { leaveCarry, leaveBuckets, leavePayouts, sickPot } = ctx.settings.features
  // Takes pots and payouts out of the rest, which is spread into the frame below; left in there,
  // they would be sent with their feature off.
  const { pots: held, payouts, ...balance } = balanceOf(ctx, person, leaveYear)
  const pots = { ...held, carried: held.carried ?? null }
  // For leaveCarry without leaveBuckets: the same pots, minus the statutory share of the year and
  // the lots of the carried hours. When leaveBuckets is on, the full pots win, and with both off
  // none are sent.
  const unsplit = {
    ...pots,
    year: { ...pots.year, statutoryMinutes: undefined },
    carried: pots.carried && { ...pots.carried, lots: undefined },
  }
  return {
    type: 'leave-balance',
    ...whoOf(person),
    leaveYear,
    ...balance,
    pots: leaveBuckets ? pots : leaveCarry ? unsplit : undefined,
    payouts: leavePayouts ? payouts : undefined,
    sick: sickPot ? sickBalanceOf(ctx, person, leaveYear) : undefined,
  }
}

/** In proportion to the days of the year on which each contract is in force, rounded up to a quarter of an hour. */
function statutoryMinimum({ schedules }: Person, days: readonly string[]): number | undefined {
  // Takes the last match, so it relies on schedules being in ascending order of effectiveFrom. Day
  // keys are written year first, so comparing them as text compares the dates.
  const inForce = (day: string) => schedules.findLast(({ effectiveFrom }) => effectiveFrom <= day)
  // A day before the first contract adds 0, which lowers the average over the year.
  const weekly = sumOf(days, (day) => inForce(day)?.contractedWeeklyMinutes ?? 0)
  // A contract of 2400 minutes a week, in force on 184 of 365 days, gives 4 × 2400 × 184 / 365,
  // about 4839.5, which rounds up to 4845. A result of 0 becomes undefined, so no minimum is
  // suggested.
  return Math.ceil((STATUTORY_WEEKS * weekly) / days.length / 15) * 15 || undefined
}

export function setupListFrame(ctx: Context, reader: Colleague, leaveYear: string): ServerFrameOf<'leave-setup-list'> {
  // The whole calendar year, listed once and shared by all rows.
  const days = daysIn({ fromDay: `${leaveYear}-01-01`, toDay: `${leaveYear}-12-31` })
  const members = colleaguesIn(ctx, reader).map((member): LeaveSetupRow => {
    const person = personOf(ctx, member)
    // Read through balanceFrame so that the rows follow the same feature switches: a pot that
    // isn't sent there leaves its columns undefined here.
    const { entitlementMinutes, usedMinutes, pots, sick } = balanceFrame(ctx, person, leaveYear)
    // Turns 0 into undefined. The expiry date below depends on it, so it is sent only when there
    // are minutes to lose.
    const atRisk = pots?.carried?.atRiskMinutes || undefined
    return {
      userId: member.userId,
      entitlementMinutes,
      usedMinutes,
      hasContract: person.schedules.length > 0,
      canEdit: mayWrite(reader, member, PERM.MANAGE_LEAVE),
      statutoryMinutes: pots?.year.statutoryMinutes,
      suggestedStatutoryMinutes: statutoryMinimum(person, days),
      carriedMinutes: pots?.carried?.remainingMinutes,
      carriedAtRiskMinutes: atRisk,
      carriedExpiresOn: (atRisk && pots?.carried?.expiresOn) || undefined,
      sick,
    }
  })
  const sickDefault = ctx.settings.features.sickPot ? sickDefaultOf(ctx, reader, leaveYear) : undefined
  return { type: 'leave-setup-list', communityId: reader.communityId, leaveYear, members, sickDefault }
}
