// version | flags | text | reply (author, uuid)? | forwarded-from name?     Version and kind are the header's.

import { bytesEqual, concat, fromB64, lp, lp4, roundTrips, u8 } from '../bytes.ts'
import { ensure } from '../error.ts'
import { isSecretUserId } from '../ids.ts'
import {
  SECRET_FORWARD_NAME_MAX,
  SECRET_PAYLOAD_MAX_BYTES,
  SECRET_PAYLOAD_V2_MAX_BYTES,
  SECRET_TEXT_MAX,
  SECRET_TEXT_V2_MAX,
  SECRET_UUID_BYTES,
} from '../limits.ts'
import { Reader } from '../reader.ts'
import { ENVELOPE_V2_VERSION, type EnvelopeVersion, type MessageKind, type MessagePayload } from './types.ts'

/**
 * Each flag is a bit of its own. A reply that may be forwarded out has 1 | 4 = 5.
 */
const FLAG_REPLY = 1
const FLAG_FORWARDED = 2
const FLAG_ALLOW_OUT = 4

const LIMITS = {
  1: { text: SECRET_TEXT_MAX, bytes: SECRET_PAYLOAD_MAX_BYTES },
  2: { text: SECRET_TEXT_V2_MAX, bytes: SECRET_PAYLOAD_V2_MAX_BYTES },
} as const

/**
 * The limit counts UTF-16 units, not bytes, so the byte limit on the whole payload is needed as
 * well. Text of blanks alone fails, and so does text that would change on its way through UTF-8.
 */
const isWords = (text: unknown, max: number) =>
  typeof text === 'string' && text.length <= max && text.trim() !== '' && roundTrips(text)

const textOk = (text: unknown, kind: MessageKind, version: EnvelopeVersion): boolean =>
  kind === 'control' ? text === '' : isWords(text, LIMITS[version].text)

function replyBytes({ fromUserId, uuid }: NonNullable<MessagePayload['replyTo']>): Uint8Array {
  ensure(isSecretUserId(fromUserId), 'bad-envelope', 'replyTo')
  return concat(lp(fromUserId), fromB64(uuid, SECRET_UUID_BYTES, 'replyTo'))
}

function forwardedBytes(name: string): Uint8Array {
  ensure(isWords(name, SECRET_FORWARD_NAME_MAX), 'bad-envelope', 'forwardedFrom')
  return lp(name)
}

/**
 * The optional parts have no markers of their own. The flags byte is built from the same
 * conditions that decide whether they are written, and the two must stay in step.
 */
export function encodePayload(payload: MessagePayload, kind: MessageKind, version: EnvelopeVersion): Uint8Array {
  const { text, allowForwardOut, replyTo, forwardedFrom } = payload
  const isForwarded = forwardedFrom !== undefined
  ensure(textOk(text, kind, version), 'bad-envelope', 'text')
  ensure(typeof allowForwardOut === 'boolean', 'bad-envelope', 'allowOut')
  // The text of a control message is already held to be empty by textOk. This shuts out the two
  // other ways to carry content.
  ensure(kind !== 'control' || !(replyTo || isForwarded), 'bad-envelope', 'control carries content')
  const bytes = concat(
    u8(version),
    u8((replyTo ? FLAG_REPLY : 0) | (isForwarded ? FLAG_FORWARDED : 0) | (allowForwardOut ? FLAG_ALLOW_OUT : 0)),
    version === ENVELOPE_V2_VERSION ? lp4(text) : lp(text),
    replyTo ? replyBytes(replyTo) : new Uint8Array(),
    isForwarded ? forwardedBytes(forwardedFrom) : new Uint8Array(),
  )
  ensure(bytes.length <= LIMITS[version].bytes, 'bad-envelope', 'too large')
  return bytes
}

export function decodePayload(bytes: Uint8Array, kind: MessageKind, version: EnvelopeVersion): MessagePayload {
  ensure(bytes.length <= LIMITS[version].bytes, 'bad-envelope', 'too large')
  const reader = new Reader(bytes, 'bad-envelope')
  ensure(reader.u8() === version, 'bad-envelope', 'version')
  const flags = reader.u8()
  // Bits outside the three known ones are refused, so 8 fails. Ignoring them would let a reader
  // drop a part it does not understand.
  ensure((flags & ~(FLAG_REPLY | FLAG_FORWARDED | FLAG_ALLOW_OUT)) === 0, 'bad-envelope', 'flags')
  const has = (flag: number) => (flags & flag) !== 0
  // The reader moves on with every call, so text, reply and name must be read in the order they
  // were written. A flag that is not set leaves its property out entirely, not set to undefined.
  const payload = {
    text: version === ENVELOPE_V2_VERSION ? reader.str4() : reader.str(),
    allowForwardOut: has(FLAG_ALLOW_OUT),
    ...(has(FLAG_REPLY) && { replyTo: { fromUserId: reader.str(), uuid: reader.b64(SECRET_UUID_BYTES) } }),
    ...(has(FLAG_FORWARDED) && { forwardedFrom: reader.str() }),
  }
  reader.end()
  // Encoding again applies the writer's rules to what was read, such as the text limit or the
  // empty text of a control message. It also leaves one byte form for each payload.
  ensure(bytesEqual(encodePayload(payload, kind, version), bytes), 'bad-envelope', 'not canonical')
  return payload
}
