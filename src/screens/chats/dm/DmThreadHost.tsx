import { memo, useMemo } from 'react'
import type { FriendRecord, UserRecord } from '../../../../shared/frames/index.ts'
import { type CallKind, useCallsApi } from '../../../domains/calls/index.ts'
import { type DmActions, DmsContext, type DmsState, useDmsApi } from '../../../domains/dms/index.ts'
import type { DmFiles } from '../../../domains/media/index.ts'
import { SECRET_CHAT, useSecretApi, useSecretThreads } from '../../../domains/secret/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useDomain } from '../../../ground/gateway/slice.ts'
import { useWaitingForConnection } from '../../../ground/gateway/use-waiting-for-connection.ts'
import { constant, pick, type Source, useSelected } from '../../../ground/state/source.ts'
import { useProfileViewer } from '../../../widgets/people/index.ts'
import { useAiDraftBanner } from '../../../widgets/thread/index.ts'
import { NONE } from '../frame/types.ts'
import { useConfirmedDiscard } from '../frame/use-discard.ts'
import { SecretThreadHost } from '../secret/SecretThreadHost.tsx'
import { DmThread } from './DmThread.tsx'
import { useAiConsent } from './use-ai-consent.ts'

export interface DmThreadHostProps {
  friend: FriendRecord
  selfId: string
  self?: UserRecord | null
  /** As it stood when the conversation was selected, before it was marked read. */
  unreadCount?: number
  /** The secret conversation with this friend, not the plain one. */
  secret?: boolean
  /** The chat of a call, which is always the plain conversation. */
  compact?: boolean
  getFiles?(friendId: string): Source<DmFiles>
  onCall?(friend: FriendRecord, kind: CallKind): void
  onJoinCall?(friend: FriendRecord, roomId: string): void
  onAddPeople?(friendId: string): void
  onClose?(): void
}

/** Mount it keyed by the friend's id. The plain thread never stands in for a secret one: it would send in the clear. */
export const DmThreadHost = memo(function DmThreadHost({
  secret,
  compact,
  getFiles,
  onAddPeople,
  ...common
}: DmThreadHostProps) {
  if (secret && !compact) return <SecretThreadHost {...common} />
  return <PlainDmThreadHost {...common} {...{ compact, getFiles, onAddPeople }} />
})

type PlainProps = Omit<DmThreadHostProps, 'secret'>

/** Binds a conversation's view to the direct messages, the calls and the connection. */
function PlainDmThreadHost(props: PlainProps) {
  const { friend, onAddPeople } = props
  const id = friend.userId
  const { messages, hasMore, hasMoreNewer, unread, ...fields } = useDmsApi((api) => threadWith(id, api))
  const dms: DmActions = useDomain(DmsContext).get()
  const { features, presenceLive } = useConnectionApi(pick('features', 'presenceLive'))
  const waitingForConnection = useWaitingForConnection()
  const aiDrafts = useAiDraftBanner({ kind: 'dm', userId: id })
  const discard = useConfirmedDiscard((nonce) => dms.discardPendingDm(id, nonce))
  const calls = useCallsWith(props, features.callbackRequests === true)
  const aiConsent = useAiConsent(friend)
  const secretEntry = useSecretEntry(props)
  const files = useFilesWith(props)

  return (
    <DmThread
      {...props}
      {...fields}
      {...calls}
      {...aiConsent}
      {...secretEntry}
      {...{ presenceLive, waitingForConnection, aiDrafts }}
      history={{ messages, hasMore, hasMoreNewer, ...pagingWith(id, dms, features.jumpToMessage === true) }}
      unreadCount={Math.max(props.unreadCount ?? 0, unread)}
      files={files}
      onSend={(body, extra) => dms.sendDm(id, body, extra)}
      onTyping={(isTyping) => dms.sendDmTyping(id, isTyping)}
      onLanded={() => dms.clearJumpTarget(id)}
      onEdit={dms.editDm}
      onDelete={dms.deleteDm}
      onReact={dms.reactDm}
      onPin={dms.pinDm}
      onRequestPins={() => dms.requestDmPins(id)}
      onRetryFailedSend={(nonce) => dms.retryPendingDm(id, nonce)}
      onDiscardFailedSend={discard}
      onAddPeople={onAddPeople && (() => onAddPeople(id))}
    />
  )
}

function useCallsWith({ friend, compact, onCall, onJoinCall }: PlainProps, canAskCallBack: boolean) {
  const id = friend.userId
  const { call, requestCallback, dismissCallback, ...fields } = useCallsApi((calls) => ({
    call: calls.dmCalls[id],
    callEvents: calls.callEvents[id] ?? NONE,
    callbackAt: calls.callbackRequests.find(({ fromUserId }) => fromUserId === id)?.at,
    requestCallback: calls.requestCallback,
    dismissCallback: calls.dismissCallback,
  }))
  return {
    ...fields,
    callParticipants: call && !compact ? call.participantIds : NONE,
    onCall: onCall && ((kind: CallKind) => onCall(friend, kind)),
    onJoinCall: onJoinCall && (() => call && onJoinCall(friend, call.roomId)),
    onAskCallBack: canAskCallBack && onCall && !compact ? () => requestCallback(id) : undefined,
    onDismissCallback: () => dismissCallback(id),
  }
}

function useFilesWith({ friend: { userId }, getFiles }: PlainProps) {
  const source = useMemo(() => getFiles?.(userId) ?? constant(undefined), [getFiles, userId])
  return useSelected<DmFiles | undefined, DmFiles | undefined>(source, (files) => files)
}

function useSecretEntry({ friend: { userId }, compact }: PlainProps) {
  const enabled = useSecretApi(({ state }) => state?.enabled === true)
  const threads = useSecretThreads()
  const { openSecret } = useProfileViewer()
  if (!enabled || !threads || !openSecret || compact) return null
  return {
    secretEntryLabel: threads.some(({ id }) => id === userId) ? SECRET_CHAT.open : SECRET_CHAT.start,
    onOpenSecret: () => openSecret(userId),
  }
}

const threadWith = (id: string, dms: DmsState) => ({
  messages: dms.dms[id] ?? NONE,
  hasMore: dms.hasMoreHistory[id] ?? false,
  hasMoreNewer: dms.hasMoreNewerHistory[id] ?? false,
  historyLoaded: id in dms.hasMoreHistory,
  historyStale: id in dms.staleUpTo,
  pendingSends: dms.pendingDms[id] ?? NONE,
  pins: dms.pins[id],
  readUpTo: dms.receipts[id] ?? 0,
  readAt: dms.receiptTimes[id],
  unread: dms.unread[id] ?? 0,
  typing: dms.typing[id] === true,
  landOnId: dms.jumpTarget[id],
})

const pagingWith = (id: string, dms: DmActions, canJump: boolean) => ({
  onLoadOlder: () => dms.loadOlderHistory(id),
  onLoadNewer: () => dms.loadNewerHistory(id),
  ...(canJump && {
    onJumpTo: (messageId: string) => dms.jumpToMessage(id, messageId),
    onCancelJump: () => dms.cancelJump(id),
    onReturnToPresent: () => dms.returnToPresent(id),
  }),
})
