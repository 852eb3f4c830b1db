// The direct messages between two people, and how far each of them has got.
import type { ChatMessage } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import { storedTable } from '../core/store.ts'
import { findMessage, type Message, type MessageLog, messagesAfter, pings, placeOf, viewOf } from './messages.ts'
import { areFriends } from './relations.ts'

interface Side {
  userId: string
  /** Whether the conversation stands in this person's list. */
  listed: boolean
  deliveredUpTo: number
  readUpTo: number
  /** What the other person was told of the reading. */
  receipt?: { readUpTo: number; readAt: number }
}

interface Thread extends MessageLog {
  openedAt: number
  sides: [Side, Side]
}

/** A thread as one of its two people has it before them. */
export interface Seat {
  thread: Thread
  mine: Side
  theirs: Side
}

const threads = storedTable<Thread>('threads')

const keyOf = (userId: string, otherId: string) => [userId, otherId].sort().join('-')

const newSide = (userId: string): Side => ({ userId, listed: false, deliveredUpTo: 0, readUpTo: 0 })

function seatIn(thread: Thread | undefined, userId: string): Seat | undefined {
  const mine = thread?.sides.find((side) => side.userId === userId)
  const theirs = thread?.sides.find((side) => side !== mine)
  return thread && mine && theirs && { thread, mine, theirs }
}

export const across = ({ thread, mine, theirs }: Seat): Seat => ({ thread, mine: theirs, theirs: mine })

/** Whether or not the two are still friends: never for what a client asks. */
export const storedSeat = (ctx: Context, userId: string, otherId: string): Seat | undefined =>
  seatIn(threads(ctx).get(keyOf(userId, otherId)), userId)

/** None unless the two are friends now. */
export function seatWith(ctx: Context, userId: string, friendId: string): Seat | undefined {
  if (!areFriends(ctx, userId, friendId)) return undefined
  const key = keyOf(userId, friendId)
  if (!threads(ctx).has(key)) {
    const sides: Thread['sides'] = [newSide(userId), newSide(friendId)]
    threads(ctx).set(key, { key, messages: [], lastTs: 0, openedAt: ctx.clock.now(), sides })
  }
  return storedSeat(ctx, userId, friendId)
}

/** None unless the message is in a thread of this person with someone who is still a friend. */
export function locate(ctx: Context, userId: string, messageId: string): (Seat & { message: Message }) | undefined {
  const seat = seatIn(threads(ctx).get(placeOf(messageId).key), userId)
  if (!seat || !areFriends(ctx, userId, seat.theirs.userId)) return undefined
  const message = findMessage(seat.thread, messageId)
  return message && { ...seat, message }
}

export const incomingAfter = ({ thread, theirs }: Seat, ts: number): Message[] =>
  messagesAfter(thread, ts).filter((message) => message.fromUserId === theirs.userId)

export function countsOf(seat: Seat): { unread: number; mentionUnread: number } {
  const unread = incomingAfter(seat, seat.mine.readUpTo)
  return { unread: unread.length, mentionUnread: unread.filter((message) => pings(message, seat.mine.userId)).length }
}

export const dmOf = ({ thread, mine, theirs }: Seat, message: Message): ChatMessage => ({
  ...viewOf(thread, message, mine.userId),
  toUserId: message.fromUserId === mine.userId ? theirs.userId : mine.userId,
})
