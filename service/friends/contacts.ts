// Who sees a person's presence and profile: friends, and the people in their groups and communities
// unless one has blocked the other.
import { fellowMemberIds } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { groupsOf } from '../groups/records.ts'
import { hasBlocked, related } from './relations.ts'

export const blockStandsBetween = (ctx: Context, userId: string, otherId: string): boolean =>
  hasBlocked(ctx, userId, otherId) || hasBlocked(ctx, otherId, userId)

/** Someone who is in a group is their own contact: they see themselves among its members. */
export function contactsOf(ctx: Context, userId: string): Set<string> {
  const fellowMembers = groupsOf(ctx, userId)
    .flatMap(({ memberIds }) => memberIds)
    .concat(fellowMemberIds(ctx, userId))
    .filter((otherId) => !blockStandsBetween(ctx, userId, otherId))
  return new Set([...related(ctx, userId, 'friend'), ...fellowMembers])
}
