import { useMemo } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { useConversationsApi } from '../../domains/conversations/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useMidnightRefresh } from '../../ground/state/midnight.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { dmRowPreview, railTimeLabel } from './row-texts.ts'

/** Plain values beside the friend's record, so that a row redraws only when something of its own changes. */
export interface RailRow {
  friend: FriendRecord
  preview: string
  when: string
  unread: number
  mentions: number
  typing: boolean
}

/** The open conversations and the selected one, newest first. One with a former friend has no row. */
export function useRailRows(selfId: string, activity: ByKey<number>, selectedFriend: string | null): RailRow[] {
  const { friends } = useFriendsApi()
  const { dms, unread, mentionUnread, typing, hasMoreHistory, hasMoreNewerHistory } = useDmsApi()
  const { conversationList } = useConversationsApi()
  const today = useMidnightRefresh()

  const listed = useMemo(() => {
    const open = friends.filter(({ userId }) => userId in activity || userId === selectedFriend)
    return open
      .map((friend) => ({ friend, ts: activity[friend.userId] ?? 0 }))
      .sort((a, b) => b.ts - a.ts)
      .map(({ friend, ts }) => ({ friend, when: ts > 0 ? railTimeLabel(ts, today) : '' }))
  }, [friends, activity, selectedFriend, today])

  const snapshots = useMemo(
    () => new Map(conversationList?.map(({ kind, id, lastMessage }) => [`${kind}:${id}`, lastMessage])),
    [conversationList],
  )

  return listed.map(({ friend, when }) => {
    const id = friend.userId
    const reachesNewest = !hasMoreNewerHistory[id]
    // With the whole thread at hand, the snapshot could only bring back words that were deleted since.
    const allLoaded = reachesNewest && hasMoreHistory[id] === false
    const snapshot = allLoaded ? undefined : snapshots.get(`dm:${id}`)
    const counts = { unread: unread[id] ?? 0, mentions: mentionUnread[id] ?? 0 }
    const preview = dmRowPreview({ messages: dms[id] ?? [], reachesNewest, snapshot, unread: counts.unread, selfId })
    return { friend, when, preview, ...counts, typing: typing[id] ?? false }
  })
}
