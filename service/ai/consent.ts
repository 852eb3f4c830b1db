// Nobody gets a message from a friend's AI without having agreed.
import { aiPermissionVersion } from '../../shared/ai.ts'
import { DAY_MS } from '../../shared/days.ts'
import type { ClientFrameOf } from '../../shared/frames/index.ts'
import { post } from '../chat/sending.ts'
import type { Context } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { seatBetween } from '../dms/dms.ts'
import { areFriends } from '../friends/relations.ts'
import { dropExpired } from './expiry.ts'
import { mayMessage, saveConsent } from './held.ts'
import { pushList, sendList } from './pushes.ts'
import { REACH_REFUSALS, reachOf } from './reach.ts'
import { type Consent, consentKey, consentOf, consents, consentsGivenBy, tokens, type Words } from './records.ts'

const HELD_LIFE_MS = 7 * DAY_MS
/**
 * Counted for each pair of people, whichever of the writer's tokens the messages came from.
 */
const MAX_HELD = 10

const NOT_A_FRIEND = 'You aren’t friends any more.'

/**
 * What a tool is told about its message. "held" waits for the friend's consent, "drafted" for the
 * token's owner.
 */
export interface Outcome {
  outcome: 'sent' | 'held' | 'drafted' | 'refused'
  message: string
}

export const refused = (message: string): Outcome => ({ outcome: 'refused', message })

/**
 * A new request exists only in memory until the caller saves it or decides on it. The person who
 * decides comes first in the arguments, and the one whose AI writes second.
 */
const consentOrRequest = (ctx: Context, toUserId: string, fromUserId: string): Consent =>
  consentOf(ctx, toUserId, fromUserId) ?? {
    toUserId,
    fromUserId,
    state: 'pending',
    requestedAt: ctx.clock.now(),
    waiting: [],
  }

const deliver = (ctx: Context, { fromUserId, toUserId }: Consent, { body, tokenName }: Words) =>
  post(ctx, seatBetween(fromUserId, toUserId), { body, ai: { tokenName } })

/** Its owner may have narrowed the token while the message waited. What an expired one could no longer send went with it. */
function mayStillArrive(ctx: Context, { toUserId }: Consent, { tokenId }: Words): boolean {
  const token = tokens(ctx).get(tokenId)
  return !token || mayMessage(token, toUserId)
}

/**
 * Every decision empties the queue, and only "allowed" sends what was in it. If the version is
 * 1000 and the clock still says 1000, `decidedAt` becomes 1001, so an answer meant for the earlier
 * version no longer matches.
 */
function decide(ctx: Context, consent: Consent, state: Consent['state']) {
  // No two decisions have the same version, however fast they follow each other.
  const decidedAt = Math.max(ctx.clock.now(), aiPermissionVersion(consent) + 1)
  // The saved copy has an empty queue and no end. The loop below reads the queue from the consent
  // passed in, which still has its messages.
  saveConsent(ctx, { ...consent, state, decidedAt, waiting: [], dropsAt: undefined })
  if (state !== 'allowed') return
  for (const words of consent.waiting) if (mayStillArrive(ctx, consent, words)) deliver(ctx, consent, words)
}

/** Why this person's AI may not write to that one at all. */
export const dmRefusal = (ctx: Context, userId: string, toUserId: string): string | undefined =>
  areFriends(ctx, userId, toUserId) ? REACH_REFUSALS[reachOf(ctx, userId, toUserId)] : NOT_A_FRIEND

