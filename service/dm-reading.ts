// Direct messages as they are read: history, pins, full texts, and the receipts that follow.
import type { ClientFrameOf, ServerFrameOf } from '../shared/frames/index.ts'
import { id, optional, time } from './core/check.ts'
import type { Context } from './core/context.ts'
import { type Domain, on } from './core/domain.ts'
import { type Caller, sendTo } from './core/peers.ts'
import { accountOf } from './records/accounts.ts'
import { pageOf } from './records/messages.ts'
import { related } from './records/relations.ts'
import { countsOf, dmOf, incomingAfter, locate, type Seat, seatWith, storedSeat } from './records/threads.ts'

/** Whoever sends no read receipts gets none. */
const shareReceipts = (ctx: Context, { thread }: Seat) =>
  thread.sides.every(({ userId }) => accountOf(ctx, userId).readReceipts)

/** What was waiting for this person has now reached one of their devices. */
export function markDelivered(ctx: Context, seat: Seat): void {
  // These must come oldest first, because the last one supplies the new mark.
  const arrived = incomingAfter(seat, seat.mine.deliveredUpTo)
  const upToTs = arrived.at(-1)?.ts
  // With nothing new since the last mark there is no second receipt, so calling this at every
  // connection is harmless.
  if (upToTs === undefined) return
  seat.mine.deliveredUpTo = upToTs
  // The whole batch gets the time of its newest message: messages sent at 10, 11 and 12 all end up
  // with deliveredAt 12.
  for (const message of arrived) message.deliveredAt = upToTs
  sendTo(ctx, seat.theirs.userId, { type: 'dm-receipt', byUserId: seat.mine.userId, state: 'delivered', upToTs })
}

/** Tells all of a person's devices what is left unread. */
export function announceUnread(ctx: Context, seat: Seat): void {
  const { mine, theirs } = seat
  // The frame goes to the reader's own devices, so the conversation is named by the other person's
  // id.
  const read = { kind: 'dm', id: theirs.userId, upToTs: mine.readUpTo } as const
  sendTo(ctx, mine.userId, { type: 'read-elsewhere', ...read, ...countsOf(seat) })
}

function markRead(ctx: Context, { userId }: Caller, frame: { withUserId: string; upToTs: number }) {
  const seat = seatWith(ctx, userId, frame.withUserId)
  if (!seat) return
  // A client may name any time. With lastTs 500, a request for 8e15 becomes 500; unclamped, the
  // mark would lie ahead of messages still to come and count them as read.
  const upToTs = Math.min(Math.floor(frame.upToTs), seat.thread.lastTs)
  const advances = upToTs > seat.mine.readUpTo
  if (advances) seat.mine.readUpTo = upToTs
  // Sent even when the mark stays put, so a device that asked with an older time still learns the
  // current mark and counts.
  announceUnread(ctx, seat)
  if (!advances || !shareReceipts(ctx, seat)) return
  const readAt = ctx.clock.now()
  // Kept apart from readUpTo, which moves even while receipts are off. After a shared read up to
  // 100 and an unshared one up to 200, the receipt still says 100.
  seat.mine.receipt = { readUpTo: upToTs, readAt }
  sendTo(ctx, frame.withUserId, { type: 'dm-receipt', byUserId: userId, state: 'read', upToTs, readAt })
}

type HistoryRequest = Pick<ClientFrameOf<'dm-history-req'>, 'withUserId' | 'before' | 'aroundId'>

/** Times never repeat within a thread, so `before` alone places a page and `beforeId` isn't needed. */
function historyFor(ctx: Context, userId: string, request: HistoryRequest): ServerFrameOf<'dm-history'> {
  const { withUserId, before, aroundId } = request
  const echo = { type: 'dm-history', withUserId, before, aroundId } as const
  const seat = seatWith(ctx, userId, withUserId)
  // Someone without a seat gets an empty page that echoes the request, so the client can match the
  // answer and stop waiting.
  if (!seat) return { ...echo, messages: [], hasMore: false, hasMoreNewer: false }
  const page = pageOf(seat.thread, request)
  // This is how far the other person has read, not the caller. Spreading undefined below adds no
  // fields.
  const receipt = shareReceipts(ctx, seat) ? seat.theirs.receipt : undefined
  return { ...echo, ...page, ...receipt, messages: page.messages.map((message) => dmOf(seat, message)) }
}

function pinsIn(seat: Seat) {
  // The filter makes a new array, so the sort below leaves the thread's own order alone. Latest
  // pinned comes first.
  const pinned = seat.thread.messages.filter((message) => message.pinnedAt !== undefined)
  return pinned.sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0)).map((message) => dmOf(seat, message))
}

function sendFullText(ctx: Context, caller: Caller, { ref, messageId }: { ref: string; messageId: string }) {
  // The lookup uses the message id and the caller; `ref` is only handed back.
  const found = locate(ctx, caller.userId, messageId)
  if (!found) return caller.send({ type: 'message-full-unavailable', ref, messageId, reason: 'not-found' })
  caller.send({ type: 'message-full', ref, messageId, body: found.message.body, editedAt: found.message.editedAt })
}

export const dmReading: Domain = {
  features: { jumpToMessage: true, longMessages: true },
  frames: [
    on('dm-history-req', { withUserId: id, before: optional(time), aroundId: optional(id) }, (ctx, caller, request) =>
      caller.send(historyFor(ctx, caller.userId, request)),
    ),
    on('dm-pins-req', { withUserId: id }, (ctx, caller, { withUserId }) => {
      const seat = seatWith(ctx, caller.userId, withUserId)
      caller.send({ type: 'dm-pins', withUserId, messages: seat ? pinsIn(seat) : [] })
    }),
    on('message-full-req', { ref: id, messageId: id }, sendFullText),
    on('dm-read', { withUserId: id, upToTs: time }, markRead),
  ],
  greet(ctx, { userId }) {
    // Friends without a stored seat drop out here, as flatMap flattens the empty list to nothing.
    const seats = related(ctx, userId, 'friend').flatMap((friendId) => storedSeat(ctx, userId, friendId) ?? [])
    for (const seat of seats) markDelivered(ctx, seat)
  },
}
