// Sending and editing. Each claimed device of the two gets a frame of its own, with its own wrap.
import type { ClientFrameOf, ServerFrame } from '../../../shared/frames/index.ts'
import { envelopeDigest } from '../../../shared/secret/message/signature.ts'
import { locate, type Seat } from '../../chat/kinds.ts'
import { addMessage, findMessage, placeOf, updateMessage } from '../../chat/messages.ts'
import { id } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import { type Caller, callersOf } from '../../core/peers.ts'
import { markDelivered } from '../../dms/dms.ts'
import type { Frozen } from '../../store/frozen.ts'
import { storedTable } from '../../store/table.ts'
import { SEALED } from '../checks.ts'
import { claimOf } from '../devices.ts'
import { secretTextOn } from '../switches.ts'
import { type Envelope, envelopeFor, envelopeOf, rowFor, storeEnvelope } from './envelopes.ts'
import { type Refusal, readSealed, refusalOf } from './judge.ts'
import { missedMessages, secretMessages, secretSeatBetween } from './threads.ts'

type Send = Omit<ClientFrameOf<'secret-dm-send'>, 'type'>
type Edit = Omit<ClientFrameOf<'secret-dm-edit'>, 'type'>

/** By author and uuid. It outlives edits and the deletion, so that a repeat never makes a second row. */
const firstSends = storedTable<{ messageId: string; digest: string }>('secret-first-sends')

/**
 * The audience holds both seats, so the author's own devices, the sending one included, get the
 * frame too. A connection without a claim is remembered instead, and sendThreadsIfMissed later
 * sends it the thread summaries.
 */
function tellDevices(ctx: Context, seat: Seat, frameFor: (reader: Caller, viewer: Seat) => Frozen<ServerFrame>) {
  for (const viewer of secretMessages.audienceOf(ctx, seat)) {
    for (const reader of callersOf(ctx, viewer.userId)) {
      if (claimOf(reader)) reader.send(frameFor(reader, viewer))
      else missedMessages.add(reader)
    }
  }
}

/** If the message was deleted since, the echo stops the sender's retries, and the deletion removes its row. */
function echoAgain(ctx: Context, caller: Caller, seat: Seat, messageId: string, sent: Envelope, clientNonce: string) {
  // Three cases meet here. An unchanged message is echoed as it was, an edited one with its newer
  // stored envelope, and a deleted one with the envelope of this retry, as no stored one is left.
  const stored = findMessage(ctx, seat.threadKey, messageId)
  // For a deleted message the row is rebuilt from what is still known: the id, which also yields
  // the time, and the caller, who must be the author because firstSends is keyed by account.
  const message = stored ?? { id: messageId, ts: placeOf(messageId).ts, fromUserId: caller.userId, body: '' }
  const envelope = envelopeFor(caller, envelopeOf(ctx, messageId) ?? sent)
  // The nonce of this try replaces the stored one, so that the client can match the echo to the
  // send it is waiting for.
  caller.send({ type: 'dm', message: rowFor(ctx, seat, { ...message, clientNonce }, envelope) })
  if (!stored) caller.send({ type: 'dm-deleted', messageId })
}

/**
 * The row's body stays empty, as the content is only in the envelope, stored under the id that
 * addMessage gives. Each device then gets a row built for its side of the thread and an envelope
 * cut to its own wrap.
 */
function post(ctx: Context, seat: Seat, envelope: Envelope, clientNonce: string): string {
  // Gives true for a control message and undefined, not false, for others.
  const silent = envelope.kind === 'control' || undefined
  const message = addMessage(ctx, seat.threadKey, { fromUserId: seat.userId, body: '', clientNonce, silent })
  storeEnvelope(ctx, message.id, envelope)
  tellDevices(ctx, seat, (reader, viewer) => ({
    type: 'dm',
    message: rowFor(ctx, viewer, message, envelopeFor(reader, envelope)),
  }))
  // Delivery is marked on the other person's seat, hence the swapped ids, and only if at least one
  // of their connections has a claim. A connection without one was sent no message.
  if (callersOf(ctx, seat.convoId).some(claimOf)) markDelivered(ctx, secretSeatBetween(seat.convoId, seat.userId))
  return message.id
}

/**
 * Runs from cheap to costly: switch and claim, friendship, header, repeat, then rosters and
 * signature. A refusal on the way stores nothing.
 */
