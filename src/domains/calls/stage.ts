// The conversation that a call is bound to, and what the call's screen says of it.
import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type GroupRecord, type GroupsApi, groupLabel } from '../groups/index.ts'
import type { CallingOut, CallState } from './state.ts'

export interface BoundThread {
  friend: FriendRecord | null
  /** Null while somebody is in the call who can't read the group: everybody then has the room's own chat. */
  group: GroupRecord | null
  /** The group whose call it is. */
  host: GroupRecord | null
}

export function boundCallThread(
  { callChat, peerIds, hasGrown }: Pick<CallState, 'callChat' | 'peerIds' | 'hasGrown'>,
  { friends, groups }: { friends: readonly FriendRecord[] } & Pick<GroupsApi, 'groups'>,
): BoundThread {
  const host = (callChat?.kind === 'group' && groups[callChat.groupId]) || null
  const guestId = host && peerIds.find((id) => !host.members.some(({ userId }) => userId === id))
  // Until a guest has met somebody else, they have the chat with who rang them.
  const friendId = callChat?.kind === 'dm' ? callChat.userId : !hasGrown && guestId
  return {
    friend: friends.find(({ userId }) => userId === friendId) ?? null,
    group: guestId ? null : host,
    host,
  }
}

export function callHeader({ friend, host }: BoundThread, callingOut: CallingOut, selfId: string): string {
  if (callingOut === 'declined') return friend ? `${isolate(friend.displayName)} declined` : 'Declined'
  if (callingOut) return friend ? `Ringing ${isolate(friend.displayName)}…` : 'Ringing…'
  return friend?.displayName || (host && groupLabel(host, selfId)) || 'Palvorin'
}

export const callStageProps = (bound: BoundThread, callingOut: CallingOut, selfId: string) => ({
  header: callHeader(bound, callingOut, selfId),
  groupCallName: bound.friend ? undefined : bound.host?.name,
})

export function callUnreadCount(
  { friend, group }: BoundThread,
  counts: { unread: ByKey<number>; groupUnread: ByKey<number> },
  roomUnread: number,
): number {
  if (friend) return counts.unread[friend.userId] ?? 0
  return group ? (counts.groupUnread[group.id] ?? 0) : roomUnread
}