/** Always into the plain conversation: an AI never reaches a secret chat. */
export function sendOrHold(ctx: Context, userId: string, toUserId: string, words: Words): Outcome {
  // After this only "can_message", "ask" and "asked" are left, so what follows either sends or
  // holds.
  const refusal = dmRefusal(ctx, userId, toUserId)
  if (refusal) return refused(refusal)
  const consent = consentOrRequest(ctx, toUserId, userId)
  if (reachOf(ctx, userId, toUserId) === 'can_message') {
    // Happens when the friend lets every AI write but has no decision stored for this person. The
    // permission is recorded, and older messages that wait go out before the new one.
    if (consent.state === 'pending') decide(ctx, consent, 'allowed')
    deliver(ctx, consent, words)
    return { outcome: 'sent', message: 'Sent, marked as sent by AI.' }
  }
  // With ten waiting, the eleventh is refused and the queue stays as it is.
  if (consent.waiting.length >= MAX_HELD) return refused('They haven’t answered yet, and no more messages can wait.')
  // The first message sets the end for the whole queue, and later ones don't move it: messages
  // from day 0 and day 6 are both dropped on day 7.
  saveConsent(ctx, {
    ...consent,
    waiting: [...consent.waiting, words],
    dropsAt: consent.dropsAt ?? ctx.clock.now() + HELD_LIFE_MS,
  })
  // Sets the timer again, now that there may be an earlier end to wait for.
  dropExpired(ctx)
  return { outcome: 'held', message: 'They’ve been asked to allow your AI. The message arrives if they do.' }
}

/**
 * The frame carries the state and version the person saw. If either has changed, nothing is
 * decided and they get the present list. A "no" to a request gives "declined", and one after a
 * permission gives "off"; a repeated "no" keeps its state.
 */
export function answer(ctx: Context, caller: Caller, frame: Omit<ClientFrameOf<'ai-permission-set'>, 'type'>): void {
  const consent = consentOf(ctx, caller.userId, frame.fromUserId)
  // For example, a request was declined on the phone while the laptop still shows it as pending:
  // the laptop's answer has an old state and doesn't undo the first.
  const isCurrent = consent?.state === frame.expect && aiPermissionVersion(consent) === frame.expectAt
  if (!consent || !isCurrent) sendList(ctx, caller, 'permissions')
  else if (frame.allow) decide(ctx, { ...consent, seePresence: frame.seePresence ?? consent.seePresence }, 'allowed')
  else decide(ctx, consent, consent.state === 'pending' || consent.state === 'declined' ? 'declined' : 'off')
}

/** Whoever lets every friend's AI write has thereby answered the requests that wait. */
export function allowWaiting(ctx: Context, userId: string): void {
  for (const consent of consentsGivenBy(ctx, userId)) if (consent.state === 'pending') decide(ctx, consent, 'allowed')
}

/**
 * Changes details of a permission without deciding anew, so `decidedAt` stays. In any other state,
 * or without a consent, nothing happens.
 */
export function adjust(
  ctx: Context,
  { userId }: Caller,
  fromUserId: string,
  fields: Pick<Consent, 'quiet' | 'seePresence'>,
): void {
  const consent = consentOf(ctx, userId, fromUserId)
  if (consent?.state === 'allowed') saveConsent(ctx, { ...consent, ...fields })
}

/**
 * Asks before there is any message. Such a request has no `dropsAt`, so it doesn't run out. Asking
 * again finds the reach at "asked", saves nothing and gives the same result.
 */
export function askAhead(ctx: Context, caller: Caller, { toUserId }: { toUserId: string }): void {
  const refusal = dmRefusal(ctx, caller.userId, toUserId)
  const reach = refusal ? undefined : reachOf(ctx, caller.userId, toUserId)
  if (reach === 'ask') saveConsent(ctx, consentOrRequest(ctx, toUserId, caller.userId))
  // The second case covers both a refusal and a friend whose reach is "can_message"; only the
  // latter has no refusal text.
  const result =
    reach === 'ask' || reach === 'asked'
      ? { outcome: 'asked', message: 'Asked.' }
      : { outcome: 'refused', message: refusal ?? 'They already allow your AI.', final: true }
  caller.send({ type: 'ai-ask-result', toUserId, ...result })
}

/**
 * Handles one direction: what `userId` decided about `otherId`. Messages still waiting in that
 * consent go with it.
 */
export function followFriendship(ctx: Context, userId: string, otherId: string): void {
  if (!areFriends(ctx, userId, otherId) && consentOf(ctx, userId, otherId)) {
    consents(ctx).delete(consentKey(userId, otherId))
    pushList(ctx, userId, 'permissions')
  }
  // Sent in either case, since a new friendship adds a row to this list and an ended one removes
  // it.
  pushList(ctx, userId, 'reach')
}
