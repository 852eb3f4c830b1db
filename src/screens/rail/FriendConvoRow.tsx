import CheckCheck from 'lucide-react/icons/check-check'
import X from 'lucide-react/icons/x'
import { memo } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import { CutLine, UnreadBadge } from '../../ground/ui/identity/index.ts'
import { ContextMenu, MenuItem, MenuSeparator, MenuTitle, useContextMenu } from '../../ground/ui/overlay/index.ts'
import { RowButton } from '../../ground/ui/rows/index.ts'
import {
  FriendAvatar,
  MuteMenuItem,
  type OnCall,
  ReachMenuItems,
  useRosterSubLabel,
} from '../../widgets/people/index.ts'
import styles from './ConversationsRail.module.css'
import { type Activity, useRailRow } from './use-rail-rows.ts'

interface FriendConvoRowProps {
  friend: FriendRecord
  selfId: string
  activity: Activity
  /** The start of the local day. */
  today: number
  selected: boolean
  presenceLive: boolean
  onSelect(userId: string): void
  onMarkRead(userId: string): void
  onCloseConvo(userId: string): void
  onCall?: OnCall
}

export const FriendConvoRow = memo(function FriendConvoRow(props: FriendConvoRowProps) {
  const { friend, selfId, activity, today, selected, presenceLive, onSelect } = props
  const { preview, when, unread, mentions, typing } = useRailRow(friend.userId, selfId, activity, today)
  const presence = useRosterSubLabel(friend, presenceLive && !preview)
  const menu = useContextMenu()

  return (
    <li>
      <RowButton
        className={classNames(unread > 0 && 'unread')}
        selected={selected}
        onSelect={() => onSelect(friend.userId)}
        onContextMenu={menu.open}
      >
        <FriendAvatar friend={friend} presenceLive={presenceLive} />
        <span className="lines">
          <span className="line">
            <span className="name cut">{friend.displayName}</span>
            {when && <span className="when">{when}</span>}
          </span>
          <span className="line">
            <CutLine
              className={classNames('sub grow', typing && styles.typing)}
              text={typing ? 'typing…' : preview || presence}
            />
            <UnreadBadge count={unread} mentions={mentions} />
          </span>
        </span>
      </RowButton>
      <ContextMenu {...menu.popover} aria-label={`Options for ${friend.displayName}`}>
        <ConvoMenuItems {...props} unread={unread} />
      </ContextMenu>
    </li>
  )
})

const ConvoMenuItems = ({
  friend,
  unread,
  onCall,
  onMarkRead,
  onCloseConvo,
}: FriendConvoRowProps & { unread: number }) => (
  <>
    <MenuTitle>{friend.displayName}</MenuTitle>
    <ReachMenuItems friend={friend} onCall={onCall} />
    {unread > 0 && (
      <MenuItem icon={CheckCheck} onSelect={() => onMarkRead(friend.userId)}>
        Mark as read
      </MenuItem>
    )}
    <MuteMenuItem convoId={friend.userId} />
    <MenuSeparator />
    <MenuItem icon={X} onSelect={() => onCloseConvo(friend.userId)}>
      Close DM
    </MenuItem>
  </>
)
