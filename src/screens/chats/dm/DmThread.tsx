import ArrowUp from 'lucide-react/icons/arrow-up'
import { Fragment, useMemo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { SendExtra, UserRecord } from '../../../../shared/frames/index.ts'
import { accountDraftKey } from '../../../domains/drafts/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import type { PendingList } from '../../../ground/chat/pending.ts'
import { useSameRecord, useStable } from '../../../ground/state/latest.ts'
import { useMidnightRefresh } from '../../../ground/state/midnight.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { EmptyState } from '../../../ground/ui/panes/index.ts'
import {
  MessageBubble,
  type MessageSender,
  pendingBubbles,
  pendingRowProps,
  type RowActions,
  usePendingActions,
  WAITING_FOR_CONNECTION,
} from '../../../widgets/messages/index.ts'
import {
  DayDivider,
  newMessagesLabel,
  ThreadHeaderTools,
  type ThreadHistory,
  ThreadPill,
  type ThreadScaffold,
  ThreadShell,
  useThreadScaffold,
} from '../../../widgets/thread/index.ts'
import { DmHeader, type DmHeaderProps } from './DmHeader.tsx'
import styles from './DmThread.module.css'
import { type DmTimelineRow, dmReceiptLabel, dmSeenMarker, dmTimeline } from './timeline.ts'
import { useUnreadMarker } from './unread-marker.ts'

interface DmThreadProps extends DmHeaderProps, Required<Pick<RowActions, 'onEdit' | 'onDelete' | 'onReact' | 'onPin'>> {
  selfId: string
  self?: UserRecord | null
  history: ThreadHistory
  /** A first page of history has come. */
  historyLoaded: boolean
  /** No history has come since the last reconnect, so messages may be missing at the end. */
  historyStale: boolean
  pendingSends: PendingList
  /** The friend's read mark, and when they set it. */
  readUpTo: number
  readAt?: number
  unreadCount: number
  landOnId?: string
  /** Absent until the server has answered `onRequestPins`. */
  pins?: Messages
  waitingForConnection: boolean
  onSend(body: string, extra?: SendExtra): void
  onTyping(isTyping: boolean): void
  onLanded(): void
  onRequestPins(): void
  onRetryFailedSend(nonce: string): void
  onDiscardFailedSend(nonce: string): void
}

/** One conversation with a friend. It knows nothing of the gateway: a host gives it the data and takes its actions. */
export function DmThread(props: DmThreadProps) {
  const { friend, selfId, history, pendingSends } = props
  const name = friend.displayName
  const conversationRef = `dm:${friend.userId}`
  const mentionCandidates = useMemo(() => {
    const { userId, displayName, avatarAccent, avatarUrl } = friend
    return [{ userId, name: displayName, avatarAccent, avatarUrl }]
  }, [friend])
  const draftKey = accountDraftKey(selfId, conversationRef)

  const complete = props.historyLoaded && !props.historyStale && !history.hasMoreNewer
  const marker = useUnreadMarker({ ...props, key: draftKey, messages: history.messages, complete })
  const newestTs = history.messages.at(-1)?.ts
  const waiting = useMemo(() => pendingBubbles(pendingSends, selfId, newestTs), [pendingSends, selfId, newestTs])
  const resolveAuthor = useMemo(
    () => (id: string) => ({ name: id === selfId ? 'You' : name, isBot: false }),
    [selfId, name],
  )

  const t = useThreadScaffold({
    ...props,
    conversationRef,
    draftKey,
    ready: history.messages.length > 0 || waiting.length > 0,
    marker: marker.place,
    onScrollUpdate: marker.onScrollUpdate,
    copyMessages: waiting.map(({ m }) => m),
    resolveAuthor,
  })

  const { messages, endsEarly, hasMoreNewer } = t.drawn
  const todayStart = useMidnightRefresh()
  const rows = useMemo(
    () => dmTimeline(messages, endsEarly ? [] : waiting, marker.id, todayStart),
    [messages, endsEarly, waiting, marker.id, todayStart],
  )
  const bubbleOf = useBubbles(props, t)
  const receipts = { ...props, messages, parked: hasMoreNewer }
  const seen = dmSeenMarker(receipts)

  return (
    <ThreadShell
      t={t}
      className="dm-thread"
      label={`Conversation with ${name}`}
      header={
        <DmHeader {...props}>
          <ThreadHeaderTools
            t={t}
            muteConversationId={friend.userId}
            muteLabel={name}
            showGallery={t.media.mediaClientPresent}
            pins={{ records: props.pins, canUnpin: true, onPin: props.onPin, onRequest: props.onRequestPins }}
          />
        </DmHeader>
      }
      searchPlaceholder={`Search messages with ${isolate(name)}`}
      emptyState={<NoMessages {...props} />}
      afterMessages={
        marker.isAbove && (
          <ThreadPill icon={ArrowUp} onClick={t.jumpToMarker}>
            {newMessagesLabel(marker.count)}
          </ThreadPill>
        )
      }
      typingText={props.typing ? `${name} is typing…` : ''}
      composer={{
        placeholder: `Message ${isolate(name)}`,
        autoFocus: true,
        mentionCandidates,
        onTyping: props.onTyping,
      }}
    >
      {rows.map((row) => (
        <Fragment key={row.m.id}>
          {row.dividerLabel && <DayDivider label={row.dividerLabel} />}
          {row.m.id === marker.id && <p className="unread-divider">{newMessagesLabel(marker.count)}</p>}
          {bubbleOf(row)}
          {row.m.id === seen?.id && (
            <p className={styles.receipt} data-seen-marker="">
              {seen.label}
            </p>
          )}
        </Fragment>
      ))}
      <p className={styles.receipt} role="status">
        {dmReceiptLabel(receipts, waiting)}
      </p>
    </ThreadShell>
  )
}

/** Draws a row's bubble from inputs that keep their identity, so that only a row that changed redraws. */
function useBubbles(props: DmThreadProps, t: ThreadScaffold) {
  const { friend, self, selfId, onEdit, onDelete, onReact, onPin } = props
  const them = useSender(friend.userId, friend)
  const me = useSender(selfId, self ?? { displayName: 'You' })
  const pendingActions = usePendingActions(useStable(props.onRetryFailedSend), useStable(props.onDiscardFailedSend))

  return ({ m, startsGroup, pending }: DmTimelineRow) => (
    <MessageBubble
      {...t.row(m)}
      {...{ onEdit, onDelete, onReact, onPin }}
      {...(pending && pendingRowProps(pending, pendingActions, props.waitingForConnection))}
      sender={m.fromUserId === selfId ? me : them}
      senderName={t.resolveAuthor(m.fromUserId).name}
      startsGroup={startsGroup}
    />
  )
}

/** Only what a row shows: a change of presence redraws none. */
const useSender = (userId: string, { displayName, avatarAccent, avatarUrl }: Omit<MessageSender, 'userId'>) =>
  useSameRecord({ userId, displayName, avatarAccent, avatarUrl })

/** The empty state shows only after the server has sent an empty history. */
function NoMessages({ friend, historyLoaded, waitingForConnection }: DmThreadProps) {
  if (!historyLoaded) return waitingForConnection && <p className={styles.waiting}>{WAITING_FOR_CONNECTION}</p>
  const { userId, displayName, avatarUrl, avatarAccent } = friend
  const avatar = <Avatar name={displayName} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, userId)} />
  return (
    <EmptyState icon={avatar} title={`This is the start of your chat with ${isolate(displayName)}`}>
      Say hi 👋
    </EmptyState>
  )
}
