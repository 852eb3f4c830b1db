import type { ConversationSummary, FriendRecord } from '../../../../shared/frames/index.ts'
import type { DmsState } from '../../../domains/dms/index.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import type { UnreadTally } from '../../../ground/ui/identity/index.ts'

type Counts = ByKey<number>

const sum = (...maps: Counts[]) => maps.flatMap((map) => Object.values(map)).reduce((total, count) => total + count, 0)

export const conversationUnreadTotals = (
  dmUnread: Counts,
  dmMentions: Counts,
  groupUnread: Counts,
  groupMentions: Counts,
): UnreadTally => ({ count: sum(dmUnread, groupUnread), mentions: sum(dmMentions, groupMentions) })

export function communityUnreadTotals(channelIds: readonly string[], unread: Counts, mentions: Counts): UnreadTally {
  const sumOf = (counts: Counts) => channelIds.reduce((total, id) => total + (counts[id] ?? 0), 0)
  return { count: sumOf(unread), mentions: sumOf(mentions) }
}

interface UnreadDm extends UnreadTally {
  friend: FriendRecord
}

/** The friends who have written something unread, the latest first. */
export function unreadDmStack(
  friends: readonly FriendRecord[],
  { dms, unread, mentionUnread }: Pick<DmsState, 'dms' | 'unread' | 'mentionUnread'>,
  conversations: readonly ConversationSummary[] | null,
): UnreadDm[] {
  const lastActivity = ({ userId }: FriendRecord) =>
    Math.max(conversations?.find(({ id }) => id === userId)?.lastActivityTs ?? 0, dms[userId]?.at(-1)?.ts ?? 0)

  return friends
    .filter(({ userId }) => unread[userId])
    .sort((a, b) => lastActivity(b) - lastActivity(a) || a.displayName.localeCompare(b.displayName))
    .map((friend) => ({ friend, count: unread[friend.userId] ?? 0, mentions: mentionUnread[friend.userId] ?? 0 }))
}
