// Older history keys sealed to a newer one: u16 count | (hkId | secret) for each.

import { sha256 } from '@noble/hashes/sha2.js'
import { allDistinct, b64Bytes, b64u, concat, fromB64, isWhole, u16be, utf8 } from '../bytes.ts'
import { ensure, orNull } from '../error.ts'
import { lpId } from '../ids.ts'
import { hkFromSecret, hkIdOf } from '../keys.ts'
import { CTX_HKBUNDLE_AAD, CTX_HKBUNDLE_INFO } from '../labels.ts'
import {
  KEY_BYTES,
  SEAL_OVERHEAD,
  SECRET_HK_BUNDLE_KEYS_MAX,
  SECRET_HK_BUNDLE_MAX_BYTES,
  SECRET_HK_ID_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { Reader } from '../reader.ts'
import { HK_BUNDLE_VERSION, openFrom, sealedBytes, sealTo } from '../seal.ts'

const ENTRY_BYTES = SECRET_HK_ID_BYTES + KEY_BYTES
const DIGEST_LENGTH = 22
const FORMAT = [CTX_HKBUNDLE_INFO, CTX_HKBUNDLE_AAD] as const

export interface HkEntry {
  hkId: string
  sk: Uint8Array
}

/**
 * Ties a bundle to its user, head key and maker. Sealing and opening must build the same bytes, so
 * a bundle served under another maker's id doesn't open.
 */
const bundleBind = (userId: string, headHkId: string, makerSdId: string) =>
  concat(lpId(userId), fromB64(headHkId, SECRET_HK_ID_BYTES, 'hkId'), fromB64(makerSdId, SECRET_SDID_BYTES, 'sdId'))

const countOk = (count: number) => isWhole(count, 1, SECRET_HK_BUNDLE_KEYS_MAX)

export function sealHkBundle(
  entries: readonly HkEntry[],
  userId: string,
  headHkPub: string,
  makerSdId: string,
): string {
  ensure(countOk(entries.length), 'bad-input', 'bundle entry count')
  const headPub = fromB64(headHkPub, KEY_BYTES, 'hkPub')
  const headHkId = hkIdOf(headPub)
  // Starting with the head's own id refuses a bundle that carries the key it is sealed to, by the
  // same check that refuses duplicates.
  const taken = new Set([headHkId])
  const fields = entries.flatMap(({ hkId, sk }) => {
    ensure(!taken.has(hkId) && sk.length === KEY_BYTES, 'bad-input', 'bundle entry')
    taken.add(hkId)
    return [fromB64(hkId, SECRET_HK_ID_BYTES, 'hkId'), sk]
  })
  const plain = concat(u16be(entries.length), ...fields)
  const sealed = sealTo(HK_BUNDLE_VERSION, plain, ...FORMAT, bundleBind(userId, headHkId, makerSdId), headPub)
  // `concat` copied the secrets into `plain`, so this wipes that copy and leaves the caller's `sk`
  // arrays as they were.
  plain.fill(0)
  return b64u(sealed)
}

/**
 * Takes off the overhead and the u16 count, then divides by the entry size. A length that is not a
 * whole number of entries gives a fraction, which `countOk` refuses along with 0.
 */
export const bundleLengthOk = (length: number): boolean => countOk((length - SEAL_OVERHEAD - 2) / ENTRY_BYTES)

const bundleBytes = (text: unknown) => sealedBytes(text, HK_BUNDLE_VERSION, SECRET_HK_BUNDLE_MAX_BYTES, bundleLengthOk)

export const isHkBundleShape = (text: unknown): text is string => bundleBytes(text) !== null

function readEntries(plain: Uint8Array): HkEntry[] {
  const reader = new Reader(plain, 'bad-seal')
  const entries = reader.list(reader.u16(), () => ({
    hkId: reader.b64(SECRET_HK_ID_BYTES),
    sk: reader.take(KEY_BYTES),
  }))
  // The count must match the bytes exactly: one too low leaves bytes over and is refused here.
  reader.end()
  ensure(allDistinct(entries.map(({ hkId }) => hkId)), 'bad-seal', 'bundle entry')
  return entries
}

/** Anyone can seal to a public key: an entry counts only after `judgeEntry` has accepted it. */
export function openHkBundleEntries(
  bundle: unknown,
  userId: string,
  headSecret: Uint8Array,
  makerSdId: string,
): { ok: true; entries: HkEntry[] } | { ok: false } {
  const bytes = bundleBytes(bundle)
  // Each step runs only if the one before gave a value, so a bad shape, a bad id, a failed opening
  // and unreadable entries all end in the same `{ ok: false }`.
  const bind = bytes && orNull(() => bundleBind(userId, hkFromSecret(headSecret).hkId, makerSdId))
  const plain = bytes && bind && openFrom(bytes, HK_BUNDLE_VERSION, ...FORMAT, bind, headSecret)
  const entries = plain && orNull(() => readEntries(plain))
  // The entries stay intact, since the reader hands out copies. The wipe also runs when reading
  // them failed.
  plain?.fill(0)
  return entries ? { ok: true, entries } : { ok: false }
}

/**
 * A secret from which no key can be derived gives null, which equals no id, so the entry is
 * refused without a throw.
 */
export const entryDerives = ({ hkId, sk }: HkEntry): boolean => orNull(() => hkFromSecret(sk).hkId) === hkId

/** A text that is no canonical base64url is hashed as it stands, so that it can't pass for the real bundle. */
export const bundleDigest = (bundle: string): string =>
  b64u(sha256(b64Bytes(bundle, SECRET_HK_BUNDLE_MAX_BYTES) ?? utf8(bundle))).slice(0, DIGEST_LENGTH)
