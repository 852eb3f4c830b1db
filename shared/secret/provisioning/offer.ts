// The approver's first frame in the code flow: version | aPub | aSdId | aEdPub | signature, and in version 2 a MAC
// that proves which code it read.

import { bytesEqual, concat, fromB64, lp, u8 } from '../bytes.ts'
import { orNull } from '../error.ts'
import { isSecretUserId } from '../ids.ts'
import { isAcceptableSigningPub, isCanonicalX25519Pub, sdIdOf } from '../keys.ts'
import { LABEL_OFFER_MAC_V2, LABEL_OFFER_SIG } from '../labels.ts'
import { HASH_BYTES, KEY_BYTES, SECRET_SDID_BYTES, SIG_BYTES } from '../limits.ts'
import { Reader } from '../reader.ts'
import { signCtx, verifyCtx } from '../signature.ts'
import { demand, frameB64, frameBytes, PROVISION_FRAME_V2, PROVISION_FRAME_VERSION } from './frame.ts'
import { macFromSecret } from './run-keys.ts'

/**
 * 1 + 32 + 16 + 32 + 64 = 145 bytes, the whole version-1 offer. Version 2 puts a 32-byte MAC
 * behind it, 177 in all.
 */
const OFFER_BYTES = 1 + KEY_BYTES + SECRET_SDID_BYTES + KEY_BYTES + SIG_BYTES

export interface Offer {
  aPub: Uint8Array
  aSdId: string
  aEdPub: Uint8Array
}

const idBytes = (aSdId: string) => fromB64(aSdId, SECRET_SDID_BYTES, 'aSdId')

/** The user id doesn't travel: each side puts in its own. */
const offerSigned = (userId: string, aPub: Uint8Array, sdId: Uint8Array) => concat(lp(userId), aPub, sdId)

/**
 * Covers the same fields as the signature. What it adds is the key: the result depends on the
 * code's secret, which the signature doesn't touch.
 */
const offerMacV2 = (secret: Uint8Array, userId: string, aPub: Uint8Array, sdId: Uint8Array): Uint8Array =>
  macFromSecret(secret, LABEL_OFFER_MAC_V2, offerSigned(userId, aPub, sdId))

function signedBody({ aPub, aSdId, aEdPub }: Offer, userId: string, aEdSk: Uint8Array): Uint8Array {
  demand(isSecretUserId(userId), 'userId')
  const sdId = idBytes(aSdId)
  demand(aSdId === sdIdOf(aEdPub), 'offer sdId')
  // The caller puts the version byte in front, outside the signature, so both versions can share
  // this body.
  return concat(aPub, sdId, aEdPub, signCtx(aEdSk, LABEL_OFFER_SIG, offerSigned(userId, aPub, sdId)))
}

/**
 * Callers must check length and version first: this skips the first byte unread, and it doesn't
 * call `reader.end()`, because in version 2 the MAC still follows the signature.
 */
function verifiedBody(bytes: Uint8Array, userId: string): Offer {
  const reader = new Reader(bytes.subarray(1), 'bad-provision')
  const [aPub, aSdId, aEdPub] = [reader.take(KEY_BYTES), reader.b64(SECRET_SDID_BYTES), reader.take(KEY_BYTES)]
  demand(isCanonicalX25519Pub(aPub), 'offer key')
  demand(isAcceptableSigningPub(aEdPub), 'offer signer')
  // The signed fields hold the id but not `aEdPub` itself; this check ties the two together.
  demand(aSdId === sdIdOf(aEdPub), 'offer sdId')
  const signed = offerSigned(userId, aPub, idBytes(aSdId))
  demand(verifyCtx(aEdPub, reader.take(SIG_BYTES), LABEL_OFFER_SIG, signed), 'offer signature')
  return { aPub, aSdId, aEdPub }
}

export const encodeOffer = (aPub: Uint8Array, aSdId: string, userId: string, aEdPub: Uint8Array, aEdSk: Uint8Array) =>
  frameB64(concat(u8(PROVISION_FRAME_VERSION), signedBody({ aPub, aSdId, aEdPub }, userId, aEdSk)))

/**
 * Throws on a bad offer, where `decodeOfferV2` returns null.
 */
export function decodeOffer(data: unknown, userId: string): Offer {
  const bytes = frameBytes(data)
  demand(bytes.length === OFFER_BYTES && bytes[0] === PROVISION_FRAME_VERSION, 'offer')
  return verifiedBody(bytes, userId)
}

export function encodeOfferV2(
  aPub: Uint8Array,
  aSdId: string,
  userId: string,
  aEdPub: Uint8Array,
  aEdSk: Uint8Array,
  secret: Uint8Array,
): Uint8Array {
  const body = signedBody({ aPub, aSdId, aEdPub }, userId, aEdSk)
  return concat(u8(PROVISION_FRAME_V2), body, offerMacV2(secret, userId, aPub, idBytes(aSdId)))
}

/** Null unless the approver signed it for this account and knew this secret. */
export function decodeOfferV2(bytes: Uint8Array, userId: string, secret: Uint8Array): Offer | null {
  // The exact length also makes sure that what follows `OFFER_BYTES` below is one whole MAC and
  // nothing more.
  if (bytes.length !== OFFER_BYTES + HASH_BYTES || bytes[0] !== PROVISION_FRAME_V2) return null
  const offer = orNull(() => verifiedBody(bytes, userId))
  if (!offer) return null
  // Made from this side's own `userId` and `secret`, so an offer written under another code gives
  // a different MAC and ends in null.
  const mac = offerMacV2(secret, userId, offer.aPub, idBytes(offer.aSdId))
  return bytesEqual(bytes.subarray(OFFER_BYTES), mac) ? offer : null
}
