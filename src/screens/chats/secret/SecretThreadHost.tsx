import { useEffect, useMemo, useRef, useState } from 'react'
import { type CallKind, useCallsApi } from '../../../domains/calls/index.ts'
import {
  EMPTY_THREAD,
  isBlocking,
  type SecretRow,
  showSecretThread,
  useSecretApi,
  useSecretDmsApi,
} from '../../../domains/secret/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useWaitingForConnection } from '../../../ground/gateway/use-waiting-for-connection.ts'
import { useConversationCovered } from '../../../ground/state/covered.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { LazyIsland } from '../../../ground/ui/panes/index.ts'
import { SecretLimitsModal } from '../../secret/index.ts'
import { DmThread } from '../dm/DmThread.tsx'
import type { DmThreadHostProps } from '../dm/DmThreadHost.tsx'
import { NONE } from '../frame/types.ts'
import { useReadMarks } from './read-marks.ts'
import { type RowMemo, secretPendingRows, secretThreadRows } from './rows.ts'
import { SecretForwardingSwitch } from './SecretForwardingSwitch.tsx'
import { refusalText, TEXT } from './text.ts'
import { useForwardOut, useMessageActions } from './use-actions.ts'
import { useStrips } from './use-strips.tsx'

export type SecretThreadProps = Omit<DmThreadHostProps, 'secret' | 'compact' | 'getFiles' | 'onAddPeople'>

/** Binds the view of a conversation to a friend's secret thread. Mount it keyed by the friend's id. */
export function SecretThreadHost(props: SecretThreadProps) {
  const { userId: peerId, displayName: name } = props.friend
  const { controller, thread, queue, unread, block, wasOpened } = useSecretThread(peerId)
  const { messages: records, earlier, hasMore, loading, staleUpTo, readUpTo, readAt, typing } = thread ?? EMPTY_THREAD
  const blocked = isBlocking(block)
  const drawn = useMemo(() => [...earlier, ...records], [earlier, records])
  const messages = useRows(drawn, props.selfId, name)
  const pendingSends = useMemo(() => secretPendingRows(queue, peerId, blocked), [queue, peerId, blocked])
  const [showsLimits, setShowsLimits] = useState(false)
  const toast = useToast()
  const historyStale = staleUpTo !== null
  const covered = useConversationCovered()
  useEffect(() => (covered ? undefined : showSecretThread(peerId)), [peerId, covered])
  useReadMarks(controller, peerId, covered || historyStale ? undefined : records.at(-1)?.ts, unread)

  const secret = {
    ...useStrips(props, block, () => setShowsLimits(true)),
    blocked,
    title: TEXT.title(name),
    headerExtra: thread && (
      <SecretForwardingSwitch
        mine={thread.myAllowsOut}
        peer={thread.peerAllowsOut}
        peerName={name}
        onChange={allowOut}
      />
    ),
    placeholder: TEXT.composerPlaceholder,
    filesRefused: TEXT.unavailable.attachments,
    onFilesRefused: () => toast(TEXT.unavailable.attachments, 'warn'),
    sendFailed: TEXT.sendFailed,
    onForwardOut: useForwardOut(controller, props),
  }

  const onLoadOlder = () => hasMore && !loading && controller?.loadOlder(peerId)

  async function allowOut(allow: boolean) {
    const refusal = await controller?.setAllowForwardOut(peerId, allow)
    if (refusal) toast(refusalText(refusal, name), 'error')
  }

  return (
    <>
      <DmThread
        {...props}
        {...useMessageActions(controller, props)}
        {...useCall(props)}
        {...{ secret, pendingSends, typing, historyStale }}
        history={{ messages, hasMore, hasMoreNewer: false, onLoadOlder, onLoadNewer() {} }}
        // No page is coming while this device can't read secret chats.
        historyLoaded={
          (wasOpened && thread !== undefined && !loading) || block === 'not-certified' || block === 'not-enabled'
        }
        readUpTo={readUpTo ?? 0}
        readAt={readAt ?? undefined}
        unreadCount={Math.max(props.unreadCount ?? 0, unread)}
        presenceLive={useConnectionApi(({ presenceLive }) => presenceLive)}
        waitingForConnection={useWaitingForConnection()}
      />
      {showsLimits && (
        <LazyIsland onFail={() => setShowsLimits(false)}>
          <SecretLimitsModal onClose={() => setShowsLimits(false)} />
        </LazyIsland>
      )}
    </>
  )
}

/** Opens the thread, and follows it. */
function useSecretThread(peerId: string) {
  const held = useSecretDmsApi(({ state, controller }) => ({
    controller,
    thread: state?.byPeer[peerId],
    queue: state?.pending ?? NONE,
    unread: state?.threads.find(({ id }) => id === peerId)?.unread ?? 0,
  }))
  const { controller } = held
  // The block follows from the states of both controllers.
  const selectBlock = () => (controller ? controller.sendBlock(peerId) : 'not-enabled')
  useSecretApi(selectBlock)
  const block = useSecretDmsApi(selectBlock)

  const isEnabled = block !== 'not-enabled'
  // A typing mark or a live message makes a thread too, which is not loaded for all that.
  const [wasOpened, setOpened] = useState(false)
  useEffect(() => {
    if (isEnabled) controller?.open(peerId)
    setOpened(isEnabled)
  }, [controller, peerId, isEnabled])
  return { ...held, block, wasOpened }
}

function useRows(records: readonly SecretRow[], selfId: string, peerName: string) {
  const previous = useRef<RowMemo>(undefined)
  return useMemo(() => {
    const { rows, memo } = secretThreadRows(records, { selfId, peerName }, previous.current)
    previous.current = memo
    return rows
  }, [records, selfId, peerName])
}

/** Calls are ordinary ones, and their history stands in the plain conversation. */
function useCall({ friend, onCall, onJoinCall }: SecretThreadProps) {
  const call = useCallsApi(({ dmCalls }) => dmCalls[friend.userId])
  return {
    callEvents: NONE,
    callParticipants: call?.participantIds ?? NONE,
    onCall: onCall && ((kind: CallKind) => onCall(friend, kind)),
    onJoinCall: onJoinCall && (() => call && onJoinCall(friend, call.roomId)),
  }
}
