// Each person's own state in a conversation.
import type { Context } from '../core/context.ts'
import { sendTo } from '../core/peers.ts'
import { hasBlocked } from '../friends/relations.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable } from '../store/table.ts'
import type { Seat } from './kinds.ts'
import { lastTsOf, type Message, messagesAfter, pings } from './messages.ts'

type Side = Frozen<{
  /** When the conversation came into this person's list; absent while it is closed. */
  listedAt?: number
  /** The newest message from before this person joined. Nothing up to it counts as unread. */
  joinedAfter: number
  deliveredUpTo: number
  readUpTo: number
  /** The last read that the others were told of. */
  receipt?: { upToTs: number; readAt: number }
}>

const NEW_SIDE: Side = { joinedAfter: 0, deliveredUpTo: 0, readUpTo: 0 }

const sides = storedTable<Side>('chat-sides')

const keyOf = ({ threadKey, userId }: Seat) => `${threadKey}:${userId}`

export const sideOf = (ctx: Context, seat: Seat): Side => sides(ctx).get(keyOf(seat)) ?? NEW_SIDE

export const updateSide = (ctx: Context, seat: Seat, fields: Partial<Side>): void =>
  sides(ctx).set(keyOf(seat), { ...sideOf(ctx, seat), ...fields })

export const joinSide = (ctx: Context, seat: Seat): void =>
  updateSide(ctx, seat, { listedAt: ctx.clock.now(), joinedAfter: lastTsOf(ctx, seat.threadKey) })

export const deleteSide = (ctx: Context, seat: Seat): void => sides(ctx).delete(keyOf(seat))

/** Returns whether that was a change. */
export function setListed(ctx: Context, seat: Seat, listed: boolean): boolean {
  if (listed === (sideOf(ctx, seat).listedAt !== undefined)) return false
  updateSide(ctx, seat, { listedAt: listed ? ctx.clock.now() : undefined })
  return true
}

export const incomingAfter = (ctx: Context, { threadKey, userId }: Seat, ts: number): Message[] =>
  messagesAfter(ctx, threadKey, ts).filter((message) => message.fromUserId !== userId)

export function unreadAfter(ctx: Context, seat: Seat): number {
  const { readUpTo, joinedAfter } = sideOf(ctx, seat)
  return Math.max(readUpTo, joinedAfter)
}

/** A message of someone whom the reader has blocked is unread, but never a mention. */
export function countsOf(ctx: Context, seat: Seat): { unread: number; mentionUnread: number } {
  const unread = incomingAfter(ctx, seat, unreadAfter(ctx, seat)).filter(({ silent }) => !silent)
  const isMention = (message: Message) =>
    pings(message, seat.userId) && !hasBlocked(ctx, seat.userId, message.fromUserId)
  return { unread: unread.length, mentionUnread: unread.filter(isMention).length }
}

/** Tells all of a person's devices what is left unread. */
export function announceUnread(ctx: Context, seat: Seat): void {
  if (seat.isBot) return
  const { kind, convoId, communityId } = seat
  const read = { kind: kind.name, id: convoId, communityId, secret: kind.secret, upToTs: sideOf(ctx, seat).readUpTo }
  sendTo(ctx, seat.userId, { type: 'read-elsewhere', ...read, ...countsOf(ctx, seat) })
}
