// How the run secret gets from one device to the other, past the service: typed as a code, or inside a QR.

import { isRecord, parseJson } from '../../json.ts'
import { b64u, fromB64 } from '../bytes.ts'
import { fromCrockford, inGroupsOfFour, plainCrockford, toCrockford } from '../crockford.ts'
import { ensure, orNull } from '../error.ts'
import { isSdIdShape, isSecretUserId } from '../ids.ts'
import { isCanonicalX25519Pub } from '../keys.ts'
import { APPROVAL_QR_TYPE, PAIR_QR_TYPE } from '../labels.ts'
import {
  KEY_BYTES,
  SECRET_APPROVAL_CODE_LEN,
  SECRET_APPROVAL_SECRET_BYTES,
  SECRET_LINK_SECRET_BYTES,
  SECRET_PAIR_SECRET_BYTES,
} from '../limits.ts'

/**
 * Creates the run secrets, writes them out for the other device and reads back what was typed or
 * scanned there. An approval QR holds the same code that a person could type, so both ways in end
 * at `parseApprovalCode`. A pairing QR carries its secret as base64url, next to a public key and a
 * ticket. The parsers give null for input that fails a check, so callers need no try block for bad
 * scans.
 */
const TYPED_CODE_MAX = 64
const APPROVAL_QR_VERSION = 1
const PAIR_QR_VERSION = 1
/**
 * Counts the keys that `buildPairQr` writes: t, v, u, sd, a, k and s. A field added there must be
 * counted here, or `parsePairQr` refuses each new QR.
 */
const PAIR_QR_KEYS = 7
const TICKET_PREFIX = 'p_'

export interface ApprovalQr {
  userId: string
  /** Of the new device. */
  sdId: string
  secret: Uint8Array
}

export interface PairQr {
  userId: string
  aSdId: string
  aPub: Uint8Array
  ticket: string
  secret: Uint8Array
}

const randomBytes = (count: number) => crypto.getRandomValues(new Uint8Array(count))

export const newApprovalSecret = (): Uint8Array => randomBytes(SECRET_APPROVAL_SECRET_BYTES)
export const newLinkSecret = (): Uint8Array => randomBytes(SECRET_LINK_SECRET_BYTES)
export const newPairSecret = (): Uint8Array => randomBytes(SECRET_PAIR_SECRET_BYTES)

export function encodeApprovalCode(secret: Uint8Array): string {
  // A secret of another size would not fit the fixed code length that `parseApprovalCode` insists
  // on.
  ensure(secret.length === SECRET_APPROVAL_SECRET_BYTES, 'bad-input', 'secret')
  return toCrockford(secret, SECRET_APPROVAL_CODE_LEN)
}

export const formatApprovalCode = inGroupsOfFour

export function parseApprovalCode(typed: unknown): Uint8Array | null {
  // The limit applies to the text as typed and keeps long input away from the conversion. The
  // exact length is tested afterwards, on the plain form.
  const plain = typeof typed === 'string' && typed.length <= TYPED_CODE_MAX ? plainCrockford(typed) : null
  return plain?.length === SECRET_APPROVAL_CODE_LEN ? fromCrockford(plain) : null
}

export const buildApprovalQr = (userId: string, sdId: string, secret: Uint8Array): string =>
  JSON.stringify({ t: APPROVAL_QR_TYPE, v: APPROVAL_QR_VERSION, u: userId, sd: sdId, c: encodeApprovalCode(secret) })

export function parseApprovalQr(raw: string): ApprovalQr | null {
  const qr = parseJson(raw)
  if (!isRecord(qr) || qr.t !== APPROVAL_QR_TYPE || qr.v !== APPROVAL_QR_VERSION) return null
  const secret = parseApprovalCode(qr.c)
  // The user id comes from the QR and is checked for its shape only; comparing it with an account
  // is up to the caller.
  return secret && isSecretUserId(qr.u) && isSdIdShape(qr.sd) ? { userId: qr.u, sdId: qr.sd, secret } : null
}

/** After its prefix come 16 bytes, as in a device id. */
export const isPairTicket = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(TICKET_PREFIX) && isSdIdShape(value.slice(TICKET_PREFIX.length))

export const buildPairQr = (userId: string, aSdId: string, aPub: Uint8Array, ticket: string, secret: Uint8Array) =>
  JSON.stringify({
    t: PAIR_QR_TYPE,
    v: PAIR_QR_VERSION,
    u: userId,
    sd: aSdId,
    a: b64u(aPub),
    k: ticket,
    s: b64u(secret),
  })

/** Null too for the QR of another account. */
export function parsePairQr(raw: string, userId: string): PairQr | null {
  const qr = parseJson(raw)
  if (!isRecord(qr) || qr.t !== PAIR_QR_TYPE || qr.v !== PAIR_QR_VERSION) return null
  // The key count refuses a QR with extra fields, which the checks of single fields would not
  // notice.
  if (Object.keys(qr).length !== PAIR_QR_KEYS || qr.u !== userId || !isSdIdShape(qr.sd) || !isPairTicket(qr.k))
    return null
  // `fromB64` throws on bad text or a wrong size, and `orNull` makes that a null like the other
  // refusals.
  const aPub = orNull(() => fromB64(qr.a, KEY_BYTES, 'aPub'))
  const secret = orNull(() => fromB64(qr.s, SECRET_PAIR_SECRET_BYTES, 'secret'))
  // Byte arrays are truthy whatever they hold, so the first two tests catch only failed decoding.
  return aPub && secret && isCanonicalX25519Pub(aPub) ? { userId, aSdId: qr.sd, aPub, ticket: qr.k, secret } : null
}
