// A file that one friend offers another, outside any message.
import type { FileClosedReason, FileOffer, TransferRecord, TransferState } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { areFriends } from '../friends/relations.ts'
import { closeFileRoom } from '../rooms/file-rooms.ts'
import { removeObject } from '../storage/addresses.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'

/**
 * One row of the table. The fields besides the offer change as the transfer moves on, and only
 * through `updateTransfer` here, so code that holds an older `Transfer` must go on with the one
 * that function returns.
 */
export type Transfer = Frozen<
  FileOffer & {
    /** Also the key of a relayed file in the storage. */
    transferId: string
    fromUserId: string
    toUserId: string
    state: TransferState
    ts: number
    senderSessionId: string
    /** The login that accepted it. */
    receiverSessionId?: string
    roomId?: string
    retries?: number
    /**
     * Set when the upload is done, together with the state 'ready', and cleared again by `settle`.
     */
    keyEnvelope?: string
  }
>

const MAX_IN_HISTORY = 100
const OVER: readonly TransferState[] = ['completed', 'delivered', 'declined', 'cancelled', 'expired']

export const transfers = storedTable<Transfer>('file-transfers')
export const sentBy = groupIndex(transfers, ({ fromUserId }) => fromUserId)
export const sentTo = groupIndex(transfers, ({ toUserId }) => toUserId)

/** A transfer that has failed is still open: it can be tried again. */
export const isOpen = ({ state }: Transfer): boolean => !OVER.includes(state)

export const updateTransfer = (ctx: Context, { transferId }: Transfer, fields: Partial<Transfer>): Transfer =>
  updateRow(transfers(ctx), transferId, fields)

/** An open transfer of this person with someone who is still their friend. */
export function openTransfer(ctx: Context, userId: string, transferId: string): Transfer | undefined {
  const transfer = transfers(ctx).get(transferId)
  // A person on neither side gets the same undefined as for an unknown id.
  if (!transfer || !isOpen(transfer) || ![transfer.fromUserId, transfer.toUserId].includes(userId)) return undefined
  // Looked up at each call, so the end of a friendship blocks the transfer at once, although its
  // row stays.
  return areFriends(ctx, transfer.fromUserId, transfer.toUserId) ? transfer : undefined
}

function recordOf(transfer: Transfer, viewerId: string): TransferRecord {
  const { transferId, fromUserId, toUserId, name, size, mime, mode, sha256, ts } = transfer
  // Only the sender sees 'delivered'; to the recipient the same row reads 'completed'.
  const state = transfer.state === 'delivered' && viewerId === toUserId ? 'completed' : transfer.state
  return { transferId, fromUserId, toUserId, name, size, mime, mode, sha256, state, ts }
}

/** Undefined when there are none. */
export function transfersBetween(ctx: Context, viewerId: string, otherId: string): TransferRecord[] | undefined {
  // The viewer is already on one side of these rows, so a match on either field finds the other
  // person. The spread makes a new array, which the sort below may reorder.
  const all = [...sentBy(ctx, viewerId), ...sentTo(ctx, viewerId)].filter(
    ({ fromUserId, toUserId }) => fromUserId === otherId || toUserId === otherId,
  )
  // Oldest first, cut from the front: of 130 transfers the first 30 are dropped.
  const newest = all.sort((a, b) => a.ts - b.ts).slice(-MAX_IN_HISTORY)
  return newest.length > 0 ? newest.map((transfer) => recordOf(transfer, viewerId)) : undefined
}

/**
 * The record is made for `userId`, so both sides need a call of their own. `except` is left out by
 * identity, and that person's other logins still hear of it.
 */
export function announce(ctx: Context, transfer: Transfer, userId: string, except?: Caller): void {
  for (const caller of callersOf(ctx, userId)) {
    if (caller !== except) caller.send({ type: 'file-event', record: recordOf(transfer, userId) })
  }
}

/** Frees its room and its stored file. */
export function settle(ctx: Context, transfer: Transfer, state: TransferState): Transfer {
  // Needs the transfer as it was before the update below, which clears `roomId`.
  if (transfer.roomId) closeFileRoom(ctx, transfer.roomId)
  if (transfer.mode === 'relay') removeObject(ctx, transfer.transferId)
  // A failed transfer stays open, so without its envelope cleared the recipient would be told at
  // the next greeting of a file that is gone.
  return updateTransfer(ctx, transfer, { state, roomId: undefined, keyEnvelope: undefined })
}

/**
 * The reason is also stored as the new state, which is why 'offline', a reason only, is excluded.
 */
export function close(ctx: Context, transfer: Transfer, reason: Exclude<FileClosedReason, 'offline'>): void {
  const { transferId, fromUserId, toUserId } = settle(ctx, transfer, reason)
  for (const userId of [fromUserId, toUserId]) sendTo(ctx, userId, { type: 'file-closed', transferId, reason })
}

/** The handler of a frame that only that side of a transfer may send. */
export const from =
  <Fields>(
    side: 'fromUserId' | 'toUserId',
    handle: (ctx: Context, transfer: Transfer, caller: Caller, frame: Fields) => void,
  ) =>
  (ctx: Context, caller: Caller, frame: Fields & { transferId: string }): void => {
    const transfer = openTransfer(ctx, caller.userId, frame.transferId)
    // The wrong side is ignored without an answer, as is an unknown or finished transfer.
    if (transfer?.[side] === caller.userId) handle(ctx, transfer, caller, frame)
  }
