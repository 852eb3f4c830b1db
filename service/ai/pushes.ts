// Each list is sent whole, to the connections that watch it or can show it.
import type { ServerFrame } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { related } from '../friends/relations.ts'
import type { Frozen } from '../store/frozen.ts'
import { reachOf, showsAi } from './reach.ts'
import { activityOf, consentsGivenBy, draftsOf, tokenRecord, tokensOf } from './records.ts'

/**
 * Counts from the newest: of 620 entries, the last 500 are sent in reverse, and the oldest 120 are
 * left out.
 */
const MAX_ENTRIES_SENT = 500

/**
 * Which connections asked for which list. The sets are weak, so a closed connection needn't be
 * removed to be freed. Drafts and permissions have no set, because a client's claims decide about
 * them.
 */
export const watching = { tokens: new WeakSet<Caller>(), activity: new WeakSet<Caller>(), reach: new WeakSet<Caller>() }

/**
 * One builder for each list, from what is stored at that moment. The keys also make up the type
 * `List`, so a new list needs its entry here and a rule in `wants`.
 */
const LISTS = {
  tokens: (ctx, { userId }) => ({ type: 'ai-token-list', tokens: tokensOf(ctx, userId).map(tokenRecord) }),
  activity: (ctx, { userId }) => ({
    type: 'ai-activity',
    entries: activityOf(ctx, userId)
      .slice(-MAX_ENTRIES_SENT)
      .reverse()
      .map(({ userId: _, ...entry }) => entry),
  }),
  reach: (ctx, { userId }) => ({
    type: 'ai-reach',
    friends: related(ctx, userId, 'friend').map((friendId) => ({
      userId: friendId,
      status: reachOf(ctx, userId, friendId),
    })),
  }),
  // Leaves out the token's id and the owner's, so a client can't tell from this which token wrote
  // a draft.
  drafts: (ctx, { userId }) => ({
    type: 'ai-drafts',
    drafts: draftsOf(ctx, userId).map(({ id, tokenName, target, body }) => ({ id, tokenName, target, body })),
  }),
  // A declined consent is shown only to clients that claim "aiDeclines". The waiting messages
  // themselves aren't sent, only their number, and for none of them `held` is undefined rather
  // than 0.
  permissions: (ctx, { userId, claims }) => ({
    type: 'ai-permissions',
    permissions: consentsGivenBy(ctx, userId)
      .filter(({ state }) => state !== 'declined' || claims?.has('aiDeclines'))
      .map(({ toUserId: _, waiting, ...record }) => ({ ...record, held: waiting.length || undefined })),
  }),
} satisfies Record<string, (ctx: Context, caller: Caller) => Frozen<ServerFrame>>

type List = keyof typeof LISTS

const wants = (caller: Caller, list: List) =>
  list === 'drafts' || list === 'permissions' ? showsAi(caller) : watching[list].has(caller)

/**
 * Answers one connection without asking `wants`: a request gets its list even if the connection
 * doesn't watch it.
 */
export const sendList = (ctx: Context, caller: Caller, list: List): void => caller.send(LISTS[list](ctx, caller))

/**
 * Reaches all of the person's connections that want the list, so a change made on one device shows
 * on the others.
 */
export function pushList(ctx: Context, userId: string, list: List): void {
  for (const caller of callersOf(ctx, userId)) if (wants(caller, list)) sendList(ctx, caller, list)
}

/** To the friends who watch whether they can reach this person. */
export function pushReachTo(ctx: Context, userId: string): void {
  // Peers without a caller drop out here.
  const watchers = [...ctx.peers].flatMap(({ caller }) => (caller && watching.reach.has(caller) ? caller : []))
  // The friends are looked up only if somebody watches at all.
  const friendIds = watchers.length > 0 ? related(ctx, userId, 'friend') : []
  for (const caller of watchers) if (friendIds.includes(caller.userId)) sendList(ctx, caller, 'reach')
}
