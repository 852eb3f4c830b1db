/*
 * Opens groups, posts in them and reads them back. Posts and threads turn a group and a person
 * into a seat, then use the helpers shared with other kinds of conversation.
 */
import type { GroupRecord } from '../../../shared/frames/index.ts'
import type { Context } from '../../core/context.ts'
import { seatIn } from '../../groups/chat.ts'
import { openGroup } from '../../groups/members.ts'
import { groupRecord, groupRecordsOf } from '../../groups/views.ts'
import { asSent } from './as-sent.ts'
import { type Extra, postAt, postManyAt, threadAt } from './seats.ts'

export const groupControls = (ctx: Context) => ({
  /** The members need not be friends. */
  createGroup: (ownerId: string, memberIds: readonly string[], name?: string) =>
    asSent<GroupRecord>(groupRecord(ctx, openGroup(ctx, ownerId, memberIds, name), ownerId)),
  groups: (userId: string) => asSent<GroupRecord[]>(groupRecordsOf(ctx, userId)),
  // seatIn takes the group before the person, the reverse of this control's order; both are
  // strings, so a swap would still compile.
  postInGroup: (fromId: string, groupId: string, body: string, extra: Extra = {}) =>
    postAt(ctx, seatIn(groupId, fromId), { body, ...extra }),
  postManyInGroup: (fromId: string, groupId: string, count: number, bodyOf?: (number: number) => string) =>
    postManyAt(ctx, seatIn(groupId, fromId), count, bodyOf),
  groupThread: (viewerId: string, groupId: string) => threadAt(ctx, seatIn(groupId, viewerId)),
})
