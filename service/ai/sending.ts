// What a token writes goes out at once, or waits as a draft. Consent and the place's rules are checked both times.
import type { AiDraftTarget, AiPlaceRef } from '../../shared/frames/index.ts'
import { accountOf } from '../accounts/accounts.ts'
import { faultOf } from '../chat/messages.ts'
import { post } from '../chat/sending.ts'
import { type Context, newId } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { logActivity } from './activity.ts'
import { dmRefusal, type Outcome, refused, sendOrHold } from './consent.ts'
import { withdrawHeld } from './held.ts'
import { type Place, placeAt } from './places.ts'
import { pushList, sendList } from './pushes.ts'
import { consentsAskedBy, drafts, draftsOf, type Token, type Words } from './records.ts'

/**
 * Counted over all tokens of one owner.
 */
const MAX_DRAFTS = 50

const BODY_FAULTS = { empty: 'The message is empty.', 'too-long': 'The message is too long.' }

/**
 * Without a place the person can't post there either; with one, only AIs are kept out.
 */
const placeRefusal = (place?: Place) => (place ? 'That place doesn’t allow members’ AIs.' : 'You can’t post there.')

/**
 * Makes the checks of a real sending without sending or saving anything. A friend who hasn't been
 * asked yet is no refusal, so a draft to them is possible.
 */
function refusalAt(ctx: Context, userId: string, target: AiDraftTarget) {
  if (target.kind === 'dm') return dmRefusal(ctx, userId, target.userId)
  const place = placeAt(ctx, userId, target)
  return place?.allowsAi ? undefined : placeRefusal(place)
}

const nameOf = (ctx: Context, userId: string, target: AiDraftTarget) =>
  target.kind === 'dm' ? accountOf(ctx, target.userId).displayName : placeAt(ctx, userId, target)?.name

function postAt(ctx: Context, userId: string, ref: AiPlaceRef, { body, tokenName }: Words): Outcome {
  const place = placeAt(ctx, userId, ref)
  if (!place?.allowsAi) return refused(placeRefusal(place))
  post(ctx, place.seat, { body, ai: { tokenName } })
  return { outcome: 'sent', message: 'Posted, marked as sent by AI.' }
}

/**
 * Both a direct message and an approved draft pass through here, so consent and the place's rules
 * are looked up at the moment of sending, however old the draft is.
 */
function sendNow(ctx: Context, userId: string, target: AiDraftTarget, words: Words): Outcome {
  const result =
    target.kind === 'dm' ? sendOrHold(ctx, userId, target.userId, words) : postAt(ctx, userId, target, words)
  // Gives "dm-sent", "dm-held" or "posted". A refusal isn't logged.
  const kind = target.kind === 'dm' ? `dm-${result.outcome}` : 'posted'
  if (result.outcome !== 'refused') logActivity(ctx, { userId, ...words }, kind, nameOf(ctx, userId, target))
  return result
}

function addDraft(ctx: Context, userId: string, target: AiDraftTarget, { tokenId, tokenName, body }: Words) {
  const id = newId(ctx, 'd')
  drafts(ctx).set(id, { id, userId, target, tokenId, tokenName, body })
  pushList(ctx, userId, 'drafts')
}

/** What waits for a friend's consent waits for its owner first, unless they have sent it already. */
export function askOwnerFirst(ctx: Context, { id, userId }: Token): void {
  // The same test picks what is copied into drafts and what is withdrawn, so no message is lost or
  // kept twice. The copying has to come first, while the messages are still in the queue.
  const isMeant = ({ tokenId, isApproved }: Words) => tokenId === id && !isApproved
  for (const { toUserId, waiting } of consentsAskedBy(ctx, userId))
    for (const words of waiting.filter(isMeant)) addDraft(ctx, userId, { kind: 'dm', userId: toUserId }, words)
  withdrawHeld(ctx, userId, isMeant)
}

/** The caller has checked that the token was given this target. */
export function write(ctx: Context, token: Token, target: AiDraftTarget, body: string): Outcome {
  const { userId } = token
  const words = { tokenId: token.id, tokenName: token.name, body }
  const fault = faultOf(body)
  if (fault) return refused(BODY_FAULTS[fault])
  if (!token.askFirst) return sendNow(ctx, userId, target, words)

  // Checked now so that the tool hears of a refusal at once, instead of leaving its owner a draft
  // that can't be sent.
  const refusal = refusalAt(ctx, userId, target)
  if (refusal) return refused(refusal)
  // With 50 drafts waiting, the next is refused until one is sent or discarded.
  if (draftsOf(ctx, userId).length >= MAX_DRAFTS) return refused('Too many drafts are waiting for approval.')
  addDraft(ctx, userId, target, words)
  logActivity(ctx, { userId, ...words }, 'drafted', nameOf(ctx, userId, target))
  return { outcome: 'drafted', message: 'Nothing was sent: it waits as a draft until it is approved in the app.' }
}

/**
 * Looks only through the drafts of this person, so an id that belongs to somebody else matches
 * nothing. The list is pushed only if something was removed.
 */
export function dropDrafts(
  ctx: Context,
  userId: string,
  isMeant: (draft: { id: string; tokenId: string }) => boolean,
): void {
  const meant = draftsOf(ctx, userId).filter(isMeant)
  for (const { id } of meant) drafts(ctx).delete(id)
  if (meant.length > 0) pushList(ctx, userId, 'drafts')
}

export function sendDraft(ctx: Context, caller: Caller, { draftId }: { draftId: string }) {
  // Somebody else's draft gets the same answer as one that is gone: the caller's own list.
  const draft = drafts(ctx).get(draftId)
  // A repeated Send finds its draft gone.
  if (draft?.userId !== caller.userId) return sendList(ctx, caller, 'drafts')
  const { userId, target, tokenId, tokenName, body } = draft
  // `isApproved` stays with the words if they are now held for a friend, and keeps `askOwnerFirst`
  // from turning them into a draft again.
  const result = sendNow(ctx, userId, target, { tokenId, tokenName, body, isApproved: true })
  caller.send({ type: 'ai-draft-result', draftId, ...result })
  // After a refusal the draft stays, so its owner can try again or discard it. "held" removes it,
  // since the message now waits with the friend.
  if (result.outcome !== 'refused') dropDrafts(ctx, userId, ({ id }) => id === draftId)
}
