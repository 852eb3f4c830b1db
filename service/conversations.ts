// Each person's list of open conversations, and their mutes.
import type { ConversationMute, ConversationSummary, ServerFrameOf } from '../shared/frames/index.ts'
import { flag, id, time } from './core/check.ts'
import type { Context } from './core/context.ts'
import { type Domain, on } from './core/domain.ts'
import { type Caller, callersOf, sendTo } from './core/peers.ts'
import { storedTable } from './core/store.ts'
import { snippetOf } from './records/messages.ts'
import { related } from './records/relations.ts'
import { countsOf, type Seat, seatWith, storedSeat } from './records/threads.ts'

const MAX_MUTES = 1000

const mutes = storedTable<ConversationMute[]>('mutes')

/**
 * A mute that ends exactly now has already ended. Expired ones are only filtered out here; they
 * leave the table when `mute` next writes the list.
 */
const runningMutes = (ctx: Context, userId: string) =>
  (mutes(ctx).get(userId) ?? []).filter(({ mutedUntil }) => mutedUntil > ctx.clock.now())

/** Unread messages keep a conversation listed: a closing that was queued offline must not hide them. */
function summaryOf(seat: Seat): ConversationSummary | undefined {
  const counts = countsOf(seat)
  // Both conditions must hold to leave it out: closed by this person and nothing unread.
  if (!seat.mine.listed && counts.unread === 0) return undefined
  // An empty thread has no last message. It is then sorted by the time it was opened.
  const last = seat.thread.messages.at(-1)
  return {
    id: seat.theirs.userId,
    kind: 'dm',
    ...counts,
    lastActivityTs: last?.ts ?? seat.thread.openedAt,
    lastMessage: last && { fromUserId: last.fromUserId, body: snippetOf(last.body), kind: 'text' },
  }
}

/**
 * Covers friends only, and only those with a stored seat, so a friendship without a thread adds no
 * entry. The latest activity comes first.
 */
export function conversationList(ctx: Context, userId: string): ServerFrameOf<'conversation-list'> {
  const conversations = related(ctx, userId, 'friend')
    .flatMap((friendId) => storedSeat(ctx, userId, friendId) ?? [])
    .flatMap((seat) => summaryOf(seat) ?? [])
    .sort((a, b) => b.lastActivityTs - a.lastActivityTs)
  return { type: 'conversation-list', conversations, mutes: runningMutes(ctx, userId) }
}

function hide(ctx: Context, caller: Caller, { convoId, hidden }: { convoId: string; hidden: boolean }) {
  const seat = seatWith(ctx, caller.userId, convoId)
  // Stops if the conversation already is as asked, so a repeated request sends nothing. Hiding one
  // with `listed` false compares false with false and returns.
  if (!seat || seat.mine.listed === !hidden) return
  seat.mine.listed = !hidden
  // The asking device is ahead of any list that we could send it.
  for (const other of callersOf(ctx, caller.userId)) {
    if (other !== caller) other.send(conversationList(ctx, caller.userId))
  }
}

function mute(ctx: Context, { userId }: Caller, { convoId, mutedUntil }: ConversationMute) {
  const others = runningMutes(ctx, userId).filter((each) => each.convoId !== convoId)
  // The new mute replaces an earlier one for the same conversation and goes last. Past the limit
  // the entries at the front are dropped, so the new one is always kept.
  mutes(ctx).set(userId, [...others, { convoId, mutedUntil }].slice(-MAX_MUTES))
  // Unlike `hide`, this goes to the asking device too.
  sendTo(ctx, userId, { type: 'conversation-muted', convoId, mutedUntil })
}

export const conversations: Domain = {
  frames: [
    on('conversation-hide', { convoId: id, hidden: flag }, hide),
    on('conversation-mute', { convoId: id, mutedUntil: time }, mute),
  ],
  // A new connection gets the full list at once, including mutes still running.
  greet: (ctx, caller) => caller.send(conversationList(ctx, caller.userId)),
}
