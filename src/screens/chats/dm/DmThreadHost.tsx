import { memo } from 'react'
import type { FriendRecord, UserRecord } from '../../../../shared/frames/index.ts'
import { type DmActions, DmsContext, type DmsState, useDmsApi } from '../../../domains/dms/index.ts'
import type { DmFiles } from '../../../domains/media/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useDomain } from '../../../ground/gateway/slice.ts'
import { useWaitingForConnection } from '../../../ground/gateway/use-waiting-for-connection.ts'
import { pick } from '../../../ground/state/source.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { DISCARD_FAILED_SEND } from '../../../widgets/thread/index.ts'
import { SecretThreadHost } from '../secret-thread.ts'
import { DmThread } from './DmThread.tsx'

const NONE = [] as const

export interface DmThreadHostProps {
  friend: FriendRecord
  selfId: string
  self?: UserRecord | null
  /** As it stood when the conversation was selected, before it was marked read. */
  unreadCount?: number
  /** The secret conversation with this friend, not the plain one. */
  secret?: boolean
  getFiles?(friendId: string): DmFiles | undefined
  onCall?(friend: FriendRecord, kind: 'voice' | 'video'): void
  onJoinCall?(friend: FriendRecord, roomId: string): void
  onAddPeople?(friendId: string): void
  onClose?(): void
}

/** Mount it keyed by the friend's id. The plain thread never stands in for a secret one: it would send in the clear. */
export const DmThreadHost = memo(function DmThreadHost(props: DmThreadHostProps) {
  return props.secret ? SecretThreadHost && <SecretThreadHost {...props} /> : <PlainDmThreadHost {...props} />
})

/** Binds a conversation's view to the direct messages and the connection. */
function PlainDmThreadHost(props: DmThreadHostProps) {
  const { friend, onCall, onAddPeople } = props
  const id = friend.userId
  const { messages, hasMore, hasMoreNewer, unread, ...fields } = useDmsApi((api) => threadWith(id, api))
  const dms: DmActions = useDomain(DmsContext).get()
  const { features, presenceLive } = useConnectionApi(pick('features', 'presenceLive'))
  const waitingForConnection = useWaitingForConnection()
  const confirm = useConfirm()

  return (
    <DmThread
      {...props}
      {...fields}
      history={{ messages, hasMore, hasMoreNewer, ...pagingWith(id, dms, features.jumpToMessage === true) }}
      unreadCount={props.unreadCount ?? unread}
      presenceLive={presenceLive}
      waitingForConnection={waitingForConnection}
      onSend={(body, extra) => dms.sendDm(id, body, extra)}
      onTyping={(isTyping) => dms.sendDmTyping(id, isTyping)}
      onLanded={() => dms.clearJumpTarget(id)}
      onEdit={dms.editDm}
      onDelete={dms.deleteDm}
      onReact={dms.reactDm}
      onPin={dms.pinDm}
      onRequestPins={() => dms.requestDmPins(id)}
      onRetryFailedSend={(nonce) => dms.retryPendingDm(id, nonce)}
      onDiscardFailedSend={async (nonce) => {
        if (await confirm(DISCARD_FAILED_SEND)) dms.discardPendingDm(id, nonce)
      }}
      onCall={onCall && ((kind) => onCall(friend, kind))}
      onAddPeople={onAddPeople && (() => onAddPeople(id))}
    />
  )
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
