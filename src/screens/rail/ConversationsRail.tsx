import Plus from 'lucide-react/icons/plus'
import Users from 'lucide-react/icons/users'
import { memo } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useMidnightRefresh } from '../../ground/state/midnight.ts'
import { classNames, IconButton } from '../../ground/ui/controls/index.ts'
import { UnreadBadge } from '../../ground/ui/identity/index.ts'
import type { OnCall } from '../../widgets/people/index.ts'
import styles from './ConversationsRail.module.css'
import { FriendConvoRow } from './FriendConvoRow.tsx'
import { useChatCycle } from './use-chat-cycle.ts'
import { type Activity, useRailFriends } from './use-rail-rows.ts'

interface ConversationsRailProps {
  self: Pick<UserRecord, 'id'>
  showingFriends: boolean
  showingCalendar?: boolean
  selectedFriend: string | null
  selectedSecret?: string | null
  openActivity: Activity
  onShowFriends(): void
  onSelectFriend(userId: string): void
  onCloseConvo(id: string): void
  onNewGroup?(): void
  onCall?: OnCall
  // For the rows of groups and secret chats and the calendar's entry, none of which exists yet.
  selectedGroupId?: string | null
  onSelectGroup?(groupId: string): void
  onSelectSecret?(userId: string): void
  onShowCalendar?(): void
}

/** The list that fills the rail column while no community is open. */
export const ConversationsRail = memo(function ConversationsRail(props: ConversationsRailProps) {
  const { self, openActivity, selectedFriend, onShowFriends, onSelectFriend, onCloseConvo, onNewGroup, onCall } = props
  const presenceLive = useConnectionApi((api) => api.presenceLive)
  const markRead = useDmsApi((api) => api.markRead)
  const today = useMidnightRefresh()
  const rows = useRailFriends(openActivity, selectedFriend)
  const onFriendsPage = props.showingFriends && !props.selectedSecret && !props.showingCalendar
  const current = onFriendsPage ? -1 : rows.findIndex((friend) => friend.userId === selectedFriend)
  useChatCycle(rows, current, (friend) => onSelectFriend(friend.userId))

  return (
    <nav className={styles.rail} aria-label="Conversations">
      <FriendsEntry current={onFriendsPage} onOpen={onShowFriends} />
      <div className="list-head">
        <span>Direct messages</span>
        {onNewGroup && (
          <IconButton icon={Plus} small title="New group" label="Start a new group" onClick={() => onNewGroup()} />
        )}
      </div>
      {rows.length === 0 && (
        <p className={styles.nothing}>
          No conversations yet. Open Friends to message someone{onNewGroup && ', or press + to start a group'}.
        </p>
      )}
      <ul aria-label="Direct messages">
        {rows.map((friend, index) => (
          <FriendConvoRow
            key={friend.userId}
            friend={friend}
            selfId={self.id}
            activity={openActivity}
            today={today}
            selected={index === current}
            presenceLive={presenceLive}
            onSelect={onSelectFriend}
            onMarkRead={markRead}
            onCloseConvo={onCloseConvo}
            onCall={onCall}
          />
        ))}
      </ul>
    </nav>
  )
})

function FriendsEntry({ current, onOpen }: { current: boolean; onOpen(): void }) {
  const requests = useFriendsApi(({ incoming }) => incoming.length)
  return (
    <button
      type="button"
      className={classNames('row', styles.entry)}
      aria-current={current ? 'page' : undefined}
      aria-label={requests > 0 ? `Friends, ${requests} pending ${requests === 1 ? 'request' : 'requests'}` : undefined}
      onClick={() => onOpen()}
    >
      <Users className="icon l" aria-hidden />
      <span className="grow">Friends</span> <UnreadBadge count={requests} ariaHidden />
    </button>
  )
}
