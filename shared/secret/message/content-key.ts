// Each version of a message has a random content key (CK). It is wrapped to every device of the audience and to each
// account's history key, and a wrap opens only for the author, message and edit number that it was made for.

import { hkdf } from '@noble/hashes/hkdf.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { b64u, concat, fromB64, lp, u32be, uuidBytes } from '../bytes.ts'
import { ensure, orNull } from '../error.ts'
import { isSecretUserId, lpId } from '../ids.ts'
import { hkFromSecret, hkIdOf, isCanonicalX25519Pub } from '../keys.ts'
import {
  CTX_CONTENT_KEY,
  CTX_HKWRAP_AAD,
  CTX_HKWRAP_INFO,
  CTX_MSG_AAD,
  CTX_MSG_AAD_V2,
  CTX_MSG_WRAP_AAD,
  CTX_MSG_WRAP_INFO,
} from '../labels.ts'
import { HASH_BYTES, KEY_BYTES, SECRET_HK_ID_BYTES, SECRET_MSG_WRAP_BYTES, SECRET_SDID_BYTES } from '../limits.ts'
import { HK_WRAP_VERSION, MSG_WRAP_VERSION, openFrom, sealedBytes, sealTo } from '../seal.ts'
import { isV2Header } from './header.ts'

/**
 * Info label and AAD label, in the order in which `sealTo` and `openFrom` take them. Sealing and
 * opening spread the same pair, so they can't drift apart.
 */
const MSG_WRAP = [CTX_MSG_WRAP_INFO, CTX_MSG_WRAP_AAD] as const
const HK_WRAP = [CTX_HKWRAP_INFO, CTX_HKWRAP_AAD] as const

const checkLength = (ck: Uint8Array) => ensure(ck.length === KEY_BYTES, 'bad-input', 'CK length')

/**
 * The user id varies in length, so its length goes before it. Otherwise, its end could be read as
 * part of the next field.
 */
const bindBytes = (fromUserId: string, uuid: string, editSeq: number) =>
  concat(lp(fromUserId), uuidBytes(uuid), u32be(editSeq))

/** The signed header carries the commitment, so no two readers can be given different keys. */
export function messageKeys(ck: Uint8Array, fromUserId: string, uuid: string, editSeq: number) {
  checkLength(ck)
  // The edit number is part of the info, so even the same CK would give other keys for another
  // edit.
  const info = concat(lp(CTX_CONTENT_KEY), bindBytes(fromUserId, uuid, editSeq))
  // One output of 64 bytes is cut in two: the first 32 encrypt, the last 32 are the commitment.
  // The commitment can be shown in the header without giving away the encryption key.
  const keys = hkdf(sha256, ck, undefined, info, KEY_BYTES + HASH_BYTES)
  return { encKey: keys.slice(0, KEY_BYTES), keyCommit: keys.slice(KEY_BYTES) }
}

/**
 * The label follows the header's version, so a text encrypted under one version's label doesn't
 * authenticate under the other's.
 */
export const messageAad = (header: Uint8Array): Uint8Array =>
  concat(lp(isV2Header(header) ? CTX_MSG_AAD_V2 : CTX_MSG_AAD), header)

/**
 * Both kinds of wrap are exactly 1 + 32 + 12 + 16 + 32 = 93 bytes long, so the version is what
 * tells them apart here.
 */
const wrapBytes = (wrap: unknown, version: number) =>
  sealedBytes(wrap, version, SECRET_MSG_WRAP_BYTES, (length) => length === SECRET_MSG_WRAP_BYTES)

export const isMsgWrapShape = (wrap: unknown): wrap is string => wrapBytes(wrap, MSG_WRAP_VERSION) !== null

export const isHkWrapShape = (wrap: unknown): wrap is string => wrapBytes(wrap, HK_WRAP_VERSION) !== null

/**
 * Adds the device to the binding, so a wrap that is moved to another device's place doesn't open
 * there.
 */
const wrapBind = (fromUserId: string, uuid: string, editSeq: number, sdId: string) =>
  concat(bindBytes(fromUserId, uuid, editSeq), fromB64(sdId, SECRET_SDID_BYTES, 'sdId'))

export function wrapMessageKey(
  ck: Uint8Array,
  fromUserId: string,
  uuid: string,
  editSeq: number,
  sdId: string,
  xPub: Uint8Array,
): string {
  checkLength(ck)
  // With a key of small order, the shared secret would be predictable and the wrap would protect
  // nothing.
  ensure(isCanonicalX25519Pub(xPub), 'bad-input', 'xPub')
  return b64u(sealTo(MSG_WRAP_VERSION, ck, ...MSG_WRAP, wrapBind(fromUserId, uuid, editSeq, sdId), xPub))
}

export function openMessageKey(
  wrap: unknown,
  fromUserId: string,
  uuid: string,
  editSeq: number,
  sdId: string,
  xSk: Uint8Array,
  xPub?: Uint8Array,
): Uint8Array | null {
  const bytes = wrapBytes(wrap, MSG_WRAP_VERSION)
  // Malformed ids make the binding throw. Here they come with a received message, so the result is
  // null, like that of a wrap with the wrong shape.
  const bind = orNull(() => wrapBind(fromUserId, uuid, editSeq, sdId))
  return bytes && bind && openFrom(bytes, MSG_WRAP_VERSION, ...MSG_WRAP, bind, xSk, xPub)
}

function hkWrapBind(fromUserId: string, uuid: string, editSeq: number, ownerId: string, hkId: string): Uint8Array {
  // `bindBytes` doesn't check the author's id itself, while `lpId` does check the owner's.
  ensure(isSecretUserId(fromUserId), 'bad-input', 'HK wrap ids')
  const owner = lpId(ownerId, 'HK wrap ids')
  return concat(bindBytes(fromUserId, uuid, editSeq), owner, fromB64(hkId, SECRET_HK_ID_BYTES, 'hkId'))
}

export function sealHkWrap(
  ck: Uint8Array,
  fromUserId: string,
  uuid: string,
  editSeq: number,
  ownerId: string,
  hkPub: string,
): string {
  checkLength(ck)
  const pub = fromB64(hkPub, KEY_BYTES, 'hkPub')
  // The id in the binding is computed from the key that is sealed to, so the two can't disagree.
  return b64u(sealTo(HK_WRAP_VERSION, ck, ...HK_WRAP, hkWrapBind(fromUserId, uuid, editSeq, ownerId, hkIdOf(pub)), pub))
}

export function openHkWrap(
  wrap: unknown,
  fromUserId: string,
  uuid: string,
  editSeq: number,
  ownerId: string,
  hkSk: Uint8Array,
): Uint8Array | null {
  const bytes = wrapBytes(wrap, HK_WRAP_VERSION)
  // Derives the id from the secret, which gives the same binding as in `sealHkWrap` only for the
  // matching key. A secret of the wrong length throws inside `orNull` and gives null.
  const bind = orNull(() => hkWrapBind(fromUserId, uuid, editSeq, ownerId, hkFromSecret(hkSk).hkId))
  return bytes && bind && openFrom(bytes, HK_WRAP_VERSION, ...HK_WRAP, bind, hkSk)
}
