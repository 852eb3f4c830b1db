import type { Clock } from '../../../shared/clock.ts'
import type { ChatMessage, ChatRejectReason, DmRejectReason } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { nextStamp } from '../gateway/outbox-policy.ts'
import type { Send } from '../gateway/slice.ts'
import { createStore } from '../state/store.ts'
import { type HistoryPage, isNewestPage, type Messages, newestTs } from './history.ts'
import { mintSendNonce } from './nonce.ts'
import {
  changeList,
  changeLists,
  findPending,
  isSent,
  type OutgoingMessage,
  type PendingDm,
  type PendingRows,
  pendingSendRetryable,
  retireDeletedPending,
  retireSettledPending,
  retryOfPending,
  revivePendingTimeouts,
  sweepPendingList,
  withEcho,
  withFailure,
  withoutRow,
} from './pending.ts'
import { markOutboxDropped, mergeRestoredPending, type SendKind, sendFrame } from './pending-outbox.ts'
import { pruneWhere } from './prune.ts'
import { DM_ACK_SWEEP_MS } from './timing.ts'

/** What pending sends need of the connection. */
export interface SendLink {
  send: Send
  /** Open, authenticated, and not waiting on a liveness probe. */
  isLive(): boolean
  /** In monotonic time. */
  lastInboundAt(): number | null
  /** Keeps a discarded send from being written again after a reconnect. */
  forgetSend(nonce: string): void
  /** A message was refused because its conversation is closed to the person, so no thread may be left to show it. */
  onShutOut?(): void
}

export interface ChatEnvironment {
  clock: Clock
  random(): number
}

const NONCE_PREFIXES = { 'dm-send': '', 'group-send': 'g', 'channel-send': 'c' } satisfies Record<SendKind, string>
const SHUT_OUT: readonly string[] = ['not-friends', 'not-member'] satisfies (DmRejectReason | ChatRejectReason)[]
const NO_ROWS: PendingRows = {}

/** The sends of one kind, each shown as a row from the moment it is made until the thread shows its message. */
export function createPendingSends(kind: SendKind, link: () => SendLink, { clock, random }: ChatEnvironment) {
  const rows = createStore(NO_ROWS)
  let sequence = 0
  let connection = 0
  let liveSince: number | null = null
  /** Assumed until the server says otherwise. Without echoed nonces no row could ever be settled. */
  let echoes = true

  const mintNonce = () => mintSendNonce(NONCE_PREFIXES[kind], ++sequence, clock.now(), random)

  function sendWithRow(message: OutgoingMessage, attempt: Pick<PendingDm, 'nonce' | 'firstQueuedAt' | 'connection'>) {
    const { toUserId, communityId, body, extra = {} } = message
    const row: PendingDm = {
      ...attempt,
      toUserId,
      body,
      queuedAt: nextStamp(rows.get()[toUserId] ?? [], clock.now()),
      waitingSince: clock.monotonic(),
      ...(communityId !== undefined && { communityId }),
      ...(Object.keys(extra).length > 0 && { extra }),
    }
    rows.set(changeList(rows.get(), toUserId, (list) => [...list, row]))
    link().send(sendFrame(kind, row, row.nonce))
  }

  function takeFailed(key: string, nonce: string, forRetry: boolean): PendingDm | null {
    const row = findPending(rows.get(), key, nonce)
    if (!row?.failed || isSent(row) || (forRetry && !pendingSendRetryable(row, clock.now()))) return null
    rows.set(withoutRow(rows.get(), row))
    return row
  }

  function sweep() {
    if (Object.keys(rows.get()).length === 0) return
    const now = clock.monotonic()
    if (!link().isLive()) liveSince = null
    else if (liveSince === null) liveSince = now
    else rows.set(changeLists(rows.get(), (list) => sweepPendingList(list, now, liveSince, link().lastInboundAt())))
  }

  return {
    rows,
    /** Starts the timeout sweep; returns the function that stops it. */
    start: () => clock.every(DM_ACK_SWEEP_MS, sweep),

    enqueue(message: OutgoingMessage) {
      if (echoes) sendWithRow(message, { nonce: mintNonce(), connection })
      else link().send(sendFrame(kind, message))
    },
    retry(key: string, nonce: string) {
      const row = takeFailed(key, nonce, true)
      if (row) sendWithRow(row, retryOfPending(row))
    },
    discard(key: string, nonce: string) {
      if (takeFailed(key, nonce, false)) link().forgetSend(nonce)
    },

    /** Such a send may have been stored on an earlier connection, so its echo can be older than missed messages. */
    predatesConnection(key: string, nonce: string | undefined): boolean {
      const row = findPending(rows.get(), key, nonce)
      return row !== undefined && row.connection !== connection
    },

    onAuthOk(serverEchoes: boolean) {
      echoes = serverEchoes
      connection += 1
      liveSince = clock.monotonic()
      rows.set(echoes ? revivePendingTimeouts(rows.get()) : NO_ROWS)
    },
    onEcho(key: string, { clientNonce, id, ts }: ChatMessage, parked: boolean) {
      const row = findPending(rows.get(), key, clientNonce)
      if (row) rows.set(parked ? withEcho(rows.get(), row.nonce, id, ts) : withoutRow(rows.get(), row))
    },
    onRejected(nonce: string | undefined, reason: string) {
      rows.set(withFailure(rows.get(), nonce, reason))
      if (SHUT_OUT.includes(reason)) link().onShutOut?.()
    },
    /** `merged`: the conversation's messages with `page` in them. */
    onHistory(key: string, merged: Messages, page: HistoryPage) {
      const newest = isNewestPage(page) ? newestTs(page.messages) : null
      rows.set(changeList(rows.get(), key, (list) => retireSettledPending(list, merged, newest)))
    },
    onDeleted: (messageId: string) => rows.set(retireDeletedPending(rows.get(), messageId)),

    restore(entries: readonly OutboxEntry[]) {
      if (echoes) rows.set(mergeRestoredPending(rows.get(), kind, entries))
    },
    dropped: (entries: readonly OutboxEntry[]) => rows.set(markOutboxDropped(rows.get(), kind, entries)),
    forget: (key: string) => rows.set(changeList(rows.get(), key, () => [])),
    prune: (keep: (key: string) => boolean) => rows.set(pruneWhere(rows.get(), keep)),
    reset: () => rows.set(NO_ROWS),
  }
}
