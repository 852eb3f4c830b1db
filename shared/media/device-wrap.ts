// What takes a device's secret key, and so runs in the main process: opening wraps, and passing a key on.
import { gcm } from '@noble/ciphers/aes.js'
import { x25519 } from '@noble/curves/ed25519.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { type ContentKey, serializeKeyEnvelope } from './envelope.ts'
import {
  cmkBinding,
  cmkWrapParts,
  contentKeyBytes,
  contentKeyOf,
  mediaBinding,
  mediaWrapParts,
  NONCE_LEN,
  requireDevicePub,
  requireSharedSecret,
  WRAP_KEY_BYTES,
  type WrapBinding,
  type WrapEphemeral,
  WrapError,
  type WrapParts,
  wrapSalt,
  wrapText,
} from './wrap-formats.ts'

export const generateDeviceKeyPair = (): { secretKey: Uint8Array; publicKey: Uint8Array } => x25519.keygen()

export const devicePublicKey = (secretKey: Uint8Array): Uint8Array => x25519.getPublicKey(secretKey)

/**
 * Turns every throw into null, so callers choose the error that is shown; the cause is lost.
 */
function orNull(step: () => Uint8Array): Uint8Array | null {
  try {
    return step()
  } catch {
    return null
  }
}

/**
 * Sealing and opening both go through here. A refused public key throws as it is, while a failure
 * of X25519 itself reaches `requireSharedSecret` as null.
 */
function sharedSecret(secretKey: Uint8Array, publicKey: Uint8Array): Uint8Array {
  requireDevicePub(publicKey)
  return requireSharedSecret(orNull(() => x25519.getSharedSecret(secretKey, publicKey)))
}

/**
 * The key comes from the shared secret, salted with the wrap's public keys, and `info` and `aad`
 * carry the ids. Sealing and opening must arrive at the same values, or the tag won't verify.
 */
const cipherOf = (ephemeral: WrapEphemeral, { info, aad }: WrapBinding, nonce: Uint8Array) =>
  gcm(hkdf(sha256, ephemeral.shared, wrapSalt(ephemeral), info, WRAP_KEY_BYTES), nonce, aad)

function open({ ephemeralPub, nonce, ciphertext }: WrapParts, binding: WrapBinding, secretKey: Uint8Array) {
  // The outer `orNull` also swallows the error about a device key: here the public key came out of
  // the wrap, so it is reported as 'bad-wrap'.
  const shared = orNull(() => sharedSecret(secretKey, ephemeralPub))
  if (!shared) throw new WrapError('bad-wrap', 'wrap ephemeral is not an acceptable key')
  // The device's public key isn't in the wrap; it is derived again so that the salt matches the
  // sender's.
  const cipher = cipherOf({ ephemeralPub, devicePub: devicePublicKey(secretKey), shared }, binding, nonce)
  const plain = orNull(() => cipher.decrypt(ciphertext))
  if (!plain) throw new WrapError('bad-wrap', 'wrap failed authentication')
  return plain
}

/**
 * The binding is built first, so a bad id is reported before the wrap is looked at. The content is
 * checked even after it authenticates: a wrap sealed with chunk size 0 is refused.
 */
export function openWrap(wrap: string, mediaId: string, keyId: string, secretKey: Uint8Array): ContentKey {
  const binding = mediaBinding(mediaId, keyId)
  const parts = mediaWrapParts(wrap)
  if (!parts) throw new WrapError('bad-wrap', 'not a wrap')
  return contentKeyOf(open(parts, binding, secretKey), 'wrap')
}

export const openWrapToEnvelope = (wrap: string, mediaId: string, keyId: string, secretKey: Uint8Array): string =>
  serializeKeyEnvelope(openWrap(wrap, mediaId, keyId, secretKey))

export function openCmkWrap(
  wrap: string,
  channelId: string,
  epoch: number,
  keyId: string,
  secretKey: Uint8Array,
): Uint8Array {
  const binding = cmkBinding(channelId, epoch, keyId)
  const parts = cmkWrapParts(wrap)
  if (!parts) throw new WrapError('bad-wrap', 'not a channel key wrap')
  // The plaintext is the key alone, with no chunk size to split off.
  return open(parts, binding, secretKey)
}

export function wrapForDevice(content: ContentKey, mediaId: string, keyId: string, devicePub: Uint8Array): string {
  const binding = mediaBinding(mediaId, keyId)
  // A new key pair for each wrap gives each its own encryption key. The secret half is not
  // returned, so the sender can't open the wrap again.
  const { secretKey, publicKey: ephemeralPub } = generateDeviceKeyPair()
  const nonce = randomBytes(NONCE_LEN)
  const cipher = cipherOf({ ephemeralPub, devicePub, shared: sharedSecret(secretKey, devicePub) }, binding, nonce)
  return wrapText(binding.version, { ephemeralPub, nonce, ciphertext: cipher.encrypt(contentKeyBytes(content)) })
}

/** Hands a content key that this device can open to another device. */
export const rewrap = (
  ownWrap: string,
  mediaId: string,
  ownKeyId: string,
  ownSecretKey: Uint8Array,
  forKeyId: string,
  forPub: Uint8Array,
): string => wrapForDevice(openWrap(ownWrap, mediaId, ownKeyId, ownSecretKey), mediaId, forKeyId, forPub)
