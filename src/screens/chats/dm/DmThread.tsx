import ArrowUp from 'lucide-react/icons/arrow-up'
import { Fragment, useMemo } from 'react'
import type { SendExtra, UserRecord } from '../../../../shared/frames/index.ts'
import { accountDraftKey } from '../../../domains/drafts/index.ts'
import type { PendingList } from '../../../ground/chat/pending.ts'
import { useSameRecord, useStable } from '../../../ground/state/latest.ts'
import { useMidnightRefresh } from '../../../ground/state/midnight.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { EmptyState } from '../../../ground/ui/panes/index.ts'
import {
  MessageBubble,
  type MessageSender,
  type PendingBubble,
  pendingBubbles,
  pendingNonceOf,
  type RowActions,
} from '../../../widgets/messages/index.ts'
import {
  DayDivider,
  newMessagesLabel,
  type ThreadHistory,
  type ThreadScaffold,
  ThreadShell,
  useDrawnHistory,
  useThreadScaffold,
} from '../../../widgets/thread/index.ts'
import { DmHeader, type DmHeaderProps } from './DmHeader.tsx'
import styles from './DmThread.module.css'
import { type DmTimelineRow, dmReceiptLabel, dmSeenMarker, dmTimeline } from './timeline.ts'
import { MARKER_SELECTOR, useUnreadMarker } from './unread-marker.ts'

interface DmThreadProps
  extends DmHeaderProps,
    Pick<RowActions, 'onEdit' | 'onDelete' | 'onReact' | 'onClearEditRejection'> {
  selfId: string
  self?: UserRecord | null
  history: ThreadHistory
  /** A first page of history has come. */
  historyLoaded: boolean
  /** None has since the last reconnect, so messages may be missing at the end. */
  historyStale: boolean
  pendingSends: PendingList
  /** The friend's read mark, and when they set it. */
  readUpTo: number
  readAt?: number
  unreadCount: number
  landOnId?: string
  editRejections: ByKey<string>
  waitingForConnection: boolean
  onSend(body: string, extra?: SendExtra): void
  onTyping(isTyping: boolean): void
  onLanded(): void
  onRetryFailedSend(nonce: string): void
  onDiscardFailedSend(nonce: string): void
}

/** One conversation with a friend. It knows nothing of the gateway: a host gives it the data and takes its actions. */
export function DmThread(props: DmThreadProps) {
  const { friend, selfId, pendingSends } = props
  const name = friend.displayName
  const draftKey = accountDraftKey(selfId, `dm:${friend.userId}`)
  const parked = props.history.hasMoreNewer

  const complete = props.historyLoaded && !props.historyStale && !parked
  const marker = useUnreadMarker({ ...props, key: draftKey, messages: props.history.messages, complete })
  const history = useDrawnHistory(props.history, marker.id)
  const { messages } = history
  const newestTs = messages.at(-1)?.ts ?? 0
  const waiting = useMemo(
    () => pendingBubbles(pendingSends, selfId, newestTs, Date.now()),
    [pendingSends, selfId, newestTs],
  )
  const todayStart = useMidnightRefresh()
  const rows = useMemo(
    () => dmTimeline(messages, waiting, marker.id, todayStart),
    [messages, waiting, marker.id, todayStart],
  )

  const resolveAuthor = useMemo(() => (id: string) => ({ name: id === selfId ? 'You' : name }), [selfId, name])
  const t = useThreadScaffold({
    ...props,
    draftKey,
    history,
    rows,
    ready: rows.length > 0,
    markerSelector: marker.id && MARKER_SELECTOR,
    onScrollUpdate: marker.onScrollUpdate,
    resolveAuthor,
  })
  const bubbleOf = useBubbles(props, t, resolveAuthor)
  const receipts = { ...props, messages, parked }
  const seen = dmSeenMarker(receipts)

  return (
    <ThreadShell
      t={t}
      className="dm-thread"
      label={`Conversation with ${name}`}
      header={<DmHeader {...props} />}
      emptyState={<NoMessages {...props} />}
      afterMessages={marker.isAbove && <PillToUnread t={t} count={marker.count} />}
      typingText={props.typing ? `${name} is typing…` : ''}
      composer={{ placeholder: `Message ${name}`, autoFocus: true, onTyping: props.onTyping }}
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
function useBubbles(props: DmThreadProps, t: ThreadScaffold, resolveAuthor: RowActions['resolveAuthor']) {
  const { friend, self, selfId, editRejections, waitingForConnection } = props
  const them = useSender(friend.userId, friend)
  const me = useSender(selfId, self ?? { displayName: 'You' })
  const retry = usePendingAction(props.onRetryFailedSend)
  const discard = usePendingAction(props.onDiscardFailedSend)
  const actions: RowActions = {
    resolveAuthor,
    onReply: t.handleReply,
    onJumpTo: t.jumpToMessage,
    onEditingChange: t.setMessageEditing,
    onEdit: props.onEdit,
    onDelete: props.onDelete,
    onReact: props.onReact,
    onClearEditRejection: props.onClearEditRejection,
  }

  const whileWaiting = ({ failure, sentId, slow, canRetry }: PendingBubble) => ({
    pending: true,
    failure,
    sentId,
    slowSend: slow,
    waitingForConnection,
    onRetryFailed: canRetry ? retry : undefined,
    onDiscardFailed: discard,
  })

  return ({ m, startsGroup, pending }: DmTimelineRow) => (
    <MessageBubble
      {...actions}
      {...(pending && whileWaiting(pending))}
      m={m}
      selfId={selfId}
      sender={m.fromUserId === selfId ? me : them}
      senderName={resolveAuthor(m.fromUserId).name}
      startsGroup={startsGroup}
      editing={t.editingId === m.id}
      editRejected={editRejections[m.id]}
    />
  )
}

/** Only what a row shows: a change of presence redraws none. */
const useSender = (userId: string, { displayName, avatarAccent, avatarUrl }: Omit<MessageSender, 'userId'>) =>
  useSameRecord({ userId, displayName, avatarAccent, avatarUrl })

const usePendingAction = (act: (nonce: string) => void) =>
  useStable((rowId: string) => {
    const nonce = pendingNonceOf(rowId)
    if (nonce !== null) act(nonce)
  })

/** That there are none is said only once the server has said so. */
function NoMessages({ friend, historyLoaded, waitingForConnection }: DmThreadProps) {
  if (!historyLoaded) return waitingForConnection && <p className={styles.waiting}>Waiting for connection…</p>
  const { userId, displayName, avatarUrl, avatarAccent } = friend
  const avatar = <Avatar name={displayName} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, userId)} />
  return (
    <EmptyState icon={avatar} title={`This is the start of your chat with ${displayName}`}>
      Say hi 👋
    </EmptyState>
  )
}

function PillToUnread({ t, count }: { t: ThreadScaffold; count: number }) {
  return (
    <Button type="button" className="jump-new" onClick={() => t.chat.scrollToSelector(MARKER_SELECTOR, 'start')}>
      <ArrowUp className="icon s" aria-hidden />
      {newMessagesLabel(count)}
    </Button>
  )
}
