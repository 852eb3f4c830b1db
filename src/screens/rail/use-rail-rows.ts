import { useMemo } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { useConversationsApi } from '../../domains/conversations/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type Source, useSelected } from '../../ground/state/source.ts'
import { dmRowPreview, railTimeLabel } from './row-texts.ts'

/** The open conversations' last activity, by id. */
export type Activity = Source<ByKey<number>>

const NO_MESSAGES = [] as const

/** The friends of the open conversations and of the selected one, newest first. A former friend has no row. */
export function useRailFriends(activity: Activity, selectedFriend: string | null): readonly FriendRecord[] {
  const openIds = useSelected(activity, Object.keys)
  const listed = useMemo(() => new Set([...openIds, selectedFriend]), [openIds, selectedFriend])
  const open = useFriendsApi(({ friends }) => friends.filter(({ userId }) => listed.has(userId)))
  return useSelected(activity, (times) => open.toSorted((a, b) => (times[b.userId] ?? 0) - (times[a.userId] ?? 0)))
}

/** What the row of one conversation shows beside the friend. `today` is the start of the local day. */
export function useRailRow(id: string, selfId: string, activity: Activity, today: number) {
  const ts = useSelected(activity, (times) => times[id] ?? 0)
  const lastListed = useConversationsApi(
    ({ conversationList }) => conversationList?.find((listed) => listed.kind === 'dm' && listed.id === id)?.lastMessage,
  )
  const { messages, reachesNewest, reachesOldest, unread, mentions, typing } = useDmsApi((dms) => ({
    messages: dms.dms[id] ?? NO_MESSAGES,
    reachesNewest: !dms.hasMoreNewerHistory[id],
    reachesOldest: dms.hasMoreHistory[id] === false,
    unread: dms.unread[id] ?? 0,
    mentions: dms.mentionUnread[id] ?? 0,
    typing: dms.typing[id] === true,
  }))

  // With the whole thread at hand, the snapshot could only bring back words that were deleted since.
  const snapshot = reachesNewest && reachesOldest ? undefined : lastListed
  const preview = dmRowPreview({ messages, reachesNewest, snapshot, unread, selfId })
  return { preview, when: ts > 0 ? railTimeLabel(ts, today) : '', unread, mentions, typing }
}
