// Direct messages: a thread for every two friends, with marks of delivery.

import { callsBetween } from '../calls/history.ts'
import { changesIn } from '../chat/changing.ts'
import { EDIT, PAGE, PIN, REACT, SEND } from '../chat/checks.ts'
import { type Address, type ChatDomain, type ChatKind, MEMBER_RIGHTS, type Seat, seatsOf } from '../chat/kinds.ts'
import { updateMessage } from '../chat/messages.ts'
import { markRead, sendHistory, sendPins } from '../chat/reading.ts'
import { relayTyping, send } from '../chat/sending.ts'
import { incomingAfter, sideOf, updateSide } from '../chat/sides.ts'
import { flag, id, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { areFriends, related } from '../friends/relations.ts'
import { transfersBetween } from '../transfers/records.ts'

/** Doesn't check that the two are friends, so don't use it for an id that a client sent. */
export const seatBetween = (userId: string, otherId: string): Seat => ({
  kind: directMessages,
  userId,
  convoId: otherId,
  threadKey: [userId, otherId].sort().join('-'),
  rights: MEMBER_RIGHTS,
})

/**
 * The same thread seen by the other person. Sorting the two ids makes the key equal from both
 * sides: 'b' with 'a' and 'a' with 'b' both give 'a-b'.
 */
const otherSide = ({ userId, convoId }: Seat) => seatBetween(convoId, userId)

/** Call it when one of this person's devices is connected: marks their waiting messages as delivered. */
export function markDelivered(ctx: Context, seat: Seat): void {
  // The last of these supplies the new mark, so they must come oldest first.
  const arrived = incomingAfter(ctx, seat, sideOf(ctx, seat).deliveredUpTo)
  const upToTs = arrived.at(-1)?.ts
  // Nothing is waiting, so no receipt goes out. That lets `greet` call this for each seat without
  // checking first.
  if (upToTs === undefined) return
  updateSide(ctx, seat, { deliveredUpTo: upToTs })
  // Every message gets the time of the newest in the batch, not its own.
  for (const message of arrived) updateMessage(ctx, message.id, { deliveredAt: upToTs })
  sendTo(ctx, seat.convoId, {
    type: 'dm-receipt',
    byUserId: seat.userId,
    state: 'delivered',
    upToTs,
    secret: seat.kind.secret,
  })
}

/**
 * What the shared chat code needs to know about direct messages: who may take a seat, who hears of
 * a change and how each event is worded as a frame. seatBetween refers to it further up, which
 * works because that runs only when called, after this is set.
 */
const directMessages: ChatKind = {
  name: 'dm',
  refPrefix: 'dm:',
  noSeatReason: 'not-friends',
  // The friendship check for ids that come from a client. Without a seat the reason above applies.
  seatAt: (ctx, userId, friendId) => (areFriends(ctx, userId, friendId) ? seatBetween(userId, friendId) : undefined),
  convoIdsOf: (ctx, userId) => related(ctx, userId, 'friend'),
  // Undoes the joined key: from 'a-b', 'a' gets 'b'. This holds only while ids contain no hyphen.
  convoIdOf: (threadKey, userId) => threadKey.split('-').find((each) => each !== userId) ?? '',
  // Both seats are needed because each frame is built from its receiver's point of view.
  audienceOf: (_, seat) => [seat, otherSide(seat)],
  // Worked out from the sender, so both seats give the same receiver. If 'a' wrote to 'b', the
  // answer is 'b' whichever of them looks.
  whereOf: ({ userId, convoId }, fromUserId) => ({ toUserId: fromUserId === userId ? convoId : userId }),
  sourceOf: () => ({ sourceKind: 'dm' }),
  callsAt: (ctx, { userId, convoId }) => callsBetween(ctx, userId, convoId),
  transfersAt: (ctx, { userId, convoId }) => transfersBetween(ctx, userId, convoId),
  afterPost(ctx, author) {
    // Marks the receiver's side, not the author's. If no device of theirs is connected, `greet`
    // does it later.
    if (callersOf(ctx, author.convoId).length > 0) markDelivered(ctx, otherSide(author))
  },
  frames: {
    message: (_, event) => ({ type: 'dm', ...event }),
    rejected: ({ convoId }, event) => ({ type: 'dm-rejected', toUserId: convoId, ...event }),
    edited: (_, event) => ({ type: 'dm-edited', ...event }),
    deleted: (_, event) => ({ type: 'dm-deleted', ...event }),
    reaction: (_, event) => ({ type: 'dm-reaction', ...event }),
    // convoId is the other person as the receiver sees it, so the two people get different ids
    // here.
    pinned: ({ convoId }, event) => ({ type: 'dm-pinned', withUserId: convoId, ...event }),
    pins: ({ convoId }, event) => ({ type: 'dm-pins', withUserId: convoId, ...event }),
    // Only one other person can have read the thread, so the first receipt is enough. With an
    // empty list both read fields are undefined.
    history: ({ convoId }, { receipts: [receipt], ...page }) => ({
      type: 'dm-history',
      withUserId: convoId,
      ...page,
      readUpTo: receipt?.upToTs,
      readAt: receipt?.readAt,
    }),
    typing: (_, event) => ({ type: 'dm-typing', ...event }),
    // Covers reading only; the 'delivered' receipt is sent by markDelivered.
    receipt: (_, { userId, ...read }) => ({ type: 'dm-receipt', byUserId: userId, state: 'read', ...read }),
  },
}

/**
 * Only names a place, with an id just as the client sent it. It has no thread key and no rights,
 * unlike a seat, so it can be built before any check.
 */
const at = ({ userId }: Caller, friendId: string): Address => ({ kind: directMessages, userId, convoId: friendId })

/**
 * Runs while the module loads, so it has to stay below directMessages.
 */
const { edit, remove, react, pin } = changesIn(directMessages)

export const dms: ChatDomain = {
  chatKind: directMessages,
  frames: [
    on('dm-send', { toUserId: id, ...SEND }, (ctx, caller, frame) =>
      send(ctx, caller, at(caller, frame.toUserId), frame),
    ),
    on('dm-edit', EDIT, edit),
    on('dm-delete', { messageId: id }, remove),
    on('dm-react', REACT, react),
    on('dm-pin', PIN, pin),
    on('dm-typing', { toUserId: id, isTyping: flag }, (ctx, caller, { toUserId, isTyping }) =>
      relayTyping(ctx, at(caller, toUserId), isTyping),
    ),
    on('dm-history-req', { withUserId: id, ...PAGE }, (ctx, caller, frame) =>
      sendHistory(ctx, caller, at(caller, frame.withUserId), frame),
    ),
    on('dm-pins-req', { withUserId: id }, (ctx, caller, { withUserId }) =>
      sendPins(ctx, caller, at(caller, withUserId)),
    ),
    on('dm-read', { withUserId: id, upToTs: time }, (ctx, caller, { withUserId, upToTs }) =>
      markRead(ctx, at(caller, withUserId), upToTs),
    ),
  ],
  greet(ctx, { userId }) {
    // Catches up on messages that came while no device was connected.
    for (const seat of seatsOf(ctx, userId, [directMessages])) markDelivered(ctx, seat)
  },
}
