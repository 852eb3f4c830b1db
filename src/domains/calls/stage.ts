// The conversation that a call is bound to, and what the call's screen says of it.
import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import type { GroupRecord, GroupsApi } from '../groups/index.ts'
import type { CallChat, CallingOut } from './state.ts'

export interface BoundThread {
  friend: FriendRecord | null
  group: GroupRecord | null
}

/** The call then shows the room's own chat. */
export const NO_THREAD: BoundThread = { friend: null, group: null }

export const boundCallThread = (
  chat: CallChat | null,
  { friends, groups }: { friends: readonly FriendRecord[] } & Pick<GroupsApi, 'groups'>,
): BoundThread => ({
  friend: (chat?.kind === 'dm' && friends.find((friend) => friend.userId === chat.userId)) || null,
  group: (chat?.kind === 'group' && groups[chat.groupId]) || null,
})

export function callHeader({ friend, group }: BoundThread, callingOut: CallingOut): string {
  if (callingOut === 'declined') return friend ? `${isolate(friend.displayName)} declined` : 'Declined'
  if (callingOut) return friend ? `Ringing ${isolate(friend.displayName)}…` : 'Ringing…'
  return friend?.displayName || group?.name || 'Palvorin'
}

export const callStageProps = (bound: BoundThread, callingOut: CallingOut) => ({
  header: callHeader(bound, callingOut),
  groupCallName: bound.group?.name,
})

export function callUnreadCount(
  { friend, group }: BoundThread,
  counts: { unread: ByKey<number>; groupUnread: ByKey<number> },
  roomUnread: number,
): number {
  if (friend) return counts.unread[friend.userId] ?? 0
  return group ? (counts.groupUnread[group.id] ?? 0) : roomUnread
}
