// Pricing leave, and the ledger lines that keep each leave year charged with what a request costs now.

import type { LeaveSpan } from '../../../shared/frames/index.ts'
import { type DayRange, rangeHolds, rangesOverlap } from '../../../shared/time/calendar-days.ts'
import { priceLeave } from '../../../shared/time/leave/pricing.ts'
import { leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { type Context, newId } from '../../core/context.ts'
import { daysIn, type Person, plannedHours, sickDaysOf } from '../person.ts'
import { approvedLeaveOf, type LeaveRequest, leaveRequests, leaveTypes, ledger } from '../records.ts'
import { whoOf } from '../tables.ts'

type LineKind = 'taken' | 'cancelled' | 'reversed' | 'reprice' | 'sickRefund'

export const priceFor = (person: Person, leave: DayRange & { span?: LeaveSpan }) =>
  priceLeave(daysIn(leave), (dayKey) => plannedHours(person, dayKey), leave.span)

/** What it costs now: sick days are no working days, so there is nothing to take. */
export function priceBesideSickness(ctx: Context, person: Person, leave: DayRange & { span?: LeaveSpan }) {
  const sick = new Set(sickDaysOf(ctx, person))
  return priceLeave(daysIn(leave), (dayKey) => (sick.has(dayKey) ? [] : plannedHours(person, dayKey)), leave.span)
}

/** Approved leave stays charged as it was, whatever becomes of its type. */
export const deductsNow = (ctx: Context, request: LeaveRequest): boolean =>
  request.deducts ?? leaveTypes.find(ctx, request, request.typeId)?.deductsFromBalance ?? true

export const yearsOf = ({ fromDay, toDay }: DayRange): string[] => [...new Set([fromDay, toDay].map(leaveYearOfDay))]

/** What the request costs in that year, without the days that sickness gave back. */
export function costIn({ days, sickRefunded = [] }: LeaveRequest, leaveYear: string): number {
  const inYear = ({ dayKey, minutes }: { dayKey: string; minutes: number }) =>
    leaveYearOfDay(dayKey) === leaveYear ? minutes : 0
  return sumOf(days, inYear) - sumOf(sickRefunded, inYear)
}

/** Stores the request, and books the difference between what it costs now and what it was charged. */
export function settle(ctx: Context, request: LeaveRequest, kind: LineKind): void {
  leaveRequests.set(ctx, request.id, request)
  const { id: requestId, typeId } = request
  const lines = ledger.of(ctx, request).filter((line) => line.requestId === requestId)
  const booked = { ...whoOf(request), requestId, typeId, kind, bookedAt: ctx.clock.now() }
  for (const leaveYear of yearsOf(request)) {
    const charged = sumOf(lines, (line) => (line.leaveYear === leaveYear ? line.minutes : 0))
    const minutes = (request.state === 'approved' ? costIn(request, leaveYear) : 0) - charged
    if (minutes !== 0)
      ledger.set(ctx, newId(ctx, 'll'), { ...booked, leaveYear, deducts: deductsNow(ctx, request), minutes })
  }
}

export function withRefunds(request: LeaveRequest, isRefunded: (dayKey: string) => boolean): LeaveRequest {
  const refunds = request.days
    .filter(({ dayKey, minutes }) => minutes > 0 && isRefunded(dayKey))
    .map(({ dayKey, minutes }) => ({ dayKey, minutes }))
  return { ...request, sickRefunded: refunds.length > 0 ? refunds : undefined }
}

export const wasRefunded = ({ sickRefunded = [] }: LeaveRequest, dayKey: string): boolean =>
  sickRefunded.some((refund) => refund.dayKey === dayKey)

/**
 * Gives back the leave on the sick days of this range, and charges again for its other days. Refunds outside it stay:
 * their report may have been deleted for its age.
 */
export function refundSickDays(ctx: Context, person: Person, range: DayRange): void {
  const sick = new Set(sickDaysOf(ctx, person))
  for (const request of approvedLeaveOf(ctx, person).filter((each) => rangesOverlap(each, range))) {
    const next = withRefunds(request, (day) => (rangeHolds(range, day) ? sick.has(day) : wasRefunded(request, day)))
    if (JSON.stringify(next.sickRefunded) !== JSON.stringify(request.sickRefunded)) settle(ctx, next, 'sickRefund')
  }
}
