// Bytes sealed to one device's X25519 key: version (1) | ephemeral public key (32) | nonce (12) | AES-256-GCM.

import { gcm } from '@noble/ciphers/aes.js'
import { x25519 } from '@noble/curves/ed25519.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, randomBytes } from '@noble/hashes/utils.js'
import { b64UrlOfSize } from './base64url.ts'

export const DEVICE_KEY_BYTES = 32
const WRAP_KEY_BYTES = 32
const NONCE_LEN = 12
const TAG_LEN = 16
/**
 * The version byte and the 32-byte key come first, so the nonce starts at 33 and the ciphertext at
 * 45.
 */
const NONCE_AT = 1 + DEVICE_KEY_BYTES
const CIPHERTEXT_AT = NONCE_AT + NONCE_LEN

/** With one of these as the public key, anyone can work out the shared secret. Little-endian. */
const LOW_ORDER_POINTS = [
  '00'.repeat(32),
  `01${'00'.repeat(31)}`,
  'e0eb7a7c3b41b8ae1656e3faf19fc46ada098deb9c32b1fd866205165f49b800',
  '5f9c95bca3508c24b1d0b1559c83ef5b04445cc4581c8e86d8224eddd09f1157',
  ...['ec', 'ed', 'ee'].map((low) => `${low}${'ff'.repeat(30)}7f`),
]

/**
 * 'bad-pub' is a refused public key, 'bad-wrap' a sealed value that can't be opened, and
 * 'bad-input' an argument that fails a check before sealing or opening.
 */
export type WrapErrorKind = 'bad-input' | 'bad-pub' | 'bad-wrap'

export class WrapError extends Error {
  override readonly name = 'WrapError'
  readonly kind: WrapErrorKind

  constructor(kind: WrapErrorKind, message: string) {
    super(message)
    this.kind = kind
  }
}

/** A sender's one-off key, agreed with one device. It may seal every object of one send. */
export interface WrapEphemeral {
  ephemeralPub: Uint8Array
  devicePub: Uint8Array
  shared: Uint8Array
}

/** What a seal is for: opened under any other binding, it fails. */
export interface SealBinding {
  version: number
  plainLength: number
  info: Uint8Array
  aad: Uint8Array
}

/**
 * A plaintext of 32 bytes gives 45 + 32 + 16 = 93. GCM adds no padding, so the length is exact and
 * can be checked before opening.
 */
export const sealedLength = (plainLength: number): number => CIPHERTEXT_AT + plainLength + TAG_LEN

export const generateDeviceKeyPair = (): { secretKey: Uint8Array; publicKey: Uint8Array } => x25519.keygen()

export const devicePublicKey = (secretKey: Uint8Array): Uint8Array => x25519.getPublicKey(secretKey)

export function isAcceptableDevicePub(publicKey: Uint8Array): boolean {
  if (publicKey.length !== DEVICE_KEY_BYTES) return false
  // X25519 ignores the top bit of the last byte, so it is cleared in a copy; otherwise a listed
  // point with that bit set would not match.
  const withoutTopBit = publicKey.map((byte, at) => (at === DEVICE_KEY_BYTES - 1 ? byte & 0x7f : byte))
  return !LOW_ORDER_POINTS.includes(bytesToHex(withoutTopBit))
}

export function parseDevicePub(text: string): Uint8Array | null {
  const publicKey = b64UrlOfSize(text, DEVICE_KEY_BYTES)
  return publicKey && isAcceptableDevicePub(publicKey) ? publicKey : null
}

/**
 * Turns whatever the step throws, even another WrapError, into one of the given kind.
 */
function orRefuse<T>(kind: WrapErrorKind, message: string, step: () => T): T {
  try {
    return step()
  } catch {
    throw new WrapError(kind, message)
  }
}

function sharedSecret(secretKey: Uint8Array, publicKey: Uint8Array): Uint8Array {
  if (!isAcceptableDevicePub(publicKey)) throw new WrapError('bad-pub', 'unacceptable device public key')
  const shared = orRefuse('bad-pub', 'X25519 refused the key', () => x25519.getSharedSecret(secretKey, publicKey))
  if (shared.every((byte) => byte === 0)) throw new WrapError('bad-pub', 'all-zero shared secret')
  return shared
}

export function wrapEphemeralFor(devicePub: Uint8Array): WrapEphemeral {
  const { secretKey, publicKey } = generateDeviceKeyPair()
  return { ephemeralPub: publicKey, devicePub, shared: sharedSecret(secretKey, devicePub) }
}

/**
 * The salt holds both public keys, ephemeral first; sealing and opening must join them in the same
 * order to derive the same key.
 */
const wrapKey = ({ ephemeralPub, devicePub, shared }: WrapEphemeral, info: Uint8Array) =>
  hkdf(sha256, shared, concatBytes(ephemeralPub, devicePub), info, WRAP_KEY_BYTES)

export function sealBytesToDevice(plain: Uint8Array, binding: SealBinding, ephemeral: WrapEphemeral): Uint8Array {
  // Drawn afresh for each seal: two seals with the same ephemeral and info share a key, and
  // AES-GCM must not repeat a nonce under one key.
  const nonce = randomBytes(NONCE_LEN)
  const ciphertext = gcm(wrapKey(ephemeral, binding.info), nonce, binding.aad).encrypt(plain)
  return concatBytes(Uint8Array.of(binding.version), ephemeral.ephemeralPub, nonce, ciphertext)
}

export function openBytesFromDevice(sealed: Uint8Array, binding: SealBinding, secretKey: Uint8Array): Uint8Array {
  // Checked before slicing, so that the fixed offsets below hold.
  if (sealed.length !== sealedLength(binding.plainLength) || sealed[0] !== binding.version) {
    throw new WrapError('bad-wrap', 'not a wrap')
  }
  const ephemeralPub = sealed.slice(1, NONCE_AT)
  // The ephemeral key comes out of the wrap, so a 'bad-pub' from sharedSecret is reported as
  // 'bad-wrap'.
  const shared = orRefuse('bad-wrap', 'wrap ephemeral is not an acceptable key', () =>
    sharedSecret(secretKey, ephemeralPub),
  )
  // The device's own public key isn't in the sealed bytes; it is derived from the secret key to
  // rebuild the salt.
  const key = wrapKey({ ephemeralPub, devicePub: devicePublicKey(secretKey), shared }, binding.info)
  const cipher = gcm(key, sealed.slice(NONCE_AT, CIPHERTEXT_AT), binding.aad)
  return orRefuse('bad-wrap', 'wrap failed authentication', () => cipher.decrypt(sealed.slice(CIPHERTEXT_AT)))
}
