// version | kind | uuid | editSeq | sentAt | from (userId, sdId, aikPub, epoch, head*) | to (userId, aikPub, epoch,
// head*) | count | audience | nonce | keyCommit                                                  (* version 2 only)

import {
  allDistinct,
  bytesEqual,
  canonicalBytes,
  compareBytes,
  concat,
  fromB64,
  isWhole,
  lp,
  u8,
  u32be,
  u64be,
  uuidBytes,
} from '../bytes.ts'
import { epochOk, isSecretUserId } from '../ids.ts'
import { isAcceptableSigningPub } from '../keys.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  NONCE_BYTES,
  SECRET_AUDIENCE_MAX,
  SECRET_HEADER_MAX_BYTES,
  SECRET_HEADER_V2_MAX_BYTES,
  SECRET_SDID_BYTES,
  U32_MAX,
} from '../limits.ts'
import { isV2Header, isVersion, KINDS, readHeaderFields, rule } from './header-fields.ts'
import {
  ENVELOPE_V2_VERSION,
  ENVELOPE_VERSION,
  type EnvelopeVersion,
  type HeaderParty,
  type MessageHeader,
} from './types.ts'

export { isV2Header } from './header-fields.ts'

/**
 * Headers read from version 1 bytes carry no version field, so its absence stands for version 1.
 */
export const headerVersion = (header: MessageHeader): EnvelopeVersion => header.version ?? ENVELOPE_VERSION

/**
 * Holds the rules that concern field values and their combinations. Lengths of binary fields are
 * checked later, where each is turned into bytes.
 */
function checkFields({ kind, editSeq, from, to }: MessageHeader, version: number): void {
  rule(isVersion(version), 'version')
  const hasHeads = version === ENVELOPE_V2_VERSION
  // Heads come in pairs: version 2 needs both and version 1 allows neither. The reader decides by
  // the version byte alone whether heads follow, so a half-filled pair could not be read back.
  rule(hasHeads === (from.head !== undefined) && hasHeads === (to.head !== undefined), 'head hashes vs version')
  rule(KINDS.includes(kind), 'kind')
  rule(isWhole(editSeq, 0, U32_MAX), 'editSeq')
  // An edit counts from 1, while 'send' and 'control' stay at 0. So 'send' with editSeq 1 fails,
  // and so does 'edit' with 0.
  rule((kind === 'edit') === editSeq >= 1, 'editSeq/kind')
  rule(isSecretUserId(from.userId) && isSecretUserId(to.userId), 'userId')
  rule(from.userId !== to.userId, 'to self')
  rule(epochOk(from.epoch) && epochOk(to.epoch), 'epoch')
}

/**
 * The ids are sorted by their bytes, so the caller's order does not matter when writing. It does
 * when reading: bytes that list b before a are encoded again as a, b, and decodeHeader refuses
 * them as not canonical.
 */
function audienceBytes({ audience, from }: MessageHeader): Uint8Array {
  const ids = audience.map((sdId) => fromB64(sdId, SECRET_SDID_BYTES, 'audience'))
  rule(isWhole(ids.length, 1, SECRET_AUDIENCE_MAX), 'audience size')
  rule(allDistinct(audience), 'audience dup')
  rule(audience.includes(from.sdId), 'sender not in audience')
  return concat(u8(ids.length), ...ids.sort(compareBytes))
}

function identityBytes({ aikPub, epoch, head }: HeaderParty, side: 'from' | 'to'): Uint8Array {
  const aik = fromB64(aikPub, KEY_BYTES, `${side}AikPub`)
  rule(isAcceptableSigningPub(aik), `${side}AikPub not acceptable`)
  // A missing head adds no bytes and no marker, because the version byte already tells the reader
  // whether to expect one.
  return concat(aik, u32be(epoch), head === undefined ? new Uint8Array() : fromB64(head, HASH_BYTES, `${side}Head`))
}

export function encodeHeader(header: MessageHeader): Uint8Array {
  const { kind, editSeq, sentAt, from, to } = header
  const version = headerVersion(header)
  checkFields(header, version)
  const uuid = uuidBytes(header.uuid)
  const sender = fromB64(from.sdId, SECRET_SDID_BYTES, 'fromSdId')
  const audience = audienceBytes(header)
  // The order must match readHeaderFields step by step. The kind is written as its index plus 1,
  // so 'edit' at index 1 becomes 2 and is read back through KINDS[2 - 1].
  const bytes = concat(
    concat(u8(version), u8(KINDS.indexOf(kind) + 1), uuid, u32be(editSeq), u64be(sentAt)),
    concat(lp(from.userId), sender, identityBytes(from, 'from')),
    concat(lp(to.userId), identityBytes(to, 'to')),
    audience,
    fromB64(header.nonce, NONCE_BYTES, 'nonce'),
    fromB64(header.keyCommit, HASH_BYTES, 'keyCommit'),
  )
  rule(bytes.length <= (isV2Header(bytes) ? SECRET_HEADER_V2_MAX_BYTES : SECRET_HEADER_MAX_BYTES), 'too large')
  return bytes
}

/** Encodes what it read again, so exactly one byte string stands for a header and its signature fits no other. */
export function decodeHeader(bytes: Uint8Array): MessageHeader {
  // Reading checks only the layout. The rules on values, such as distinct audience ids and
  // acceptable keys, run inside encodeHeader below, so a header must not be used before that line
  // has passed.
  const header = readHeaderFields(bytes)
  rule(bytesEqual(encodeHeader(header), bytes), 'not canonical')
  return header
}

/** A signature is verified over the returned `bytes`. */
export function decodeHeaderB64(text: unknown): { header: MessageHeader; bytes: Uint8Array } {
  rule(typeof text === 'string', 'header')
  const bytes = canonicalBytes(text, 'bad-envelope', 'header is not base64url', 'header not canonical base64url')
  return { header: decodeHeader(bytes), bytes }
}
