import type { SendExtra } from '../../../shared/frames/index.ts'
import { type ByKey, withKey, without } from '../state/records.ts'
import type { Messages } from './history.ts'
import { filterKept, mapKept } from './identity.ts'
import { dmFailureRetryable } from './send-failures.ts'
import { ATTACHMENT_RETRY_WINDOW_MS, DM_ACK_TIMEOUT_MS, SLOW_SEND_AFTER_MS } from './timing.ts'

export interface OutgoingMessage {
  /** The conversation: the friend's user id, the group's id or the channel's. */
  toUserId: string
  /** Only for a channel. */
  communityId?: string
  body: string
  extra?: SendExtra
}

/** A send that the thread can't show as a message yet. With `sentId` it is sent, else with `failed` failed. */
export interface PendingDm extends OutgoingMessage {
  nonce: string
  queuedAt: number
  /** On a retry: when the first attempt was made. */
  firstQueuedAt?: number
  /** When this attempt was made, in monotonic time. Absent, like `connection`, on a row from the stored queue. */
  waitingSince?: number
  /** The number of the connection during which the first attempt was made. */
  connection?: number
  /** One of `DM_SEND_FAILURES`, or a newer server's reason. */
  failed?: string
  slow?: boolean
  /** The echo came while the thread showed a jumped window, where the message itself isn't drawn. */
  sentId?: string
  sentTs?: number
}

export type PendingList = readonly PendingDm[]
/** A conversation without rows has no key. */
export type PendingRows = ByKey<PendingList>

export const isSent = (row: PendingDm): boolean => row.sentId !== undefined
const isSending = (row: PendingDm) => !isSent(row) && !row.failed

const firstAttemptAt = (row: PendingDm): number => row.firstQueuedAt ?? row.queuedAt

export const retryOfPending = (row: PendingDm) => ({
  nonce: row.nonce,
  firstQueuedAt: firstAttemptAt(row),
  connection: row.connection,
})

export function pendingSendRetryable(row: PendingDm, now: number): boolean {
  if (isSent(row) || !dmFailureRetryable(row.failed)) return false
  return !row.extra?.attachments?.length || now - firstAttemptAt(row) < ATTACHMENT_RETRY_WINDOW_MS
}

/** `liveSince`, and the times that this one is compared with, are monotonic. */
const waitStart = (row: PendingDm, liveSince: number) => Math.max(row.waitingSince ?? liveSince, liveSince)

function pendingSendSlow(row: PendingDm, now: number, liveSince: number | null, afterMs = SLOW_SEND_AFTER_MS) {
  return liveSince !== null && isSending(row) && now - waitStart(row, liveSince) >= afterMs
}

/** Only time in which the server was heard counts: a silent link fails no send, it reconnects and sends again. */
function pendingSendExpired(
  row: PendingDm,
  now: number,
  liveSince: number | null,
  lastInboundAt: number | null,
): boolean {
  if (liveSince === null || !isSending(row)) return false
  return Math.min(now, lastInboundAt ?? now) - waitStart(row, liveSince) >= DM_ACK_TIMEOUT_MS
}

/** A time-out is only a guess, which a definite reason replaces; nothing else is overruled. */
function failPending(row: PendingDm, reason: string): PendingDm {
  if (isSent(row) || (row.failed && row.failed !== 'timeout')) return row
  return { ...withSlowMark(row, false), failed: reason }
}

function withSlowMark(row: PendingDm, isSlow: boolean): PendingDm {
  const { slow = false, ...rest } = row
  if (slow === isSlow) return row
  return isSlow ? { ...rest, slow: true } : rest
}

const withoutFailure = ({ failed: _failed, ...rest }: PendingDm): PendingDm => rest

export const findPending = (rows: PendingRows, key: string, nonce: string | undefined): PendingDm | undefined =>
  rows[key]?.find((row) => row.nonce === nonce)

export function changeList(rows: PendingRows, key: string, change: (list: PendingList) => PendingList): PendingRows {
  const list = change(rows[key] ?? [])
  return list.length > 0 ? withKey(rows, key, list) : without(rows, key)
}

export const changeLists = (rows: PendingRows, change: (list: PendingList) => PendingList): PendingRows =>
  Object.keys(rows).reduce((changed, key) => changeList(changed, key, change), rows)

const changeRow = (rows: PendingRows, nonce: string | undefined, change: (row: PendingDm) => PendingDm) =>
  changeLists(rows, (list) => mapKept(list, (row) => (row.nonce === nonce ? change(row) : row)))

export const withoutRow = (rows: PendingRows, { toUserId, nonce }: PendingDm): PendingRows =>
  changeList(rows, toUserId, (list) => filterKept(list, (row) => row.nonce !== nonce))

export const withFailure = (rows: PendingRows, nonce: string | undefined, reason: string): PendingRows =>
  changeRow(rows, nonce, (row) => failPending(row, reason))

/** A row both sent and failed would offer a retry that posts it twice. */
export const withEcho = (rows: PendingRows, nonce: string, sentId: string, sentTs: number): PendingRows =>
  changeRow(rows, nonce, (row) => (row.sentId === sentId ? row : { ...withoutFailure(row), sentId, sentTs }))

export const sweepPendingList = (
  list: PendingList,
  now: number,
  liveSince: number | null,
  lastInboundAt: number | null,
) =>
  mapKept(list, (row) =>
    pendingSendExpired(row, now, liveSince, lastInboundAt)
      ? failPending(row, 'timeout')
      : withSlowMark(row, pendingSendSlow(row, now, liveSince)),
  )

/** After a reconnect every unanswered send is written again, so it waits anew. */
export const revivePendingTimeouts = (rows: PendingRows): PendingRows =>
  changeLists(rows, (list) =>
    mapKept(list, (row) => withSlowMark(row.failed === 'timeout' ? withoutFailure(row) : row, false)),
  )

/** Removes the rows whose message is in the history, echoed or not, and the sent rows older than its newest page. */
export function retireSettledPending(list: PendingList, history: Messages, newestTs: number | null): PendingList {
  const isShown = (row: PendingDm) =>
    history.some(({ id, clientNonce }) => id === row.sentId || clientNonce === row.nonce)
  const isBehind = ({ sentTs }: PendingDm) => sentTs !== undefined && newestTs !== null && sentTs < newestTs
  return filterKept(list, (row) => !isShown(row) && !isBehind(row))
}

export const retireDeletedPending = (rows: PendingRows, messageId: string): PendingRows =>
  changeLists(rows, (list) => filterKept(list, (row) => row.sentId !== messageId))
