// Who can decide someone's request, and the notices about requests and absences.
import type { TimeNotice, TimeNoticeItem } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { hoursRequestSpan } from '../../shared/time/hours/changes.ts'
import { memberOf } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { callersOf } from '../core/peers.ts'
import { isAwayToday } from './absences.ts'
import type { HoursRequest, LeaveRequest } from './records.ts'
import { type Colleague, colleagueOf, colleaguesIn, mayDecide } from './rights.ts'
import type { Who } from './tables.ts'

/**
 * Where the two kinds differ, `isLeave` tells them apart; the rest reads fields that both have,
 * such as `state` and `userId`.
 */
type AnyRequest = LeaveRequest | HoursRequest

/**
 * Goes by the presence of the key, not its value. An hours request that gained a `typeId` would be
 * treated as leave, both in the permission asked for and in the notice item.
 */
const isLeave = (request: AnyRequest): request is LeaveRequest => 'typeId' in request

const permissionFor = (request: AnyRequest) => (isLeave(request) ? PERM.APPROVE_LEAVE : PERM.APPROVE_SCHEDULE)

/** False once the asker has left the company. */
export function waitsFor(ctx: Context, decider: Colleague, request: AnyRequest): boolean {
  // A request that isn't pending gives `false` here without a lookup, so nobody is waited for once
  // it is settled.
  const asker = request.state === 'pending' && colleagueOf(ctx, request, request.userId)
  return asker ? mayDecide(decider, asker, permissionFor(request)) : false
}

/**
 * The asker isn't filtered out here: whether one may decide one's own request rests with
 * `mayDecide`.
 */
const decidersOf = (ctx: Context, request: AnyRequest) =>
  colleaguesIn(ctx, request).filter((colleague) => waitsFor(ctx, colleague, request))

/** What the asker is told of a pending request. */
export function deciderFields(ctx: Context, request: AnyRequest) {
  // No fields at all rather than empty lists, so a settled request differs from a pending one that
  // nobody can decide.
  if (request.state !== 'pending') return {}
  const deciders = decidersOf(ctx, request)
  // Those away stay in `deciderIds` too. With deciders A and B, and B away, the answer is [A, B]
  // and [B].
  const away = deciders.filter((decider) => isAwayToday(ctx, decider))
  return { deciderIds: deciders.map(({ userId }) => userId), awayDeciderIds: away.map(({ userId }) => userId) }
}

export function itemOf(request: AnyRequest): TimeNoticeItem {
  const { id, userId } = request
  if (isLeave(request)) return { kind: 'leave', id, userId, fromDay: request.fromDay, toDay: request.toDay }
  return { kind: 'schedule', id, userId, ...hoursRequestSpan(request.changes) }
}

export type Notice = Omit<TimeNotice, 'communityId'>

/** What a hello must claim beside `timeNotices` to be sent a kind. */
const CLAIM_OF_KIND: Partial<Record<Notice['kind'], string>> = {
  step: 'sickSteps',
  cancelled: 'leaveCancels',
  absence: 'sickReportNotices',
  expiry: 'leaveExpiryNotices',
}

/** Returns whether any connection took it. */
export function notify(ctx: Context, { communityId, userId }: Who, notice: Notice): boolean {
  // A kind without an entry falls back to `timeNotices`, which repeats the first test; an
  // `absence` needs `sickReportNotices` as well.
  const able = callersOf(ctx, userId).filter(
    ({ claims }) => claims?.has('timeNotices') && claims.has(CLAIM_OF_KIND[notice.kind] ?? 'timeNotices'),
  )
  for (const { send } of able) send({ type: 'time-notice', communityId, ...notice })
  return able.length > 0
}

/** The asker's manager usually decides, or else those of the lowest rank that may. */
function usualDeciders(ctx: Context, { communityId, userId }: Who, deciders: Colleague[]) {
  const managerId = memberOf(ctx, communityId, userId)?.position?.managerId
  // A manager who isn't among the deciders is passed over, and the lowest rank counts: of ranks 2,
  // 2 and 5, both with 2.
  const manager = deciders.find((decider) => decider.userId === managerId)
  const lowest = Math.min(...deciders.map(({ maxRank }) => maxRank))
  return manager ? [manager] : deciders.filter(({ maxRank }) => maxRank === lowest)
}

export function notifyDeciders(ctx: Context, request: AnyRequest): void {
  const deciders = decidersOf(ctx, request)
  const usual = usualDeciders(ctx, request, deciders)
  // With manager M away and X also able to decide, M gets `request` and X `escalated`; with M
  // present, both get `request`. Without deciders `every` is true, but then the loop has nobody to
  // notify.
  const escalates = usual.every((decider) => isAwayToday(ctx, decider))
  for (const decider of deciders)
    notify(ctx, decider, {
      kind: escalates && !usual.includes(decider) ? 'escalated' : 'request',
      item: itemOf(request),
    })
}

export function notifyOutcome(ctx: Context, request: AnyRequest): void {
  const { state: outcome, decidedBy: byUserId, userId } = request
  // No notice goes to someone who settled their own request. The state is sent as the outcome, so
  // the decision must already be in `request`.
  if (byUserId !== userId) notify(ctx, request, { kind: 'decided', item: itemOf(request), outcome, byUserId })
}

/**
 * Compared with the position in the whole reversed list, pending and approved requests included.
 * Of 120 requests, the newest 100 are kept whatever their state, and the 20 before them when
 * pending or approved.
 */
const MAX_CLOSED_LISTED = 100

/** Newest first: all that are pending or approved, and the latest of the others. */
export const ownList = <Request extends AnyRequest>(oldestFirst: Request[]): Request[] =>
  oldestFirst
    .toReversed()
    .filter(({ state }, at) => at < MAX_CLOSED_LISTED || state === 'pending' || state === 'approved')
