import Lock from 'lucide-react/icons/lock'
import Users from 'lucide-react/icons/users'
import { memo } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { SECRET_CHAT, type SecretThread } from '../../domains/secret/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useSelected } from '../../ground/state/source.ts'
import { useContextMenu } from '../../ground/ui/overlay/index.ts'
import { FriendAvatar, type OnCall, ReachMenuItems, useRosterSubLabel } from '../../widgets/people/index.ts'
import styles from './ConversationsRail.module.css'
import { ConvoContextMenu } from './ConvoContextMenu.tsx'
import { ConvoRow } from './ConvoRow.tsx'
import { type Activity, JUST_OPENED, useDmRow, useFriend, useGroupRow } from './use-rail-rows.ts'

interface RowProps {
  id: string
  /** The start of the local day. */
  today: number
  selected: boolean
  onSelect?(id: string): void
}

interface OpenRowProps extends RowProps {
  selfId: string
  activity: Activity
  onCloseConvo(id: string): void
}

/** What a friend's two kinds of row share. Without a preview, the second line tells of their presence. */
function useFriendLook(friend: FriendRecord, preview: string) {
  const presenceLive = useConnectionApi((api) => api.presenceLive)
  const presence = useRosterSubLabel(friend, presenceLive && !preview)
  return {
    picture: <FriendAvatar friend={friend} presenceLive={presenceLive} />,
    name: friend.displayName,
    preview: preview || presence,
  }
}

type DmRowProps = OpenRowProps & { onCall?: OnCall }

export const FriendConvoRow = memo(function FriendConvoRow(props: DmRowProps) {
  const friend = useFriend(props.id)
  return friend && <DmRow {...props} friend={friend} />
})

function DmRow(props: DmRowProps & { friend: FriendRecord }) {
  const { id, friend, today, selected, onSelect, onCloseConvo, onCall } = props
  const { markRead, preview, ...row } = useDmRow(id, props.selfId)
  const look = useFriendLook(friend, preview)
  const ts = useSelected(props.activity, (times) => times[id] ?? 0)
  const menu = useContextMenu()

  return (
    <ConvoRow {...row} {...look} {...{ ts, today, selected }} onSelect={() => onSelect?.(id)} onMenu={menu.open}>
      {menu.isOpen && (
        <ConvoContextMenu
          {...menu.popover}
          target={{ kind: 'dm', id, name: look.name }}
          hasUnread={row.unread > 0}
          onMarkRead={markRead}
          onCloseConvo={onCloseConvo}
        >
          <ReachMenuItems friend={friend} onCall={onCall} />
        </ConvoContextMenu>
      )}
    </ConvoRow>
  )
}

const GROUP_PICTURE = (
  <span className={styles.glyph}>
    <Users className="icon" aria-hidden />
  </span>
)

export const GroupConvoRow = memo(function GroupConvoRow(props: OpenRowProps) {
  const { id, today, selected, onSelect, onCloseConvo } = props
  const group = useGroupRow(id, props.selfId)
  const ts = useSelected(props.activity, (times) => times[id] ?? 0)
  const menu = useContextMenu()
  if (!group) return null

  const { markRead, ...row } = group
  return (
    <ConvoRow
      {...row}
      {...{ ts, today, selected }}
      picture={GROUP_PICTURE}
      onSelect={() => onSelect?.(id)}
      onMenu={menu.open}
    >
      {menu.isOpen && (
        <ConvoContextMenu
          {...menu.popover}
          target={{ kind: 'group', id, name: row.name }}
          hasUnread={row.unread > 0}
          onMarkRead={markRead}
          onCloseConvo={onCloseConvo}
        />
      )}
    </ConvoRow>
  )
})

type SecretRowProps = RowProps & SecretThread

export const SecretConvoRow = memo(function SecretConvoRow(props: SecretRowProps) {
  const friend = useFriend(props.id)
  return friend && <SecretRow {...props} friend={friend} />
})

const LOCK = (
  <span className={styles.lock} role="img" aria-label={SECRET_CHAT.marker} title={SECRET_CHAT.marker}>
    <Lock className="icon xs" aria-hidden />
  </span>
)

/** Shows none of the chat's words, and has no menu. */
function SecretRow(props: SecretRowProps & { friend: FriendRecord }) {
  const { id, friend, lastActivityTs, unread, today, selected, onSelect } = props
  const ts = lastActivityTs === JUST_OPENED ? 0 : lastActivityTs
  const look = useFriendLook(friend, ts > 0 ? SECRET_CHAT.notificationBody : '')
  return (
    <ConvoRow
      {...look}
      {...{ ts, today, unread, selected }}
      mark={LOCK}
      onSelect={() => onSelect?.(id)}
      onMenu={(event) => event.preventDefault()}
    />
  )
}
