import Ellipsis from 'lucide-react/icons/ellipsis'
import Phone from 'lucide-react/icons/phone'
import { memo } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { classNames, IconButton } from '../../ground/ui/controls/index.ts'
import { isPresent, UnreadBadge } from '../../ground/ui/identity/index.ts'
import { useContextMenu, usePopover } from '../../ground/ui/overlay/index.ts'
import { RowButton } from '../../ground/ui/rows/index.ts'
import { FriendAvatar, type OnCall, useRosterSubLabel } from '../../widgets/people/index.ts'
import { FriendContextMenu } from './FriendContextMenu.tsx'
import styles from './FriendsPage.module.css'

interface FriendRowProps {
  friend: FriendRecord
  selected: boolean
  presenceLive: boolean
  onSelectFriend(userId: string): void
  onCall?: OnCall
}

export const FriendRow = memo(function FriendRow(props: FriendRowProps) {
  const { friend, selected, presenceLive, onSelectFriend, onCall } = props
  const { unread, mentions } = useDmsApi((dms) => ({
    unread: dms.unread[friend.userId] ?? 0,
    mentions: dms.mentionUnread[friend.userId] ?? 0,
  }))
  const name = friend.displayName
  const subLabel = useRosterSubLabel(friend, presenceLive)
  const atPointer = useContextMenu()
  const atButton = usePopover('menu')

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu has a button, too
    <div
      className={styles.friend}
      onContextMenu={(event) => {
        atButton.close()
        atPointer.open(event)
      }}
    >
      {/* The buttons stand beside the row, not in it: screen readers read a button as one piece. */}
      <FriendAvatar friend={friend} presenceLive={presenceLive} />
      <RowButton
        className={classNames(presenceLive && !isPresent(friend.status) && 'dim')}
        selected={selected}
        onSelect={() => onSelectFriend(friend.userId)}
      >
        <span className="lines">
          <span className="line">
            <span className="name cut" title={friend.username}>
              {name}
            </span>
            <UnreadBadge count={unread} mentions={mentions} />
          </span>
          {subLabel && <span className="sub cut">{subLabel}</span>}
        </span>
      </RowButton>
      <span className={styles.tools}>
        {onCall && <IconButton icon={Phone} label={`Call ${name}`} onClick={() => onCall(friend, 'voice')} />}
        <IconButton icon={Ellipsis} title="More" label={`Actions for ${name}`} {...atButton.trigger} />
      </span>
      {atPointer.isOpen && <FriendContextMenu friend={friend} onCall={onCall} {...atPointer.popover} />}
      {atButton.isOpen && (
        <FriendContextMenu friend={friend} onCall={onCall} placement="bottom-end" {...atButton.popover} />
      )}
    </div>
  )
})
