import MessageCircle from 'lucide-react/icons/message-circle'
import { memo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { useConversationsApi } from '../../../domains/conversations/index.ts'
import { useDmsApi } from '../../../domains/dms/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { useGroupsApi } from '../../../domains/groups/index.ts'
import { pick } from '../../../ground/state/source.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad, UnreadBadge, unreadSpoken } from '../../../ground/ui/identity/index.ts'
import { useSidebarCollapsed } from '../../../ground/ui/panes/index.ts'
import { AddCommunity } from './AddCommunity.tsx'
import { Communities } from './Communities.tsx'
import styles from './CommunityRail.module.css'
import { LabelledIcon } from './RailFlyout.tsx'
import { SidebarToggle } from './SidebarToggle.tsx'
import { conversationUnreadTotals, unreadDmStack } from './unread.ts'

interface CommunityRailProps {
  /** None while the direct messages are shown. */
  selectedCommunityId?: string | null
  onShowDmHome(): void
  onSelectDm(userId: string): void
  onSelectCommunity(communityId: string): void
  onNewCommunity(): void
  onJoinByCode(): void
}

/** The strip of places at the window's edge. It shows unread messages only while their list is hidden. */
export const CommunityRail = memo(function CommunityRail(props: CommunityRailProps) {
  const { selectedCommunityId, onNewCommunity, onJoinByCode } = props
  const atHome = !selectedCommunityId
  const collapsed = useSidebarCollapsed()
  const listHidden = collapsed || !atHome
  return (
    <nav className={styles.rail} aria-label="Communities and unread direct messages">
      <SidebarToggle />
      <Home current={atHome} showsUnread={listHidden} onClick={props.onShowDmHome} />
      <hr />
      {listHidden && <UnreadDms onSelect={props.onSelectDm} />}
      <Communities selectedId={selectedCommunityId} sidebarShown={!collapsed} onSelect={props.onSelectCommunity} />
      <AddCommunity onCreate={onNewCommunity} onJoin={onJoinByCode} />
    </nav>
  )
})

function Home({ current, showsUnread, onClick }: { current: boolean; showsUnread: boolean; onClick(): void }) {
  const { unread, mentionUnread } = useDmsApi(pick('unread', 'mentionUnread'))
  const { groupUnread, groupMentionUnread } = useGroupsApi(pick('groupUnread', 'groupMentionUnread'))
  const totals = conversationUnreadTotals(unread, mentionUnread, groupUnread, groupMentionUnread)
  const news = showsUnread && totals.count > 0 && unreadSpoken(totals)

  return (
    <div className={classNames(styles.place, current && styles.here)}>
      <button
        type="button"
        aria-label={news ? `Direct Messages, ${news}` : 'Direct Messages'}
        title={news ? `Direct Messages — ${news}` : 'Direct Messages'}
        aria-current={current || undefined}
        onClick={() => onClick()}
      >
        <MessageCircle className="icon xl" aria-hidden />
        {news && <UnreadBadge {...totals} ariaHidden />}
      </button>
    </div>
  )
}

function UnreadDms({ onSelect }: { onSelect(userId: string): void }) {
  const threads = useDmsApi(pick('dms', 'unread', 'mentionUnread'))
  const writers = useFriendsApi(({ friends }) => friends.filter(({ userId }) => threads.unread[userId]))
  const conversations = useConversationsApi((api) => api.conversationList)
  const stack = unreadDmStack(writers, threads, conversations)
  if (stack.length === 0) return null

  return (
    <>
      {stack.map(({ friend: { userId, displayName, avatarUrl, avatarAccent }, ...tally }) => (
        <div key={userId} className={styles.place}>
          <LabelledIcon
            flyout={`${isolate(displayName)} — ${unreadSpoken(tally)}`}
            aria-label={`${displayName}, ${unreadSpoken(tally)}`}
            onClick={() => onSelect(userId)}
          >
            <Avatar
              name={displayName}
              size={48}
              avatarUrl={avatarUrl}
              accent={resolveAvatarGrad(avatarAccent, userId)}
            />
            <UnreadBadge {...tally} ariaHidden />
          </LabelledIcon>
        </div>
      ))}
      <hr />
    </>
  )
}
