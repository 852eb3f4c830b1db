// What the controls of every kind of conversation are made of.

import type { ChatMessage } from '../../../shared/frames/index.ts'
import { contentOf, type Draft } from '../../chat/content.ts'
import { type Address, messageFor, refOf, type Seat, seatOf } from '../../chat/kinds.ts'
import { messagesOf } from '../../chat/messages.ts'
import { post } from '../../chat/sending.ts'
import type { Context } from '../../core/context.ts'
import type { Attached } from '../../media/attaching.ts'
import { asSent } from './as-sent.ts'

/**
 * `body` is a parameter of its own in the controls, and the fields of `Attached` can't be given
 * through this type.
 */
export type Extra = Omit<Draft, 'body' | keyof Attached>

/** Throws where a client's send would be refused. */
export function postAt(ctx: Context, at: Address, draft: Draft): ChatMessage {
  const seat = seatOf(ctx, at)
  if (!seat) throw new Error(`${at.userId} has no seat in ${refOf(at)}`)
  // Comes before `post`, so refused content throws with nothing sent.
  const checked = contentOf(ctx, seat, draft)
  if (!checked.ok) throw new Error(`refused as ${checked.reason}`)
  // The nonce is taken from the draft, separately from the checked content. The result is a copy
  // of the message as the sender's seat sees it.
  return asSent<ChatMessage>(messageFor(ctx, seat, post(ctx, seat, checked.content, draft.clientNonce)))
}

/**
 * Sends in order, counting from 1: a count of 3 gives "message 1" to "message 3". The first
 * refusal ends the run.
 */
export const postManyAt = (ctx: Context, at: Address, count: number, bodyOf = (n: number) => `message ${n}`) =>
  Array.from({ length: count }, (_, index) => postAt(ctx, at, { body: bodyOf(index + 1) }))

export const threadAt = (ctx: Context, seat: Seat): ChatMessage[] =>
  asSent<ChatMessage[]>(messagesOf(ctx, seat.threadKey).map((message) => messageFor(ctx, seat, message)))
