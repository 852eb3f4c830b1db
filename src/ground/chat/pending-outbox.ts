/*
 * Turns outgoing messages into frames, and stored frames back into pending rows. In both
 * directions `toUserId` stands for the person, group or channel that the kind addresses. Restored
 * and dropped entries take the same path: each frame of the right kind becomes a row, which is
 * sorted into its conversation unless its nonce is already there. Dropped ones are then marked as
 * failed.
 */
import type { ClientFrame, ClientFrameOf, SendFields } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import {
  changeList,
  findPending,
  type OutgoingMessage,
  type PendingDm,
  type PendingRows,
  withFailure,
} from './pending.ts'

export type SendKind = 'dm-send' | 'group-send' | 'channel-send'

type QueuedSend = OutgoingMessage & { nonce?: string }

export function sendFrame(kind: SendKind, message: OutgoingMessage, nonce?: string): ClientFrameOf<SendKind> {
  const { toUserId, communityId, body, extra } = message
  // Without a nonce the `clientNonce` key is left out altogether, not sent as undefined.
  const fields = { body, ...(nonce !== undefined && { clientNonce: nonce }), ...extra }
  if (kind === 'dm-send') return { type: kind, toUserId, ...fields }
  if (kind === 'group-send') return { type: kind, groupId: toUserId, ...fields }
  return { type: kind, communityId, channelId: toUserId, ...fields }
}

/** The reverse of `sendFrame`. */
function queuedSendOf(kind: SendKind, frame: ClientFrame): QueuedSend | null {
  // Entries of another kind yield no row here.
  if (frame.type !== kind) return null
  if (frame.type === 'dm-send') {
    const { type: _type, toUserId, ...fields } = frame
    return queuedSend(toUserId, fields)
  }
  if (frame.type === 'group-send') {
    const { type: _type, groupId, ...fields } = frame
    return queuedSend(groupId, fields)
  }
  const { type: _type, channelId, communityId, ...fields } = frame
  return { ...queuedSend(channelId, fields), communityId }
}

/**
 * Whatever is neither body nor nonce goes back into `extra`. An empty `extra` is left off, as it
 * is in a row made by a fresh send, so both come out alike.
 */
const queuedSend = (toUserId: string, { body, clientNonce, ...extra }: SendFields): QueuedSend => ({
  toUserId,
  body,
  nonce: clientNonce,
  ...(Object.keys(extra).length > 0 && { extra }),
})

function rowFromOutbox(kind: SendKind, { msg, queuedAt }: OutboxEntry): PendingDm | null {
  const send = queuedSendOf(kind, msg)
  // A missing or empty nonce gives no row, since a row is found again by its nonce.
  return send?.nonce ? { ...send, nonce: send.nonce, queuedAt } : null
}

const rowsFromOutbox = (kind: SendKind, entries: readonly OutboxEntry[]) =>
  entries.flatMap((entry) => rowFromOutbox(kind, entry) ?? [])

function sortedIn(rows: PendingRows, row: PendingDm): PendingRows {
  // The row already held wins, with its state and timing, so restoring the same entries twice adds
  // nothing.
  if (findPending(rows, row.toUserId, row.nonce)) return rows
  // Sorts by time of writing: an entry from 10 put into rows from 20 and 100 comes first.
  return changeList(rows, row.toUserId, (list) => [...list, row].sort((a, b) => a.queuedAt - b.queuedAt))
}

export const mergeRestoredPending = (rows: PendingRows, kind: SendKind, entries: readonly OutboxEntry[]) =>
  rowsFromOutbox(kind, entries).reduce(sortedIn, rows)

/** A send from before the last start has no row yet, and gets one: the person must learn that it never went. */
export const markOutboxDropped = (rows: PendingRows, kind: SendKind, entries: readonly OutboxEntry[]) =>
  rowsFromOutbox(kind, entries).reduce((all, row) => withFailure(sortedIn(all, row), row.nonce, 'outbox-dropped'), rows)
