// An accepted "p2p" offer gets a room whenever both of its devices are connected.
import { flag, id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callerAt } from '../core/peers.ts'
import { openFileRoom } from '../rooms/file-rooms.ts'
import {
  announce,
  close,
  from,
  openTransfer,
  sentBy,
  sentTo,
  settle,
  type Transfer,
  updateTransfer,
} from './records.ts'

const MAX_RETRIES = 3
const RETRY_MS = 2000 // the other side's report of the same failure arrives meanwhile

function startIfDue(ctx: Context, { transferId, fromUserId }: Transfer) {
  const transfer = openTransfer(ctx, fromUserId, transferId)
  if (transfer?.state !== 'accepted') return
  const [sender, receiver] = [callerAt(ctx, transfer.senderSessionId), callerAt(ctx, transfer.receiverSessionId ?? '')]
  if (!sender || !receiver) return
  const roomId = openFileRoom(ctx, sender.sessionId, receiver.sessionId)
  updateTransfer(ctx, transfer, { state: 'transferring', roomId })
  for (const side of [sender, receiver]) side.send({ type: 'file-session', transferId, roomId })
}

/** A transfer that has failed can be accepted again. */
const accept = from<object>('toUserId', (ctx, transfer, caller) => {
  if (transfer.mode !== 'p2p' || (transfer.state !== 'offered' && transfer.state !== 'failed')) return
  const accepted = updateTransfer(ctx, transfer, { state: 'accepted', receiverSessionId: caller.sessionId, retries: 0 })
  announce(ctx, accepted, caller.userId)
  startIfDue(ctx, accepted)
})

function fail(ctx: Context, transfer: Transfer) {
  const retries = (transfer.retries ?? 0) + 1
  close(ctx, transfer, 'failed')
  if (retries > MAX_RETRIES) return
  updateTransfer(ctx, transfer, { state: 'accepted', retries })
  ctx.clock.after(RETRY_MS, () => startIfDue(ctx, transfer))
}

/** Only the receiver knows that the file is whole, and its word is final. */
function complete(
  ctx: Context,
  { userId, sessionId }: Caller,
  { transferId, ok }: { transferId: string; ok: boolean },
) {
  const transfer = openTransfer(ctx, userId, transferId)
  if (!transfer || (sessionId !== transfer.senderSessionId && sessionId !== transfer.receiverSessionId)) return
  if (!ok && transfer.state === 'transferring') fail(ctx, transfer)
  if (!ok || sessionId !== transfer.receiverSessionId) return
  const completed = settle(ctx, transfer, 'completed')
  for (const each of [transfer.fromUserId, userId]) announce(ctx, completed, each)
}

export const peerToPeer: Domain = {
  features: { fileP2p: true },
  frames: [on('file-accept', { transferId: id }, accept), on('file-complete', { transferId: id, ok: flag }, complete)],
  greet(ctx, { userId }) {
    for (const transfer of [...sentBy(ctx, userId), ...sentTo(ctx, userId)]) startIfDue(ctx, transfer)
  },
}
