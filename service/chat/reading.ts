// Reading any kind of conversation: history, pins, full texts and receipts.

import type { ChatMessage } from '../../shared/frames/index.ts'
import { accountOf } from '../accounts/accounts.ts'
import { id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { type Address, locateByRef, messageFor, othersAt, type Receipt, type Seat, seatOf } from './kinds.ts'
import { lastTsOf, type Message, messagesOf, pageOf } from './messages.ts'
import { announceUnread, sideOf, updateSide } from './sides.ts'

const NO_PAGE = { messages: [], hasMore: false, hasMoreNewer: false }

/** The others with whom this person exchanges read receipts. Whoever sends none gets none. */
function receiptPartners(ctx: Context, seat: Seat): Seat[] {
  const sendsReceipts = ({ userId, isBot }: Seat) => !isBot && accountOf(ctx, userId).readReceipts
  return sendsReceipts(seat) ? othersAt(ctx, seat).filter(sendsReceipts) : []
}

const receiptsFor = (ctx: Context, seat: Seat): Receipt[] =>
  receiptPartners(ctx, seat).flatMap((other) => {
    const { receipt } = sideOf(ctx, other)
    return receipt ? { userId: other.userId, ...receipt } : []
  })

export function markRead(ctx: Context, at: Address, claimedTs: number): void {
  const seat = seatOf(ctx, at)
  if (!seat) return
  const upToTs = Math.min(Math.floor(claimedTs), lastTsOf(ctx, seat.threadKey))
  const advances = upToTs > sideOf(ctx, seat).readUpTo
  if (advances) updateSide(ctx, seat, { readUpTo: upToTs })
  announceUnread(ctx, seat)

  const partners = advances ? receiptPartners(ctx, seat) : []
  if (partners.length === 0) return
  const receipt = { upToTs, readAt: ctx.clock.now() }
  updateSide(ctx, seat, { receipt })
  for (const other of partners) {
    sendTo(ctx, other.userId, at.kind.frames.receipt(other, { userId: at.userId, ...receipt }))
  }
}

/** Someone without a seat gets an empty page. */
export function sendHistory(
  ctx: Context,
  caller: Caller,
  at: Address,
  cursor: { before?: number; aroundId?: string },
  rowOf?: (message: Message) => Frozen<ChatMessage>,
) {
  const { before, aroundId } = cursor
  const seat = seatOf(ctx, at)
  const page = seat ? pageOf(ctx, seat.threadKey, cursor) : NO_PAGE
  const messages = page.messages.map((message) => rowOf?.(message) ?? messageFor(ctx, seat ?? at, message))
  const receipts = seat ? receiptsFor(ctx, seat) : []
  const callEvents = seat && at.kind.callsAt?.(ctx, seat)
  const fileTransfers = seat && at.kind.transfersAt?.(ctx, seat)
  caller.send(
    at.kind.frames.history(seat ?? at, { ...page, messages, before, aroundId, receipts, callEvents, fileTransfers }),
  )
}

export function sendPins(ctx: Context, caller: Caller, at: Address): void {
  const seat = seatOf(ctx, at)
  const messages = (seat ? messagesOf(ctx, seat.threadKey) : [])
    .filter((message) => message.pinnedAt !== undefined)
    .sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0))
    .map((message) => messageFor(ctx, seat ?? at, message))
  caller.send(at.kind.frames.pins(seat ?? at, { messages }))
}

function sendFullText(ctx: Context, caller: Caller, { ref, messageId }: { ref: string; messageId: string }) {
  const found = locateByRef(ctx, caller.userId, { ref, messageId })
  if (!found) return caller.send({ type: 'message-full-unavailable', ref, messageId, reason: 'not-found' })
  caller.send({ type: 'message-full', ref, messageId, body: found.message.body, editedAt: found.message.editedAt })
}

/** What the shared rules give to every kind of conversation. */
export const chat: Domain = {
  features: { chatSendNonce: true, jumpToMessage: true, longMessages: true, forwarding: true },
  frames: [on('message-full-req', { ref: id, messageId: id }, sendFullText)],
}
