// Friends, requests, blocks and reports.

import type { FriendErrorCode, FriendRecord, ServerFrame } from '../../shared/frames/index.ts'
import { parseHandle } from '../../shared/handles.ts'
import { MAX_REPORT_LEN } from '../../shared/limits.ts'
import { cutText } from '../../shared/text.ts'
import { accountByHandle, accountOf, accounts, handleOf } from '../accounts/accounts.ts'
import { conversationList } from '../chat/conversations.ts'
import { messagesOf } from '../chat/messages.ts'
import { memberOf, membershipsOf } from '../communities/records.ts'
import { announceInCommunities, communityList } from '../communities/views.ts'
import { flag, id, text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { seatBetween } from '../dms/dms.ts'
import { groupsOf } from '../groups/records.ts'
import { announceGroup } from '../groups/views.ts'
import { collectEvidence } from '../media/evidence.ts'
import { storedTable } from '../store/table.ts'
import { HIDDEN_PRESENCE, presenceOf } from './presence.ts'
import { areFriends, hasBlocked, type Relation, related, relationOf, setRelation } from './relations.ts'

/**
 * The answer to a new request when the caller already has a relation to that person. 'incoming'
 * has no entry because `request` treats that case as acceptance before it looks here.
 */
const REQUEST_REFUSALS = {
  friend: 'already-friends',
  outgoing: 'request-pending',
  blocked: 'you-blocked',
} as const satisfies Partial<Record<Relation, FriendErrorCode>>

/** The latest report of each person about another. */
export const userReports = storedTable<{ byUserId: string; userId: string; reason: string; at: number }>('user-reports')

/** In these lists, only friends are shown as online. */
export function friendRecord(ctx: Context, userId: string, viewerId: string): FriendRecord {
  const account = accountOf(ctx, userId)
  const { displayName, avatarAccent, avatarUrl } = account
  // Someone with only a pending request, or who has placed a block, gets the hidden presence, so a
  // connected person looks offline to them. One's own record shows the real state.
  const seesPresence = userId === viewerId || areFriends(ctx, viewerId, userId)
  const presence = seesPresence ? presenceOf(ctx, userId, viewerId) : HIDDEN_PRESENCE
  return { userId, username: handleOf(account), displayName, avatarAccent, avatarUrl, ...presence }
}

/**
 * Shows one side only. The blocked list holds the blocks this person placed; one placed on them
 * appears nowhere in it.
 */
export function friendList(ctx: Context, userId: string): ServerFrame {
  const list = (relation: Relation) => related(ctx, userId, relation).map((other) => friendRecord(ctx, other, userId))
  return {
    type: 'friend-list',
    friends: list('friend'),
    incoming: list('incoming'),
    outgoing: list('outgoing'),
    blocked: list('blocked'),
  }
}

export const refuse = (caller: Caller, error: FriendErrorCode): void => caller.send({ type: 'friend-error', error })

/** Only someone whose list changes is told, so that nobody can notice being blocked by a stranger. */
function relate(ctx: Context, userId: string, otherId: string, relation: Relation | undefined) {
  // When a stranger is blocked, their side has no relation to clear, so the call ends here and
  // they receive no frame.
  if (relationOf(ctx, userId, otherId) === relation) return
  // Must come before the list is built and the other domains are told, since both are to find the
  // new relation in place.
  setRelation(ctx, userId, otherId, relation)
  sendTo(ctx, userId, friendList(ctx, userId))
  for (const domain of ctx.domains) domain.relationChanged?.(ctx, userId, otherId)
}

/**
 * Replaces a pending request on both sides. Both calls are needed, as each person's relation is
 * stored on its own.
 */
export function befriend(ctx: Context, userId: string, otherId: string): void {
  relate(ctx, userId, otherId, 'friend')
  relate(ctx, otherId, userId, 'friend')
  // The conversation lists are sent again only if the two already have messages in their shared
  // thread.
  if (messagesOf(ctx, seatBetween(userId, otherId).threadKey).length === 0) return
  for (const each of [userId, otherId]) sendTo(ctx, each, conversationList(ctx, each))
}

/** Ends a friendship or a request on one side. A block stays. */
function clearRelation(ctx: Context, userId: string, otherId: string) {
  // Each side is cleared separately, so when a blocked person removes the friend, the block on the
  // other side is left as it is.
  if (!hasBlocked(ctx, userId, otherId)) relate(ctx, userId, otherId, undefined)
}

function clearBothRelations(ctx: Context, userId: string, otherId: string) {
  clearRelation(ctx, userId, otherId)
  clearRelation(ctx, otherId, userId)
}

function request(ctx: Context, caller: Caller, { username }: { username: string }) {
  const { userId } = caller
  const handle = parseHandle(username)
  const otherId = handle && accountByHandle(ctx, handle.name, handle.discriminator)?.id
  // A handle that can't be parsed, one without an account and the caller's own all end in the same
  // answer.
  if (!otherId || otherId === userId) return refuse(caller, 'not-found')
  const relation = relationOf(ctx, userId, otherId)
  // Both have asked, so the second request completes the friendship instead of leaving two
  // requests open.
  if (relation === 'incoming') return befriend(ctx, userId, otherId)
  if (relation) return refuse(caller, REQUEST_REFUSALS[relation])
  // Uses the same answer as an unknown handle, so the caller doesn't learn of the block. Their own
  // block was handled above and is named openly.
  if (hasBlocked(ctx, otherId, userId)) return refuse(caller, 'not-found')

  relate(ctx, userId, otherId, 'outgoing')
  relate(ctx, otherId, userId, 'incoming')
  // Goes out after `relate` has sent the new list, so the receiver already has the request listed
  // when the notice arrives.
  sendTo(ctx, otherId, { type: 'friend-request-in', from: friendRecord(ctx, userId, otherId) })
}

function respond(ctx: Context, caller: Caller, { userId, accept }: { userId: string; accept: boolean }) {
  // Only an incoming request can be answered. Without this check, the sender could accept their
  // own request and become a friend without consent.
  if (relationOf(ctx, caller.userId, userId) !== 'incoming') return refuse(caller, 'no-request')
  if (accept) befriend(ctx, caller.userId, userId)
  else clearBothRelations(ctx, caller.userId, userId)
}

/** A block changes what the two see of each other in their groups, and which mentions count there. */
function refreshSharedGroups(ctx: Context, userId: string, otherId: string) {
  // Only these two see a difference, so the group is announced to them and not to its other
  // members. The conversation list goes just to the person who set or lifted the block.
  const shared = groupsOf(ctx, userId).filter(({ memberIds }) => memberIds.includes(otherId))
  for (const group of shared) announceGroup(ctx, group, [userId, otherId])
  if (shared.length > 0) sendTo(ctx, userId, conversationList(ctx, userId))
}

/** Likewise in their communities. */
function refreshSharedCommunities(ctx: Context, userId: string, otherId: string) {
  // One community in common is enough to go on; without any, nothing is sent.
  if (!membershipsOf(ctx, userId).some(({ communityId }) => memberOf(ctx, communityId, otherId))) return
  for (const each of [userId, otherId]) announceInCommunities(ctx, each)
  sendTo(ctx, userId, communityList(ctx, userId))
}

function block(ctx: Context, caller: Caller, { userId }: { userId: string }) {
  if (userId === caller.userId || !accounts(ctx).has(userId)) return refuse(caller, 'not-found')
  // The block replaces any relation the caller had, and then the other side is cleared. If the
  // other person has blocked the caller too, that block stays. The refreshes come last so that
  // they show the finished state.
  relate(ctx, caller.userId, userId, 'blocked')
  clearRelation(ctx, userId, caller.userId)
  refreshSharedGroups(ctx, caller.userId, userId)
  refreshSharedCommunities(ctx, caller.userId, userId)
}

function unblock(ctx: Context, caller: Caller, { userId }: { userId: string }) {
  if (!hasBlocked(ctx, caller.userId, userId)) return
  // Leaves no relation at all: a friendship that the block ended does not come back, and a new
  // request is needed.
  relate(ctx, caller.userId, userId, undefined)
  refreshSharedGroups(ctx, caller.userId, userId)
  refreshSharedCommunities(ctx, caller.userId, userId)
}

/**
 * Ties each frame type to the checks for its fields and to its handler. 'friend-remove' ends a
 * friendship and also withdraws or declines a request, since it clears both sides whatever they
 * hold, blocks excepted.
 */
export const friends: Domain = {
  frames: [
    on('friend-request', { username: text }, request),
    on('friend-respond', { userId: id, accept: flag }, respond),
    on('friend-remove', { userId: id }, (ctx, caller, { userId }) => clearBothRelations(ctx, caller.userId, userId)),
    on('block-user', { userId: id }, block),
    on('unblock-user', { userId: id }, unblock),
    on('report-user', { userId: id, reason: text }, (ctx, { userId: byUserId }, { userId, reason }) => {
      // The reporter is taken from the connection, not from the frame. The key joins both ids, so
      // a second report about the same person overwrites the first. A report about an unknown
      // account is dropped without an error.
      const report = { byUserId, userId, reason: cutText(reason, MAX_REPORT_LEN), at: ctx.clock.now() }
      if (!accounts(ctx).has(userId)) return
      userReports(ctx).set(`${byUserId}:${userId}`, report)
      collectEvidence(ctx, byUserId, userId)
    }),
  ],
  greet: (ctx, caller) => caller.send(friendList(ctx, caller.userId)),
}
