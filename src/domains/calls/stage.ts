// The conversation that a call is bound to, and what the call's screen says of it.
import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type GroupRecord, type GroupsApi, groupLabel } from '../groups/index.ts'
import type { CallingOut, CallState } from './state.ts'

export interface BoundThread {
  /** The thread that is the call's chat. Neither is there while the room's own chat is. */
  friend: FriendRecord | null
  group: GroupRecord | null
  /** Whose call it is, whatever its chat. */
  hostFriend: FriendRecord | null
  hostGroup: GroupRecord | null
}

export function boundCallThread(
  { callChat, usesRoomChat }: Pick<CallState, 'callChat' | 'usesRoomChat'>,
  { friends, groups }: { friends: readonly FriendRecord[] } & Pick<GroupsApi, 'groups'>,
): BoundThread {
  const hostFriend = (callChat?.kind === 'dm' && friends.find((friend) => friend.userId === callChat.userId)) || null
  const hostGroup = (callChat?.kind === 'group' && groups[callChat.groupId]) || null
  const [friend, group] = usesRoomChat ? [null, null] : [hostFriend, hostGroup]
  return { friend, group, hostFriend, hostGroup }
}

export function callHeader(
  { hostFriend: friend, hostGroup: group }: BoundThread,
  callingOut: CallingOut,
  selfId: string,
): string {
  if (callingOut === 'declined') return friend ? `${isolate(friend.displayName)} declined` : 'Declined'
  if (callingOut) return friend ? `Ringing ${isolate(friend.displayName)}…` : 'Ringing…'
  return friend?.displayName || (group && groupLabel(group, selfId)) || 'Palvorin'
}

export const callStageProps = (bound: BoundThread, callingOut: CallingOut, selfId: string) => ({
  header: callHeader(bound, callingOut, selfId),
  groupCallName: bound.hostGroup?.name,
})

export function callUnreadCount(
  { friend, group }: BoundThread,
  counts: { unread: ByKey<number>; groupUnread: ByKey<number> },
  roomUnread: number,
): number {
  if (friend) return counts.unread[friend.userId] ?? 0
  return group ? (counts.groupUnread[group.id] ?? 0) : roomUnread
}
