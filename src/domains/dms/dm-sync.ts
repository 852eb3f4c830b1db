import type { ServerFrame } from '../../../shared/frames/index.ts'
import { type ChatKind, createChat } from '../../ground/chat/chat.ts'
import type { ChatEnvironment } from '../../ground/chat/pending-sends.ts'
import type { ReadCursor } from '../../ground/chat/receipts.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import { type ByKey, patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { dmActions } from './actions.ts'
import { type Dms, handleDmFrame } from './frames.ts'
import type { DmSyncOptions, DmsState } from './types.ts'

const NO_CURSORS: ByKey<ReadCursor> = {}

const directMessages = (send: Send): ChatKind => ({
  sendType: 'dm-send',
  requestPage: (withUserId, cursor) => send({ type: 'dm-history-req', withUserId, ...cursor }),
  reportRead: (withUserId, upToTs) => send({ type: 'dm-read', withUserId, upToTs }),
})

/** The account's plain direct messages, kept in step with the gateway. `options` is asked anew at every use. */
export function createDmSync(options: () => DmSyncOptions, environment: ChatEnvironment) {
  const send: Send = (frame) => options().send(frame)
  const chat = createChat(directMessages(send), options, environment)
  const dms: Dms = { chat, cursors: createStore(NO_CURSORS), options }

  return {
    state: publishedState(dms),
    actions: dmActions(chat, send),
    start: chat.start,
    handle: (frame: ServerFrame) => handleDmFrame(dms, frame),
    reset() {
      chat.reset()
      dms.cursors.set(NO_CURSORS)
    },
    messageOf: chat.messageOf,
    restoreOutbox: chat.pending.restore,
    outboxDropped: chat.pending.dropped,
  }
}

/** Only what screens read, so that the bookkeeping of requests and cuts redraws nothing. */
function publishedState({ chat, cursors }: Dms) {
  const { threads, reading, pending, typing } = chat
  const ofChat = () => {
    const { messages, pins, hasMore, hasMoreNewer, staleUpTo, jumpTarget } = threads.get()
    return {
      dms: messages,
      pins,
      hasMoreHistory: hasMore,
      hasMoreNewerHistory: hasMoreNewer,
      staleUpTo,
      jumpTarget,
      ...reading.badges.get(),
      pendingDms: pending.rows.get(),
      typing: typing.marks.get(),
    }
  }

  const state = createStore<DmsState>({ ...ofChat(), ...receiptsOf(cursors.get()) })
  const publish = (changes: Partial<DmsState>) => state.set(patched(state.get(), changes))
  for (const source of [threads, reading.badges, pending.rows, typing.marks]) source.subscribe(() => publish(ofChat()))
  cursors.subscribe(() => publish(receiptsOf(cursors.get())))
  return state
}

function receiptsOf(cursors: ByKey<ReadCursor>): Pick<DmsState, 'receipts' | 'receiptTimes'> {
  const all = Object.entries(cursors)
  return {
    receipts: Object.fromEntries(all.map(([friendId, { upTo }]) => [friendId, upTo])),
    receiptTimes: Object.fromEntries(all.flatMap(([friendId, { at }]) => (at === undefined ? [] : [[friendId, at]]))),
  }
}
