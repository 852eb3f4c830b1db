// Access for AI tools: the frames with which people manage it, and the door through which the tools come.
import { MAX_AI_SCOPE_TARGETS } from '../../shared/ai.ts'
import type { AiPlaceRef } from '../../shared/frames/index.ts'
import { type Check, flag, id, listOf, oneOf, optional, orNull, shaped, text, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { get, type Reply, type Request, refusal } from '../core/http.ts'
import type { Caller } from '../core/peers.ts'
import { changeSelf } from '../friends/profile.ts'
import { updateRow } from '../store/table.ts'
import { deleteActivity } from './activity.ts'
import { adjust, allowWaiting, answer, askAhead, followFriendship } from './consent.ts'
import { dropExpired } from './expiry.ts'
import { pushList, pushReachTo, sendList, watching } from './pushes.ts'
import { showsAi } from './reach.ts'
import { tokens } from './records.ts'
import { dropDrafts, sendDraft } from './sending.ts'
import { createToken, revokeToken, revokeTokens, tokenBySecret, updateToken } from './tokens.ts'

/**
 * A safe integer from 0 up, for `caps` and `seq`: 0 passes, while -1, 1.5, NaN and 2 ** 53 are
 * turned away.
 */
const count = (value: unknown): value is number => time(value) && Number.isSafeInteger(value) && value >= 0

const groupPlace = shaped({ kind: oneOf('group'), groupId: id })
const channelPlace = shaped({ kind: oneOf('channel'), communityId: id, channelId: id })
const place = (value: unknown): value is AiPlaceRef => groupPlace(value) || channelPlace(value)

/**
 * Wraps the check of one item into the check of a bounded list. `listOf` goes first, so that
 * `length` is read only from a real list. A list of exactly MAX_AI_SCOPE_TARGETS items still
 * passes.
 */
const scopeOf =
  <Item>(item: Check<Item>): Check<Item[]> =>
  (value): value is Item[] =>
    listOf(item)(value) && value.length <= MAX_AI_SCOPE_TARGETS

/**
 * `null` and an empty list differ for `recipients`: `mayMessage` takes null as any friend, and []
 * as nobody. `places` knows no null, so its places have to be named.
 */
const SETTINGS = { caps: count, askFirst: flag, recipients: orNull(scopeOf(id)), places: scopeOf(place) }

/**
 * Gives a new reply and leaves the given one as it is. Where both have a header of the same name,
 * the added one wins.
 */
const withHeaders = (reply: Reply, headers: Reply['headers']): Reply => ({
  ...reply,
  headers: { ...reply.headers, ...headers },
})

/**
 * Without `watch` this answers once. With it, the connection is also entered for later pushes of
 * three lists, and gets their present state at once, so that it has something to show before the
 * first change.
 */
function listTokens(ctx: Context, caller: Caller, { watch }: { watch?: boolean }) {
  if (!watch) return sendList(ctx, caller, 'tokens')
  for (const list of ['tokens', 'activity', 'reach'] as const) {
    watching[list].add(caller)
    sendList(ctx, caller, list)
  }
}

/**
 * Both routes of `/mcp` end here. The token is checked before the method: a GET without a valid
 * token gets 401, and one with a valid token gets 405.
 */
async function admitTool(ctx: Context, request: Request): Promise<Reply> {
  // The scheme may be written in any case and be followed by several spaces: "bearer  abc" gives
  // "abc". A missing header, or a secret with a space in it, gives undefined and ends in the 401
  // below.
  const secret = /^Bearer +(\S+)$/i.exec(request.headers.authorization ?? '')?.[1]
  const token = secret && tokenBySecret(ctx, secret)
  if (!token) return withHeaders(refusal(401, 'invalid-token'), { 'www-authenticate': 'Bearer' })
  // There is no stream of events to open.
  if (request.method !== 'POST') return withHeaders(refusal(405, 'method-not-allowed'), { allow: 'POST' })
  // Noted before the request is answered, so a call that is refused later counts as a use too.
  updateRow(tokens(ctx), token.id, { lastUsedAt: ctx.clock.now() })
  pushList(ctx, token.userId, 'tokens')
  // The library is large, and most runs of the service never meet a tool.
  const { answerMcp } = await import('./mcp.ts')
  // Only the id is passed on. The import above may take a while, and a token object read before it
  // could be out of date by now.
  return answerMcp(ctx, token.id, request)
}

export const aiAccess: Domain = {
  features: { aiDms: true, aiSettings: true, aiReach: true },
  routes: [{ method: 'POST', path: '/mcp', answer: admitTool }, get('/mcp', admitTool)],
  frames: [
    on('ai-token-list-req', { watch: optional(flag) }, listTokens),
    on(
      'ai-token-create',
      { name: text, expiry: optional(oneOf('day', 'week', 'month')), caps: optional(count) },
      createToken,
    ),
    on('ai-token-update', { tokenId: id, seq: count, ...SETTINGS }, updateToken),
    on('ai-token-revoke', { tokenId: id }, revokeToken),
    on('ai-activity-req', { stop: oneOf(true) }, (_, caller) => watching.activity.delete(caller)),
    on('ai-activity-delete', { entryId: optional(id), tokenId: optional(id) }, deleteActivity),
    on('ai-draft-send', { draftId: id }, sendDraft),
    on('ai-draft-discard', { draftId: id }, (ctx, { userId }, { draftId }) =>
      dropDrafts(ctx, userId, (draft) => draft.id === draftId),
    ),
    on('ai-permission-list-req', {}, (ctx, caller) => sendList(ctx, caller, 'permissions')),
    on(
      'ai-permission-set',
      { fromUserId: id, allow: flag, expect: id, expectAt: time, seePresence: optional(flag) },
      answer,
    ),
    on('ai-permission-quiet', { fromUserId: id, quiet: flag }, (ctx, caller, { fromUserId, quiet }) =>
      adjust(ctx, caller, fromUserId, { quiet }),
    ),
    on('ai-permission-presence', { fromUserId: id, on: flag }, (ctx, caller, frame) =>
      adjust(ctx, caller, frame.fromUserId, { seePresence: frame.on }),
    ),
    on('ai-permission-ask', { toUserId: id }, askAhead),
    on('ai-reach-req', { stop: oneOf(true) }, (_, caller) => watching.reach.delete(caller)),
    on('set-ai-allow-all', { on: flag }, (ctx, caller, frame) => {
      // Stored before the other two steps, because `reachOf` reads this setting when the lists of
      // friends are built. Switching it off takes back no consent: requests that were allowed
      // while it was on stay allowed.
      changeSelf(ctx, caller, { aiAllowAll: frame.on })
      if (frame.on) allowWaiting(ctx, caller.userId)
      pushReachTo(ctx, caller.userId)
    }),
  ],
  // What has expired goes first, so that the lists sent below don't show it. Friends are told too,
  // since their reach depends on which devices are connected: one that shows AI messages can turn
  // "needs_update" into "ask". A client without that claim gets neither permissions nor drafts.
  greet(ctx, caller) {
    dropExpired(ctx)
    pushReachTo(ctx, caller.userId)
    if (!showsAi(caller)) return
    sendList(ctx, caller, 'permissions')
    sendList(ctx, caller, 'drafts')
  },
  // The counterpart of `greet`: the reach of friends may change as a device leaves. `dropExpired`
  // also stops its timer here, and starts it again only while somebody is connected.
  farewell(ctx, { userId }) {
    dropExpired(ctx)
    pushReachTo(ctx, userId)
  },
  relationChanged: followFriendship,
  othersLockedOut: (ctx, userId) => revokeTokens(ctx, userId),
}
