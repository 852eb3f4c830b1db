// The one seal under every sealed format: version | ephemeral X25519 key | nonce | AES-256-GCM with its tag.
// A seal opens only with the version, the labels and the binding that it was made with.

import { gcm } from '@noble/ciphers/aes.js'
import { x25519 } from '@noble/curves/ed25519.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { isAcceptableDevicePub } from '../media/device-pub.ts'
import { b64Bytes, bytesEqual, concat, lp, u8 } from './bytes.ts'
import { ensure, orNull } from './error.ts'
import { isCanonicalX25519Pub } from './keys.ts'
import { KEY_BYTES, NONCE_BYTES, SEAL_OVERHEAD } from './limits.ts'

// No two formats share a first byte: 1 and 2 are the media key wraps, 4 is the key frame of a device approval.
export const MSG_WRAP_VERSION = 3
export const HK_WRAP_VERSION = 5
export const KEY_SEAL_VERSION = 6
export const HK_BUNDLE_VERSION = 7
export const RECOVERY_BLOB_VERSION = 8

/** For fixed vectors only. Both are drawn at random when absent. */
interface SealOptions {
  ephSecretKey?: Uint8Array
  nonce?: Uint8Array
}

const NONCE_AT = 1 + KEY_BYTES
const CIPHERTEXT_AT = NONCE_AT + NONCE_BYTES

/** Throws for a key of small order, with which anyone could work out the result. */
export function sharedSecret(sk: Uint8Array, pub: Uint8Array): Uint8Array {
  const shared = isAcceptableDevicePub(pub) ? orNull(() => x25519.getSharedSecret(sk, pub)) : null
  ensure(shared && !bytesEqual(shared, new Uint8Array(KEY_BYTES)), 'bad-input', 'unacceptable X25519 key')
  return shared
}

const sealKey = (shared: Uint8Array, ephPub: Uint8Array, pub: Uint8Array, label: string, bind: Uint8Array) =>
  hkdf(sha256, shared, concat(ephPub, pub), concat(lp(label), bind), KEY_BYTES)

export function sealTo(
  version: number,
  plain: Uint8Array,
  label: string,
  aadLabel: string,
  bind: Uint8Array,
  pub: Uint8Array,
  { ephSecretKey = randomBytes(KEY_BYTES), nonce = randomBytes(NONCE_BYTES) }: SealOptions = {},
): Uint8Array {
  ensure(isCanonicalX25519Pub(pub), 'bad-input', 'seal recipient key')
  const ephPub = x25519.getPublicKey(ephSecretKey)
  const key = sealKey(sharedSecret(ephSecretKey, pub), ephPub, pub, label, bind)
  return concat(u8(version), ephPub, nonce, gcm(key, nonce, concat(lp(aadLabel), bind)).encrypt(plain))
}

/** `pub` belongs to `sk`. Deriving it takes a fourth of the time, so who knows it passes it. */
export function openFrom(
  bytes: Uint8Array,
  version: number,
  label: string,
  aadLabel: string,
  bind: Uint8Array,
  sk: Uint8Array,
  pub?: Uint8Array,
): Uint8Array | null {
  if (bytes.length <= SEAL_OVERHEAD || bytes[0] !== version || sk.length !== KEY_BYTES) return null
  const ephPub = bytes.subarray(1, NONCE_AT)
  const nonce = bytes.subarray(NONCE_AT, CIPHERTEXT_AT)
  return orNull(() => {
    const key = sealKey(sharedSecret(sk, ephPub), ephPub, pub ?? x25519.getPublicKey(sk), label, bind)
    return gcm(key, nonce, concat(lp(aadLabel), bind)).decrypt(bytes.subarray(CIPHERTEXT_AT))
  })
}

/** The bytes of a sealed text whose first byte and length fit its format, else null. */
export function sealedBytes(
  text: unknown,
  version: number,
  maxBytes: number,
  lengthFits: (length: number) => boolean,
): Uint8Array | null {
  const bytes = b64Bytes(text, maxBytes)
  return bytes?.[0] === version && lengthFits(bytes.length) ? bytes : null
}
