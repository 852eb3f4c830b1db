// Each person's list of open conversations, and their mutes.
import { DAY_MS } from '../../shared/days.ts'
import type {
  ConversationMute,
  ConversationSummary,
  SecretThreadSummary,
  ServerFrameOf,
} from '../../shared/frames/index.ts'
import { previewKindOfMessage } from '../../shared/preview-kind.ts'
import { flag, id, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { storedTable } from '../store/table.ts'
import { chatKinds, type Seat, seatsOf } from './kinds.ts'
import { messagesOf, snippetOf } from './messages.ts'
import { countsOf, setListed, sideOf } from './sides.ts'

const mutes = storedTable<ConversationMute[]>('mutes')

/** Also those that have ended, for as long as an older choice may wait on a device that is offline. */
const recentMutes = (ctx: Context, userId: string) =>
  (mutes(ctx).get(userId) ?? []).filter(
    ({ mutedUntil, setAt = 0 }) => Math.max(mutedUntil, setAt) > ctx.clock.now() - DAY_MS,
  )

/** A closed conversation stays closed, also with unread messages, until something new happens in it. */
function summaryOf(ctx: Context, seat: Seat): ConversationSummary | undefined {
  const kind = seat.kind.name
  if (kind === 'channel') return undefined // its community's record lists it
  const { listedAt } = sideOf(ctx, seat)
  if (listedAt === undefined) return undefined
  const last = messagesOf(ctx, seat.threadKey).at(-1)
  const lastCall = seat.kind.callsAt?.(ctx, seat).at(-1)
  return {
    id: seat.convoId,
    kind,
    ...countsOf(ctx, seat),
    lastActivityTs: Math.max(last?.ts ?? 0, lastCall?.ts ?? 0) || listedAt,
    lastMessage: last && {
      fromUserId: last.fromUserId,
      body: snippetOf(last.body),
      kind: previewKindOfMessage(last),
    },
  }
}

/** The domain of the secret threads, which are listed apart from the conversations. */
export interface ListingDomain extends Domain {
  secretThreadsOf(ctx: Context, userId: string): SecretThreadSummary[]
}

const isListingDomain = (domain: Domain): domain is ListingDomain => 'secretThreadsOf' in domain

export function conversationList(ctx: Context, userId: string): ServerFrameOf<'conversation-list'> {
  const conversations = seatsOf(ctx, userId)
    .flatMap((seat) => summaryOf(ctx, seat) ?? [])
    .sort((a, b) => b.lastActivityTs - a.lastActivityTs)
  const secretThreads = ctx.domains.find(isListingDomain)?.secretThreadsOf(ctx, userId)
  return { type: 'conversation-list', conversations, mutes: recentMutes(ctx, userId), secretThreads }
}

function hide(ctx: Context, caller: Caller, { convoId, hidden }: { convoId: string; hidden: boolean }) {
  const [seat] = chatKinds(ctx).flatMap((kind) => kind.seatAt(ctx, caller.userId, convoId) ?? [])
  if (!seat || !setListed(ctx, seat, !hidden)) return
  // Not to the asking device: it may already have made further changes, which this list would undo.
  for (const other of callersOf(ctx, caller.userId)) {
    if (other !== caller) other.send(conversationList(ctx, caller.userId))
  }
}

function mute(ctx: Context, { userId }: Caller, { convoId, mutedUntil }: ConversationMute) {
  const others = recentMutes(ctx, userId).filter((each) => each.convoId !== convoId)
  const chosen = { convoId, mutedUntil, setAt: ctx.clock.now() }
  mutes(ctx).set(userId, [...others, chosen])
  sendTo(ctx, userId, { type: 'conversation-muted', ...chosen })
}

export const conversations: Domain = {
  frames: [
    on('conversation-hide', { convoId: id, hidden: flag }, hide),
    on('conversation-mute', { convoId: id, mutedUntil: time }, mute),
  ],
  greet: (ctx, caller) => caller.send(conversationList(ctx, caller.userId)),
}
