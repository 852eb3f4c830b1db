// How a transfer begins, and how it is called off.
import { DAY_MS } from '../../shared/days.ts'
import type { FileOffer } from '../../shared/frames/index.ts'
import { MAX_P2P_FILE_BYTES } from '../../shared/limits.ts'
import { id, oneOf } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { areFriends } from '../friends/relations.ts'
import { byteCount, fileName, mime, sha256 } from '../media/checks.ts'
import { announce, close, from, isOpen, openTransfer, sentBy, sentTo, type Transfer, transfers } from './records.ts'

const OPEN_FOR_MS = 7 * DAY_MS
const UPLOADING_FOR_MS = DAY_MS // by then, the program that uploaded it has ended
const MAX_OPEN_OFFERS = 50

function expireOld(ctx: Context, userId: string) {
  for (const transfer of [...sentBy(ctx, userId), ...sentTo(ctx, userId)]) {
    const openForMs = transfer.state === 'uploading' ? UPLOADING_FOR_MS : OPEN_FOR_MS
    if (isOpen(transfer) && ctx.clock.now() - transfer.ts > openForMs) close(ctx, transfer, 'expired')
  }
}

function isAllowed(ctx: Context, userId: string, { mode, size }: FileOffer): boolean {
  const { fileP2p, fileRelay, relayMaxBytes = 0 } = ctx.settings.features
  const fits = mode === 'p2p' ? fileP2p && size <= MAX_P2P_FILE_BYTES : fileRelay && size <= relayMaxBytes
  return fits === true && sentBy(ctx, userId).filter(isOpen).length < MAX_OPEN_OFFERS
}

/** An offer that can't stand is named and closed at once, for its sender alone. */
function offer(ctx: Context, caller: Caller, frame: FileOffer & { toUserId: string }) {
  const { toUserId, name, size, mime, sha256, mode } = frame
  const { userId: fromUserId, sessionId: senderSessionId } = caller
  const transferId = newId(ctx, 't')
  const file = { transferId, name, size, mime, sha256, mode }
  const refuse = (reason: string) => caller.send({ type: 'file-closed', transferId, reason })
  expireOld(ctx, fromUserId)
  caller.send({ type: 'file-offer-out', ...file, toUserId })
  if (!areFriends(ctx, fromUserId, toUserId) || !isAllowed(ctx, fromUserId, frame)) return refuse('failed')
  if (mode === 'p2p' && callersOf(ctx, toUserId).length === 0) return refuse('offline')

  const transfer: Transfer = { ...file, fromUserId, toUserId, senderSessionId, state: 'offered', ts: ctx.clock.now() }
  transfers(ctx).set(transferId, transfer)
  announce(ctx, transfer, fromUserId, caller)
  sendTo(ctx, toUserId, { type: 'file-offer-in', ...file, fromUserId })
}

export const fileOffers: Domain = {
  frames: [
    on(
      'file-offer',
      { toUserId: id, name: fileName, size: byteCount, mime, sha256, mode: oneOf('p2p', 'relay') },
      offer,
    ),
    on(
      'file-decline',
      { transferId: id },
      from<object>('toUserId', (ctx, transfer) => close(ctx, transfer, 'declined')),
    ),
    on('file-cancel', { transferId: id }, (ctx, { userId }, { transferId }) => {
      const transfer = openTransfer(ctx, userId, transferId)
      if (transfer) close(ctx, transfer, 'cancelled')
    }),
  ],
  greet: (ctx, { userId }) => expireOld(ctx, userId),
  // Only that login has the file, unless it is uploaded.
  loginEnded(ctx, sessionId) {
    for (const transfer of transfers(ctx).values()) {
      if (transfer.senderSessionId === sessionId && isOpen(transfer) && transfer.state !== 'ready')
        close(ctx, transfer, 'expired')
    }
  },
}
