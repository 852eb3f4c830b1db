// Who may do what with someone's time. The page shows its controls by it, and the service refuses by it.
import type { DayBlocks, LeaveRequestRecord, LeaveSpan } from '../frames/index.ts'
import { hasPerm, PERM } from '../permissions.ts'
import type { DayRange } from './calendar-days.ts'
import { todayNow, type WithContractToday } from './hours/day-hours.ts'
import { isLeaveSpan, type LeavePrice, leaveCollides } from './leave/pricing.ts'
import { type LeaveWindow, leaveSpanDays, leaveWindowRefusal } from './leave/window.ts'
import { MAX_PENDING_LEAVE_REQUESTS_PER_MEMBER } from './limits.ts'
import { TIME_REFUSALS } from './refusals.ts'
import { parseRequestState, type RequestState, transitionRefusal } from './requests.ts'

interface Ranked {
  userId: string
  /** Infinite for the owner. */
  maxRank: number
  isOwner: boolean
}

export interface TimeActor extends Ranked {
  /** The mask of the community as a whole. */
  perms: number
}

export interface TimeSubject extends Ranked {
  /** The first day of the member's earliest contract; null without one. */
  scheduleFrom: string | null
}

export type Ability = { state: 'hidden' | 'enabled'; reason?: undefined } | { state: 'disabled'; reason: string }

export const HIDDEN: Ability = { state: 'hidden' }
export const ENABLED: Ability = { state: 'enabled' }
const disabled = (reason: string): Ability => ({ state: 'disabled', reason })

/** What the caller knows of the case. A check that needs an absent field is skipped. */
export interface TimeAbilityContext {
  isCompany: boolean
  span?: DayRange
  window?: LeaveWindow
  /** The part of one day that is asked for. */
  hours?: LeaveSpan
  pendingCount?: number
  /** What approved leave holds of each day. */
  approvedCover?: ReadonlyMap<string, DayBlocks>
  /** Read only without `approvedCover`. */
  approvedDays?: ReadonlySet<string>
  pricing?: LeavePrice
  requestedBy?: string
  requestState?: RequestState
  todayKey?: string
  decision?: 'approve' | 'decline'
}

type Rule = (actor: TimeActor, subject: TimeSubject, ctx: TimeAbilityContext) => Ability

const unlessRefused = (refusal: string | null): Ability => (refusal ? disabled(refusal) : ENABLED)

/** Needs the permission and a strictly higher rank. Only the owner writes their own. */
export function writeOnSubject(actor: TimeActor, subject: Ranked, permission: number, rankRefusal: string): Ability {
  if (!hasPerm(actor.perms, permission)) return HIDDEN
  if (actor.userId === subject.userId) return actor.isOwner ? ENABLED : HIDDEN
  return actor.maxRank > subject.maxRank ? ENABLED : disabled(rankRefusal)
}

function spanRefusal({ fromDay, toDay }: DayRange, { window: allowed, hours }: TimeAbilityContext): string | null {
  const outside = allowed && leaveWindowRefusal(fromDay, toDay, allowed)
  if (outside) return outside
  if (!leaveSpanDays(fromDay, toDay)) return TIME_REFUSALS.leaveSpan
  return hours && !isLeaveSpan(hours, fromDay, toDay) ? TIME_REFUSALS.leaveHours : null
}

function overlapRefusal({ fromDay, toDay }: DayRange, { approvedCover, approvedDays, hours }: TimeAbilityContext) {
  const day = leaveSpanDays(fromDay, toDay)?.find((day) =>
    approvedCover ? leaveCollides(approvedCover.get(day) ?? [], hours) : approvedDays?.has(day),
  )
  if (!day) return null
  return approvedCover && hours ? TIME_REFUSALS.leaveOverlapHours(day) : TIME_REFUSALS.leaveOverlap(day)
}

function priceRefusal({ pricing, hours }: TimeAbilityContext): string | null {
  if (!pricing) return null
  if ('unpriceable' in pricing) return TIME_REFUSALS.notInForce(pricing.unpriceable)
  if (pricing.minutes > 0) return null
  return hours ? TIME_REFUSALS.nothingToTakeHours : TIME_REFUSALS.nothingToTake
}

function askRefusal(ctx: TimeAbilityContext): string | null {
  const { span, pendingCount = 0 } = ctx
  const tooMany = pendingCount >= MAX_PENDING_LEAVE_REQUESTS_PER_MEMBER ? TIME_REFUSALS.maxPendingLeave : null
  if (!span) return tooMany
  return spanRefusal(span, ctx) ?? tooMany ?? overlapRefusal(span, ctx) ?? priceRefusal(ctx)
}

const RULES = {
  requestLeave(actor, subject, ctx) {
    if (actor.userId !== subject.userId) return HIDDEN
    return unlessRefused(subject.scheduleFrom === null ? TIME_REFUSALS.noSchedule : askRefusal(ctx))
  },

  cancelRequest: (actor, _subject, { requestedBy, requestState }) =>
    requestedBy === actor.userId && requestState === 'pending' ? ENABLED : HIDDEN,

  setEntitlement: (actor, subject) => writeOnSubject(actor, subject, PERM.MANAGE_LEAVE, TIME_REFUSALS.setLeaveRank),

  setSchedule: (actor, subject) => writeOnSubject(actor, subject, PERM.MANAGE_SCHEDULE, TIME_REFUSALS.setScheduleRank),

  undoLeave: (actor, subject, { requestState = 'approved' }) =>
    requestState === 'approved'
      ? writeOnSubject(actor, subject, PERM.MANAGE_LEAVE, TIME_REFUSALS.undoLeaveRank)
      : HIDDEN,

  cancelApprovedLeave(actor, subject, { requestedBy, requestState, span, todayKey }) {
    if (requestedBy !== actor.userId || actor.userId !== subject.userId) return HIDDEN
    if (requestState !== 'approved' || !span || !todayKey || span.toDay < todayKey) return HIDDEN
    return span.fromDay <= todayKey ? disabled(TIME_REFUSALS.cancelLeaveStarted) : ENABLED
  },

  /** Nobody decides their own leave, not even the owner. */
  decideLeave(actor, subject, { requestState = 'pending', decision = 'approve' }) {
    if (actor.userId === subject.userId) return HIDDEN
    const right = writeOnSubject(actor, subject, PERM.APPROVE_LEAVE, TIME_REFUSALS.decideLeaveRank)
    return right.state === 'enabled' ? unlessRefused(transitionRefusal(requestState, decision)) : right
  },
} satisfies Record<string, Rule>

export type TimeAction = keyof typeof RULES

export const timeAbility = (
  action: TimeAction,
  actor: TimeActor,
  subject: TimeSubject,
  ctx: TimeAbilityContext,
): Ability => (ctx.isCompany ? RULES[action](actor, subject, ctx) : HIDDEN)

interface OwnTime extends WithContractToday {
  isCompany: boolean
  /** The server offers cancelling approved leave. */
  cancelOn: boolean
  actor: TimeActor
  self: TimeSubject
}

/** Whether members can cancel this approved leave of their own. */
export function cancelAbility(t: OwnTime, request: LeaveRequestRecord, now = Date.now()): Ability {
  if (!t.cancelOn) return HIDDEN
  return timeAbility('cancelApprovedLeave', t.actor, t.self, {
    isCompany: t.isCompany,
    requestState: parseRequestState(request.state),
    requestedBy: request.requestedBy,
    span: request,
    todayKey: todayNow(t, now),
  })
}
