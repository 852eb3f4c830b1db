// Reading a header without judging it, which needs no cryptography. Whoever trusts a header takes `decodeHeader`.

import { ensure } from '../error.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  NONCE_BYTES,
  SECRET_HEADER_V2_MAX_BYTES,
  SECRET_SDID_BYTES,
  SECRET_UUID_BYTES,
} from '../limits.ts'
import { Reader } from '../reader.ts'
import { ENVELOPE_V2_VERSION, ENVELOPE_VERSION, type MessageHeader, type MessageKind } from './types.ts'

/** In the order of their codes, which start at 1. */
export const KINDS: readonly MessageKind[] = ['send', 'edit', 'control']

export function rule(holds: unknown, message: string): asserts holds {
  ensure(holds, 'bad-envelope', message)
}

export const isVersion = (version: number) => version === ENVELOPE_VERSION || version === ENVELOPE_V2_VERSION

/**
 * Looks at the first byte alone and checks nothing else. An empty array gives undefined there and
 * so counts as not version 2.
 */
export const isV2Header = (bytes: Uint8Array): boolean => bytes[0] === ENVELOPE_V2_VERSION

function kindFromCode(code: number): MessageKind {
  // Code 1 reads index 0, 'send'. Code 0 reads index -1 and code 4 reads index 3, both undefined,
  // so the rule below refuses them.
  const kind = KINDS[code - 1]
  rule(kind, 'kind')
  return kind
}

/**
 * Property order is wire order, since each call moves the reader on. Reordering these lines would
 * change the format.
 */
const readIdentity = (reader: Reader, hasHead: boolean) => ({
  aikPub: reader.b64(KEY_BYTES),
  epoch: reader.u32(),
  ...(hasHead && { head: reader.b64(HASH_BYTES) }),
})

export function readHeaderFields(bytes: Uint8Array): MessageHeader {
  // The version is not known yet, so the version 2 limit applies to both. The tighter limit for
  // version 1 comes when decodeHeader encodes the header again.
  rule(bytes.length <= SECRET_HEADER_V2_MAX_BYTES, 'too large')
  const reader = new Reader(bytes, 'bad-envelope')
  rule(isVersion(reader.u8()), 'version')
  const isV2 = isV2Header(bytes)
  // The literal is evaluated from top to bottom, and that order is the byte order that
  // encodeHeader writes. In the audience, the count byte is read as the first argument, before the
  // ids.
  const header: MessageHeader = {
    ...(isV2 && { version: ENVELOPE_V2_VERSION }),
    kind: kindFromCode(reader.u8()),
    uuid: reader.b64(SECRET_UUID_BYTES),
    editSeq: reader.u32(),
    sentAt: reader.u64(),
    from: { userId: reader.str(), sdId: reader.b64(SECRET_SDID_BYTES), ...readIdentity(reader, isV2) },
    to: { userId: reader.str(), ...readIdentity(reader, isV2) },
    audience: reader.list(reader.u8(), () => reader.b64(SECRET_SDID_BYTES)),
    nonce: reader.b64(NONCE_BYTES),
    keyCommit: reader.b64(HASH_BYTES),
  }
  reader.end()
  return header
}

/** Names one version of one message. */
export const versionKey = ({ from, uuid, editSeq }: MessageHeader): string => `${from.userId}\0${uuid}\0${editSeq}`
