// Searches the full texts of every conversation that a person may read, but not the words of people they blocked.
import type { SearchHit } from '../../shared/frames/index.ts'
import { MAX_SEARCH_QUERY_LEN, MIN_SEARCH_QUERY_LEN } from '../../shared/limits.ts'
import { refOf, type Seat, seatsOf } from '../chat/kinds.ts'
import { messagesOf } from '../chat/messages.ts'
import { text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { hasBlocked } from '../friends/relations.ts'

const MAX_HITS = 50

/**
 * Escapes just the syntax characters, since the u flag makes a needless backslash an error: '(1+'
 * becomes '\(1\+'. There is no g flag, so the pattern keeps no position between tests and can
 * serve all messages.
 */
const literally = (term: string) => new RegExp(term.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'iu')

const hitsIn = (ctx: Context, seat: Seat, pattern: RegExp): SearchHit[] =>
  messagesOf(ctx, seat.threadKey)
    .filter(({ body, fromUserId }) => pattern.test(body) && !hasBlocked(ctx, seat.userId, fromUserId))
    .map(({ id, fromUserId, fromKind, body, ts }) => ({
      conv: refOf(seat),
      communityId: seat.communityId,
      messageId: id,
      fromId: fromUserId,
      fromKind,
      body,
      ts,
    }))

/** Newest first. */
function hitsFor(ctx: Context, userId: string, term: string): SearchHit[] {
  // Counts the trimmed term. A length out of range gives an empty result, not a refusal.
  if (term.length < MIN_SEARCH_QUERY_LEN || term.length > MAX_SEARCH_QUERY_LEN) return []
  const pattern = literally(term)
  return seatsOf(ctx, userId)
    .flatMap((seat) => hitsIn(ctx, seat, pattern))
    .sort((a, b) => b.ts - a.ts)
}

export const search: Domain = {
  features: { search: true },
  frames: [
    on('message-search-req', { query: text }, (ctx, caller, { query }) => {
      // The search uses the trimmed text, but the answer repeats the query as typed, so ' Été'
      // returns with its space.
      const all = hitsFor(ctx, caller.userId, query.trim())
      const hits = all.slice(0, MAX_HITS)
      // With 60 matches, 50 are sent and truncated is true; with exactly 50 it is false.
      caller.send({ type: 'message-search-result', query, hits, truncated: hits.length < all.length })
    }),
  ],
}