function send(ctx: Context, caller: Caller, frame: Send) {
  const { toUserId, clientNonce } = frame
  const reject = (reason: Refusal) => caller.send({ type: 'dm-rejected', toUserId, clientNonce, reason })
  if (!secretTextOn(ctx) || !claimOf(caller)) return reject('secret-unavailable')
  const seat = secretMessages.seatAt(ctx, caller.userId, toUserId)
  if (!seat) return reject('not-friends')
  const sealed = readSealed(caller, frame)
  // Edits have a frame of their own, which ties them to a stored message. The recipient in the
  // header must be the one in the frame, because the seat was found from the frame.
  if (!sealed || sealed.header.kind === 'edit' || sealed.header.to.userId !== toUserId) return reject('invalid')

  // Before the rosters are compared: they may have moved since the first try landed.
  const { envelope } = sealed
  // The account is part of the key, so two authors who use the same uuid don't collide.
  const key = `${caller.userId}:${envelope.uuid}`
  const digest = envelopeDigest(envelope)
  const first = firstSends(ctx).get(key)
  // The same uuid with the same digest is a retry and gets its echo. The same uuid with other
  // content is "invalid", without a look at the rosters.
  if (first?.digest === digest) return echoAgain(ctx, caller, seat, first.messageId, envelope, clientNonce)
  const refusal = first ? 'invalid' : refusalOf(ctx, caller, seat, sealed)
  if (refusal) return reject(refusal)
  // Recorded only after the message is posted. A send refused as "secret-held" leaves no entry, so
  // the client can seal it again for the new heads under the same uuid.
  firstSends(ctx).set(key, { messageId: post(ctx, seat, envelope, clientNonce), digest })
}

/**
 * Replaces the stored envelope and keeps the message id. The new envelope passes the same
 * refusalOf as a first send, so it must be sealed for the present devices, not for those of the
 * original.
 */
function edit(ctx: Context, caller: Caller, frame: Edit) {
  const { messageId } = frame
  const found = locate(ctx, secretMessages, caller.userId, messageId)
  const ref = found ? secretMessages.refPrefix + found.seat.convoId : ''
  const reject = (reason: string) => caller.send({ type: 'message-edit-rejected', ref, messageId, reason })
  const stored = envelopeOf(ctx, messageId)
  if (!secretTextOn(ctx) || !claimOf(caller)) return reject('secret-unavailable')
  // A message that isn't found and one by someone else get the same answer. After this line both
  // found and stored are known to exist.
  if (found?.message.fromUserId !== caller.userId || !stored) return reject('not-found')
  const sealed = readSealed(caller, frame)
  // The uuid ties the signed edit to its message, so an edit sealed for one can't be applied to
  // another. Control messages can't be edited.
  if (sealed?.header.kind !== 'edit' || sealed.header.uuid !== stored.uuid || stored.kind === 'control') {
    return reject('invalid')
  }

  const { seat, message } = found
  const edited = (reader: Caller, envelope: Envelope, editedAt: number) =>
    ({
      type: 'dm-edited',
      messageId,
      fromUserId: caller.userId,
      body: '',
      editedAt,
      envelope: envelopeFor(reader, envelope),
    }) as const
  const { envelope } = sealed
  const lastAt = message.editedAt ?? message.ts
  // Must come before the editSeq test, which would call a repeat of the last edit stale. With
  // version 2 stored, the same 2 is echoed to the caller alone, another 2 is "stale", and a 3 goes
  // on to refusalOf.
  if (envelopeDigest(envelope) === envelopeDigest(stored)) return caller.send(edited(caller, stored, lastAt))
  const refusal = envelope.editSeq > stored.editSeq ? refusalOf(ctx, caller, seat, sealed) : 'stale'
  if (refusal) return reject(refusal)
  // Edit times strictly grow even if the clock stands still or runs back: with the last change at
  // 1000 and the clock at 1000, this edit gets 1001.
  const editedAt = Math.max(ctx.clock.now(), lastAt + 1)
  updateMessage(ctx, messageId, { editedAt })
  storeEnvelope(ctx, messageId, envelope)
  tellDevices(ctx, seat, (reader) => edited(reader, envelope, editedAt))
}

export const SENDING_FRAMES = [
  on('secret-dm-send', { toUserId: id, clientNonce: id, ...SEALED }, send),
  on('secret-dm-edit', { messageId: id, ...SEALED }, edit),
]
