// A group as each of its members is sent it.
import type { GroupMember, GroupRecord } from '../../shared/frames/index.ts'
import { accountOf } from '../accounts/accounts.ts'
import type { Context } from '../core/context.ts'
import { sendTo } from '../core/peers.ts'
import { blockStandsBetween } from '../friends/contacts.ts'
import { HIDDEN_PRESENCE, presenceOf } from '../friends/presence.ts'
import { type Group, groupsOf } from './records.ts'

/**
 * The same member can look different to two viewers, so a record made for one must not be sent to
 * another.
 */
function memberRecord(ctx: Context, group: Group, userId: string, viewerId: string): GroupMember {
  const { displayName, discriminator, avatarAccent, avatarUrl } = accountOf(ctx, userId)
  // A block hides the presence but not the member: name, picture and role are still listed.
  const presence = blockStandsBetween(ctx, userId, viewerId) ? HIDDEN_PRESENCE : presenceOf(ctx, userId, viewerId)
  const role = userId === group.ownerId ? 'owner' : 'member'
  return { userId, displayName, discriminator, avatarAccent, avatarUrl, role, ...presence }
}

/**
 * The bare ids are replaced by full records in the same order, so the longest-standing member
 * still comes first.
 */
export function groupRecord(ctx: Context, group: Group, viewerId: string): GroupRecord {
  const { memberIds, ...fields } = group
  return { ...fields, members: memberIds.map((userId) => memberRecord(ctx, group, userId, viewerId)) }
}

export const groupRecordsOf = (ctx: Context, userId: string): GroupRecord[] =>
  groupsOf(ctx, userId).map((group) => groupRecord(ctx, group, userId))

/**
 * Builds a record for each receiver, as presence depends on the viewer. toIds only narrows who is
 * told; the record still lists all members.
 */
export function announceGroup(ctx: Context, group: Group, toIds = group.memberIds): void {
  for (const userId of toIds) sendTo(ctx, userId, { type: 'group-upsert', group: groupRecord(ctx, group, userId) })
}
