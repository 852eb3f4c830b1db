import { memo } from 'react'
import type { FriendRecord, UserRecord } from '../../../shared/frames/index.ts'
import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import type { CallKind } from '../../domains/calls/index.ts'
import type { GroupRecord } from '../../domains/groups/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { MyCalendarPage } from '../../screens/calendar/index.ts'
import { DmThreadHost, type DmThreadHostProps, GroupThreadHost } from '../../screens/chats/index.ts'
import { FriendsPage } from '../../screens/friends/index.ts'

/** An action that isn't given has no button. */
interface HomeMainHostProps {
  self: UserRecord | null
  myCalendarOpen?: boolean
  activeEventCall?: ActiveEventCall | null
  group?: GroupRecord | null
  dmFriend?: FriendRecord | null
  /** The selection is the secret conversation with `dmFriend`. */
  secret?: boolean
  unreadCount?: number
  getFiles?: DmThreadHostProps['getFiles']
  selectedFriend?: string | null
  onCall?(friend: FriendRecord, kind: CallKind): void
  onJoinGroupCall?(groupId: string): void
  onJoinDmCall?(friend: FriendRecord, roomId: string): void
  onStartCall?(): void
  onAddToGroup?(groupId: string): void
  onCreateGroupWith?(friendId: string): void
  onSelectFriend(userId: string): void
  onClose(): void
}

/** What the main pane shows outside the communities. Each conversation gets a thread of its own, freshly mounted. */
export const HomeMainHost = memo(function HomeMainHost(props: HomeMainHostProps) {
  const { self, group, dmFriend, onCall, onClose } = props

  if (self && props.myCalendarOpen) {
    return (
      <LazyIsland onFail={onClose}>
        <MyCalendarPage self={self} activeEventCall={props.activeEventCall} />
      </LazyIsland>
    )
  }
  if (self && group) {
    return (
      <GroupThreadHost
        key={group.id}
        group={group}
        selfId={self.id}
        onJoinCall={props.onJoinGroupCall}
        onAddPeople={props.onAddToGroup}
        onClose={onClose}
      />
    )
  }
  if (self && dmFriend) {
    return (
      <DmThreadHost
        key={dmFriend.userId}
        friend={dmFriend}
        secret={props.secret}
        self={self}
        selfId={self.id}
        unreadCount={props.unreadCount}
        getFiles={props.getFiles}
        onCall={onCall}
        onJoinCall={props.onJoinDmCall}
        onAddPeople={props.onCreateGroupWith}
        onClose={onClose}
      />
    )
  }
  return (
    <FriendsPage
      self={self}
      selectedFriend={props.selectedFriend}
      onSelectFriend={props.onSelectFriend}
      onCall={onCall}
      onStartCall={props.onStartCall}
    />
  )
})
