// From what a client sent to what is stored. Nothing here changes the store.
import { DICE_MAX, type DiceResult, diceKindOf } from '../../shared/emoji/dice.ts'
import type { ForwardSource, MentionEntry, SendFields } from '../../shared/frames/index.ts'
import { accountOf, handleOf } from '../accounts/accounts.ts'
import { bots } from '../bots/records.ts'
import type { Context } from '../core/context.ts'
import { botMark, type Found, locateByRef, type Seat } from './kinds.ts'
import { faultOf, findMessage, type Message, realMentions } from './messages.ts'

export type Draft = Pick<SendFields, 'body' | 'clientNonce' | 'mentions' | 'replyToId' | 'forwardOf'>

export type Content = Pick<Message, 'body' | 'mentions' | 'replyTo' | 'forwardedFrom' | 'dice' | 'interaction'>

type Checked = { ok: true; content: Content } | { ok: false; reason: string }

export const unlessEmpty = <Item>(list: Item[]): Item[] | undefined => (list.length > 0 ? list : undefined)

export function mentionsIn(ctx: Context, seat: Seat, body: string, claimed: readonly MentionEntry[] = []) {
  if (claimed.length === 0) return []
  const readers = seat.kind.audienceOf(ctx, seat).map((reader) => ({ userId: reader.userId, kind: botMark(reader) }))
  return realMentions(claimed, body, readers)
}

function rollFor(ctx: Context, body: string): DiceResult | undefined {
  const kind = diceKindOf(body)
  return kind && { kind, value: 1 + Math.floor(ctx.random() * DICE_MAX[kind]) }
}

function written(ctx: Context, seat: Seat, { body, mentions, replyToId = '' }: Draft): Checked {
  const reason = faultOf(body)
  if (reason) return { ok: false, reason }
  const original = findMessage(ctx, seat.threadKey, replyToId)
  const content: Content = {
    body,
    mentions: unlessEmpty(mentionsIn(ctx, seat, body, mentions)),
    replyTo: original && { id: original.id, fromUserId: original.fromUserId, fromKind: original.fromKind },
    dice: rollFor(ctx, body),
  }
  return { ok: true, content }
}

function authorOf(ctx: Context, { fromUserId, fromKind }: Message): ForwardSource {
  if (fromKind === 'bot') return { authorName: bots(ctx).get(fromUserId)?.name ?? 'Deleted bot', authorKind: 'bot' }
  const author = accountOf(ctx, fromUserId)
  return { authorName: author.displayName, authorHandle: handleOf(author) }
}

/** A forward of a forward names the first author. */
const originOf = (ctx: Context, { seat, message }: Found): ForwardSource =>
  message.forwardedFrom ?? { ...authorOf(ctx, message), ...seat.kind.sourceOf(ctx, seat) }

/** The words are the stored ones, whatever the client sent. They mention nobody, and a roll can't be passed on. */
function forwarded(ctx: Context, source: Found | undefined): Checked {
  if (!source || source.message.dice) return { ok: false, reason: 'forward-unavailable' }
  return { ok: true, content: { body: source.message.body, forwardedFrom: originOf(ctx, source) } }
}

export function contentOf(ctx: Context, seat: Seat, draft: Draft): Checked {
  if (!seat.rights.includes('post')) return { ok: false, reason: 'no-permission' }
  return draft.forwardOf ? forwarded(ctx, locateByRef(ctx, seat.userId, draft.forwardOf)) : written(ctx, seat, draft)
}
