/*
 * Finds the place a reference points to, as seen by one person, and whether AIs may post there.
 * `placeAt` picks the lookup by kind, and both lookups return undefined where the person couldn't
 * post themselves. A place closed to AIs is still returned, so callers must look at `allowsAi`;
 * this lets them word the two refusals differently.
 */
import type { AiPlaceRef } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { accountOf } from '../accounts/accounts.ts'
import type { Seat } from '../chat/kinds.ts'
import { seatHolding } from '../communities/chat.ts'
import { channels, communities } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { seatIn } from '../groups/chat.ts'
import { groupWith } from '../groups/records.ts'

export interface Place {
  seat: Seat
  name: string
  allowsAi: boolean
}

function groupPlace(ctx: Context, userId: string, groupId: string): Place | undefined {
  const group = groupWith(ctx, userId, groupId)
  if (!group) return undefined
  // The fallback name of a group without one: for Ada, a group with Ben and Eve is "Ben, Eve".
  const others = group.memberIds.filter((id) => id !== userId).map((id) => accountOf(ctx, id).displayName)
  return { seat: seatIn(groupId, userId), name: group.name || others.join(', '), allowsAi: group.aiPosts }
}

function channelPlace(ctx: Context, userId: string, channelId: string): Place | undefined {
  const seat = seatHolding(ctx, userId, channelId, PERM.VIEW)
  const channel = channels(ctx).get(channelId)
  // Seeing a channel isn't enough: the seat must also hold the right to post.
  if (!channel || !seat?.rights.includes('post')) return undefined
  const name = `${communities(ctx).get(channel.communityId)?.name} / #${channel.name}`
  // The field may be missing on a channel, and then AIs stay out.
  return { seat, name, allowsAi: channel.aiPosts === true }
}

/** Undefined unless the person could post there themselves. */
export const placeAt = (ctx: Context, userId: string, ref: AiPlaceRef): Place | undefined =>
  ref.kind === 'group' ? groupPlace(ctx, userId, ref.groupId) : channelPlace(ctx, userId, ref.channelId)
