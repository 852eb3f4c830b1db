// What a change of contracts or holidays does to approved leave. It is worked out first, shown, and stored last.
import type { YearImpact } from '../../../shared/frames/index.ts'
import { subtractDayBlocks } from '../../../shared/time/hours/blocks.ts'
import { balanceChangeText } from '../../../shared/time/leave/balance.ts'
import { approvedLeaveCover, leaveCollides, priceLeave } from '../../../shared/time/leave/pricing.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import type { Access } from '../../communities/access.ts'
import { audit, personAsTarget } from '../../communities/audit.ts'
import type { Context } from '../../core/context.ts'
import { hashToken } from '../../core/secrets.ts'
import { daysIn, type Person, plannedHours, sickDaysOf } from '../person.ts'
import { approvedLeaveOf, type LeaveRequest, leaveRequests } from '../records.ts'
import { costIn, settle, wasRefunded, withRefunds, yearsOf } from './ledger.ts'

export interface Repricing {
  before: LeaveRequest
  after: LeaveRequest
}

/** All the person's approved leave under their changed hours. A day without a contract costs nothing here. */
export function repricingsOf(ctx: Context, changed: Person): Repricing[] {
  const done: Repricing[] = []
  const sick = new Set(sickDaysOf(ctx, changed))
  for (const before of approvedLeaveOf(ctx, changed)) {
    // Two requests may share a free day. When it becomes a working day, the second is charged for what the first leaves.
    const cover = approvedLeaveCover(done.map(({ after }) => after))
    const hoursOn = (day: string) => {
      const [hours, held] = [plannedHours(changed, day) ?? [], cover.get(day) ?? []]
      return leaveCollides(held, before.span) ? subtractDayBlocks(hours, held) : hours
    }
    const priced = { ...before, ...priceLeave(daysIn(before), hoursOn, before.span) }
    // A sick day that was free had nothing to give back, until now.
    done.push({ before, after: withRefunds(priced, (day) => sick.has(day) || wasRefunded(before, day)) })
  }
  return done
}

/** Hours that only move within a day cost the same, and need nobody's look. */
export const changesPrice = ({ before, after }: Repricing): boolean =>
  before.days.some(({ minutes }, at) => minutes !== after.days[at]?.minutes)

/** How each year's balance moves: below 0 when the leave gets dearer. */
export function yearImpactsOf(repricings: readonly Repricing[]): YearImpact[] {
  const charged = repricings.filter(({ before }) => before.deducts)
  return [...new Set(charged.flatMap(({ before }) => yearsOf(before)))].sort().flatMap((leaveYear) => {
    const deltaMinutes = sumOf(charged, ({ before, after }) => costIn(before, leaveYear) - costIn(after, leaveYear))
    return deltaMinutes === 0 ? [] : { leaveYear, deltaMinutes }
  })
}

/** Changes whenever the preview would. */
export const fingerprintOf = (repricings: readonly Repricing[], ...more: unknown[]): string =>
  hashToken(JSON.stringify([repricings.filter(changesPrice), ...more]))

/** With `repricedAt`, the member is told that a change of contract did it. */
export function storeRepricings(
  ctx: Context,
  actor: Access,
  repricings: readonly Repricing[],
  repricedAt?: number,
): void {
  for (const repricing of repricings) {
    const { before, after } = repricing
    if (changesPrice(repricing)) settle(ctx, { ...after, repricedAt: repricedAt ?? after.repricedAt }, 'reprice')
    else if (JSON.stringify(before.days) !== JSON.stringify(after.days)) leaveRequests.set(ctx, after.id, after)
  }
  const repriced = repricings.filter(changesPrice)
  for (const userId of new Set(repriced.map(({ after }) => after.userId))) {
    const impacts = yearImpactsOf(repriced.filter(({ after }) => after.userId === userId))
    audit(ctx, actor, 'leave.reprice', personAsTarget(ctx, userId), balanceChangeText(impacts))
  }
}
