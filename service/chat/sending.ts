// Sending, in any kind of conversation: recognise a repeat, find the seat, check the content, post it.

import type { Context } from '../core/context.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { claimAttachments } from '../media/attaching.ts'
import { type Content, contentOf, type Draft } from './content.ts'
import { type Address, botMark, messageFor, othersAt, type Seat, seatOf, tellAll } from './kinds.ts'
import { addMessage, findMessage, type Message, placeOf } from './messages.ts'
import { nonceMemory } from './nonces.ts'
import { setListed } from './sides.ts'

const sends = nonceMemory<{ id: string; convoId: string }>('send-nonces')

const nonceKey = ({ kind }: Address, clientNonce: string) => kind.refPrefix + clientNonce

/** Returns the message as it is stored afterwards. */
export function post(ctx: Context, seat: Seat, content: Content, clientNonce?: string): Message {
  const { kind, threadKey, userId, convoId } = seat
  const message = addMessage(ctx, threadKey, { ...content, fromUserId: userId, fromKind: botMark(seat), clientNonce })
  if (clientNonce) sends.remember(ctx, userId, nonceKey(seat, clientNonce), { id: message.id, convoId })
  // A channel is listed by its community.
  if (kind.name !== 'channel') for (const reader of kind.audienceOf(ctx, seat)) setListed(ctx, reader, true)
  tellAll(ctx, seat, (receiver) => kind.frames.message(receiver, { message: messageFor(ctx, receiver, message) }))
  kind.afterPost?.(ctx, seat)
  return findMessage(ctx, threadKey, message.id) ?? message
}

/** Answers a send that was already stored, to the asking socket alone. False when the nonce is new. */
function echoAgain(ctx: Context, caller: Caller, asked: Address, clientNonce: string): boolean {
  const sent = sends.recall(ctx, caller.userId, nonceKey(asked, clientNonce))
  if (!sent) return false
  const sentTo = { ...asked, convoId: sent.convoId }
  const seat = seatOf(ctx, sentTo)
  const author = seat ?? sentTo
  const { frames } = author.kind
  const { threadKey, ts } = placeOf(sent.id)
  const stored = findMessage(ctx, threadKey, sent.id)
  // If the message was deleted since, an empty echo stops the sender's retries, and the deletion removes its row.
  // Someone who can't read there any more gets only their own words, without the quote and the reactions.
  const message = (seat && stored) ?? {
    id: sent.id,
    ts,
    fromUserId: caller.userId,
    body: stored?.body ?? '',
    clientNonce,
  }
  caller.send(frames.message(author, { message: messageFor(ctx, author, message) }))
  if (!stored) caller.send(frames.deleted(author, { messageId: sent.id }))
  return true
}

export function send(ctx: Context, caller: Caller, to: Address, draft: Draft): void {
  const { clientNonce } = draft
  const reject = (reason: string) => caller.send(to.kind.frames.rejected(to, { clientNonce, reason }))
  if (clientNonce && echoAgain(ctx, caller, to, clientNonce)) return
  const seat = seatOf(ctx, to)
  const checked = seat && contentOf(ctx, seat, draft)
  if (!seat || !checked) reject(to.kind.noSeatReason)
  else if (checked.ok) claimAttachments(ctx, seat, post(ctx, seat, checked.content, clientNonce), draft)
  else reject(checked.reason)
}

export function relayTyping(ctx: Context, to: Address, isTyping: boolean): void {
  const seat = seatOf(ctx, to)
  if (!seat?.rights.includes('post')) return
  for (const other of othersAt(ctx, seat)) {
    sendTo(
      ctx,
      other.userId,
      to.kind.frames.typing(other, { fromUserId: to.userId, fromKind: botMark(seat), isTyping }),
    )
  }
}
