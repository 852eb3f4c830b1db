import type { LucideIcon } from 'lucide-react'
import Calendar from 'lucide-react/icons/calendar'
import Plus from 'lucide-react/icons/plus'
import Users from 'lucide-react/icons/users'
import { memo, type ReactNode, useLayoutEffect, useRef } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { useConversationsApi } from '../../domains/conversations/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useMidnightRefresh } from '../../ground/state/midnight.ts'
import { classNames, IconButton, takeNoClickYet } from '../../ground/ui/controls/index.ts'
import { UnreadBadge } from '../../ground/ui/identity/index.ts'
import { happensByItself } from '../../ground/ui/overlay/index.ts'
import { useStillRows } from '../../ground/ui/rows/index.ts'
import type { OnCall } from '../../widgets/people/index.ts'
import styles from './ConversationsRail.module.css'
import { FriendConvoRow, GroupConvoRow, SecretConvoRow } from './rows.tsx'
import { useChatCycle } from './use-chat-cycle.ts'
import { type Activity, type RailEntry, useRailEntries } from './use-rail-rows.ts'

interface ConversationsRailProps {
  self: Pick<UserRecord, 'id'>
  showingFriends: boolean
  showingCalendar?: boolean
  selectedFriend: string | null
  selectedGroupId: string | null
  selectedSecret?: string | null
  openActivity: Activity
  onShowFriends(): void
  onShowCalendar?(): void
  onSelectFriend(userId: string): void
  onSelectGroup(groupId: string): void
  onSelectSecret?(userId: string): void
  onCloseConvo(id: string): void
  onNewGroup?(): void
  onCall?: OnCall
}

/** The list that fills the rail column while no community is open. */
export const ConversationsRail = memo(function ConversationsRail(props: ConversationsRailProps) {
  const { showingCalendar = false, onShowFriends, onShowCalendar, onNewGroup } = props
  const offersCalendar = useConnectionApi(({ features }) => features.myEvents)
  const onFriendsPage = props.showingFriends && !props.selectedSecret && !showingCalendar

  return (
    <nav className={styles.rail} aria-label="Conversations">
      <FriendsEntry current={onFriendsPage} onOpen={onShowFriends} />
      {offersCalendar && onShowCalendar && (
        <Entry icon={Calendar} name="Calendar" current={showingCalendar} onOpen={onShowCalendar} />
      )}
      <div className="list-head">
        <span>Direct messages</span>
        {onNewGroup && (
          <IconButton icon={Plus} small title="New group" label="Start a new group" onClick={() => onNewGroup()} />
        )}
      </div>
      <Rows {...props} onFriendsPage={onFriendsPage} />
    </nav>
  )
})

const keyOf = ({ kind, id }: RailEntry) => `${kind}:${id}`

/** Who sets out for a row just as a message turns the list has chosen by the order before. */
function useTurns(entries: readonly RailEntry[]) {
  const list = useRef<HTMLUListElement>(null)
  const before = useRef<readonly string[]>([])
  useLayoutEffect(() => {
    const keys = entries.map(keyOf)
    const rows = [...(list.current?.children ?? [])].filter((_, at) => keys[at] !== before.current[at])
    if (before.current.length > 0 && happensByItself()) rows.forEach(takeNoClickYet)
    before.current = keys
  }, [entries])
  return list
}

function Rows(props: ConversationsRailProps & { onFriendsPage: boolean }) {
  const { self, openActivity: activity, onFriendsPage, onCloseConvo, onCall } = props
  const today = useMidnightRefresh()
  const newestFirst = useRailEntries(activity, props, props.onSelectSecret !== undefined)
  const entries = useStillRows({ rows: newestFirst, among: newestFirst, keyOf })
  const list = useTurns(entries)
  const open = new Set(newestFirst) // one that was just closed leaves its place empty until the hand rests
  const listed = useConversationsApi(({ conversationList }) => conversationList !== null)

  const selectedId = { dm: props.selectedFriend, group: props.selectedGroupId, sdm: props.selectedSecret }
  const select = { dm: props.onSelectFriend, group: props.onSelectGroup, sdm: props.onSelectSecret }
  const isSelected = ({ kind, id }: RailEntry) => !onFriendsPage && id === selectedId[kind]
  useChatCycle(
    entries.filter((entry) => open.has(entry)),
    isSelected,
    ({ kind, id }) => select[kind]?.(id),
  )

  function rowOf(entry: RailEntry) {
    const key = keyOf(entry)
    if (!open.has(entry)) return <li key={key} style={{ height: list.current?.firstElementChild?.clientHeight }} />
    const row = { id: entry.id, today, selected: isSelected(entry), onSelect: select[entry.kind] }
    if (entry.kind === 'sdm') return <SecretConvoRow key={key} {...entry} {...row} />
    const talk = { ...row, selfId: self.id, activity, onCloseConvo }
    if (entry.kind === 'group') return <GroupConvoRow key={key} {...talk} />
    return <FriendConvoRow key={key} {...talk} onCall={onCall} />
  }

  return (
    <>
      {listed && entries.length === 0 && (
        <p className={styles.nothing}>
          No conversations yet. Open Friends to message someone, or press + to start a group.
        </p>
      )}
      <ul ref={list} aria-label="Direct messages">
        {entries.map(rowOf)}
      </ul>
    </>
  )
}

interface EntryProps {
  icon: LucideIcon
  name: string
  label?: string
  current: boolean
  onOpen(): void
  children?: ReactNode
}

const Entry = ({ icon: Icon, name, label, current, onOpen, children }: EntryProps) => (
  <button
    type="button"
    className={classNames('row', styles.entry)}
    aria-current={current ? 'page' : undefined}
    aria-label={label}
    onClick={() => onOpen()}
  >
    <Icon className="icon l" aria-hidden />
    <span className="grow">{name}</span> {children}
  </button>
)

function FriendsEntry(props: Pick<EntryProps, 'current' | 'onOpen'>) {
  const requests = useFriendsApi(({ incoming }) => incoming.length)
  const label = requests > 0 ? `Friends, ${requests} pending ${requests === 1 ? 'request' : 'requests'}` : undefined
  return (
    <Entry icon={Users} name="Friends" label={label} {...props}>
      <UnreadBadge count={requests} ariaHidden />
    </Entry>
  )
}
