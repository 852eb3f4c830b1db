// The frames that secret and plain threads share, and the long ciphertexts that pages leave out. Sealed rows go only to
// a claimed connection. The others need no claim: a client replays them right after "auth-ok".
import { changesIn } from '../../chat/changing.ts'
import { PAGE, PIN, REACT } from '../../chat/checks.ts'
import { type Address, locate } from '../../chat/kinds.ts'
import { findMessage, placeOf } from '../../chat/messages.ts'
import { markRead, sendHistory } from '../../chat/reading.ts'
import { relayTyping } from '../../chat/sending.ts'
import { flag, id, time } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { insteadWhen, on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { count } from '../checks.ts'
import { claimOf } from '../devices.ts'
import { deleteEnvelope, envelopeOf, pageRowFor } from './envelopes.ts'
import { isSecretMessageId, secretMessages } from './threads.ts'

/**
 * The shared handlers for changes, bound to the secret kind, so that they look for messages in
 * secret threads.
 */
const { remove, react, pin } = changesIn(secretMessages)

const at = ({ userId }: Caller, friendId: string): Address => ({ kind: secretMessages, userId, convoId: friendId })

/**
 * The shared removal may leave the message where it was, so the envelope goes only once the
 * message can't be found. Otherwise a message that stays would lose its ciphertext. The thread key
 * is read from the id, which works after the row is gone too.
 */
function removeWithEnvelope(ctx: Context, caller: Caller, { messageId }: { messageId: string }) {
  remove(ctx, caller, { messageId })
  if (!findMessage(ctx, placeOf(messageId).threadKey, messageId)) deleteEnvelope(ctx, messageId)
}

/**
 * A message outside the caller's threads gets the same "gone" as one that doesn't exist, so the
 * answer doesn't tell them apart.
 */
function sendCiphertext(ctx: Context, caller: Caller, { messageId, editSeq }: { messageId: string; editSeq: number }) {
  const refuse = (reason: string) => caller.send({ type: 'secret-ct-refused', messageId, reason })
  if (!claimOf(caller)) return refuse('not-claimed')
  const envelope = locate(ctx, secretMessages, caller.userId, messageId) && envelopeOf(ctx, messageId)
  if (!envelope) return refuse('gone')
  // The client names the version whose ciphertext it lacks. If it asks for 2 and the stored
  // envelope is at 3, sending the bytes would pair them with the wrong header.
  if (envelope.editSeq !== editSeq) return refuse('stale')
  caller.send({ type: 'secret-ct', messageId, editSeq, ct: envelope.ct })
}

/**
 * History, reading and typing frames are told from their plain namesakes by the secret flag.
 * Deleting, reacting and pinning carry only a message id, so there the id itself decides.
 */
export const READING_FRAMES = [
  on('secret-ct-req', { messageId: id, editSeq: count }, sendCiphertext),
  ...insteadWhen(
    ({ secret }) => secret === true,
    [
      on('dm-history-req', { withUserId: id, ...PAGE }, (ctx, caller, frame) => {
        // Without a claim there is no answer at all. With one, pageRowFor builds each row for this
        // caller.
        if (!claimOf(caller)) return
        const address = at(caller, frame.withUserId)
        sendHistory(ctx, caller, address, frame, (message) => pageRowFor(ctx, caller, address, message))
      }),
      on('dm-read', { withUserId: id, upToTs: time }, (ctx, caller, { withUserId, upToTs }) =>
        markRead(ctx, at(caller, withUserId), upToTs),
      ),
      on('dm-typing', { toUserId: id, isTyping: flag }, (ctx, caller, { toUserId, isTyping }) => {
        // Typing from a connection without a claim is dropped silently.
        if (claimOf(caller)) relayTyping(ctx, at(caller, toUserId), isTyping)
      }),
    ],
  ),
  ...insteadWhen(
    ({ messageId }) => isSecretMessageId(messageId),
    [on('dm-delete', { messageId: id }, removeWithEnvelope), on('dm-react', REACT, react), on('dm-pin', PIN, pin)],
  ),
]
