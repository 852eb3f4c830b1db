// Two friends have a secret thread beside their plain one. Its kind belongs to no domain, so search, forwarding and
// the list of conversations never see it.
import type { SecretThreadSummary } from '../../../shared/frames/index.ts'
import { type ChatKind, type Seat, seatsOf } from '../../chat/kinds.ts'
import { messagesOf } from '../../chat/messages.ts'
import { countsOf } from '../../chat/sides.ts'
import type { Context } from '../../core/context.ts'
import type { Caller } from '../../core/peers.ts'
import { dms, seatBetween } from '../../dms/dms.ts'
import { areFriends } from '../../friends/relations.ts'
import { secretTextOn } from '../switches.ts'

/**
 * Added to the plain thread key, it keeps the two threads of a pair apart in the shared message
 * store. Stored keys and message ids contain it.
 */
const SECRET_MARK = '~secret'

const plain = dms.chatKind

/** Doesn't check that the two are friends. */
export function secretSeatBetween(userId: string, otherId: string): Seat {
  // Refers to secretMessages, which is defined further down. That works because the function runs
  // only after the module has loaded.
  const seat = seatBetween(userId, otherId)
  return { ...seat, kind: secretMessages, threadKey: seat.threadKey + SECRET_MARK }
}

/**
 * Accepts a value of whatever type, since it chooses the handler from a frame's field; what isn't
 * a string counts as plain. The dot requires the mark to stand at the end of the thread key within
 * the id.
 */
export const isSecretMessageId = (messageId: unknown): boolean =>
  typeof messageId === 'string' && messageId.includes(`${SECRET_MARK}.`)

/**
 * These three frames have the same types as those of the plain thread, and only the flag tells a
 * client which thread they belong to. Others pass through unchanged.
 */
const marked = (frame: ReturnType<ChatKind['frames']['history']>): typeof frame =>
  frame.type === 'dm-history' || frame.type === 'dm-typing' || frame.type === 'dm-receipt'
    ? { ...frame, secret: true }
    : frame

/**
 * Starts from the plain kind and overrides what differs, so a change to the plain kind reaches
 * secret threads too unless it is overridden here.
 */
export const secretMessages: ChatKind = {
  ...plain,
  secret: true,
  // With the switch off or the friendship over there is no seat, even if the thread has messages.
  seatAt: (ctx, userId, friendId) =>
    secretTextOn(ctx) && areFriends(ctx, userId, friendId) ? secretSeatBetween(userId, friendId) : undefined,
  // The plain parser doesn't know the mark, so it is taken out first.
  convoIdOf: (threadKey, userId) => plain.convoIdOf(threadKey.replace(SECRET_MARK, ''), userId),
  audienceOf: (_, seat) => [seat, secretSeatBetween(seat.convoId, seat.userId)],
  callsAt: undefined,
  frames: {
    ...plain.frames,
    history: (receiver, page) => marked(plain.frames.history(receiver, page)),
    typing: (receiver, event) => marked(plain.frames.typing(receiver, event)),
    receipt: (receiver, event) => marked(plain.frames.receipt(receiver, event)),
  },
}

export const secretSeatsOf = (ctx: Context, userId: string): Seat[] => seatsOf(ctx, userId, [secretMessages])

export const secretThreadsOf = (ctx: Context, userId: string): SecretThreadSummary[] =>
  secretSeatsOf(ctx, userId).flatMap((seat) => {
    // A thread without messages is left out of the summaries.
    const last = messagesOf(ctx, seat.threadKey).at(-1)
    return last ? { id: seat.convoId, lastActivityTs: last.ts, unread: countsOf(ctx, seat).unread } : []
  })

/** Connections that were not sent a message because they had no claim. */
export const missedMessages = new WeakSet<Caller>()

export function sendThreadsIfMissed(ctx: Context, caller: Caller): void {
  // delete returns true only if the connection was in the set, so this both tests and clears: a
  // second call sends nothing until another message is missed.
  if (!missedMessages.delete(caller)) return
  const { features } = ctx.settings
  caller.send({ type: 'features-update', features, secretThreads: secretThreadsOf(ctx, caller.userId) })
}
