// The page's side of device wraps. A send may be for hundreds of devices, so the work is the platform's.
import type { KeyWrap, MediaDevice, MediaKeyFields } from '../frames/index.ts'
import type { EpochKey } from './channel-keys.ts'
import { parseDevicePub } from './device-pub.ts'
import { type ContentKey, parseKeyEnvelope } from './envelope.ts'
import { aesGcm, exactBytes, randomBytes } from './web-crypto.ts'
import {
  cmkBinding,
  contentKeyBytes,
  mediaBinding,
  NONCE_LEN,
  requireCmk,
  requireDevicePub,
  requireSharedSecret,
  WRAP_KEY_BYTES,
  type WrapBinding,
  type WrapEphemeral,
  WrapError,
  wrapSalt,
  wrapText,
} from './wrap-formats.ts'

/** An uploaded object and its key. */
export interface KeyedMedia {
  mediaId: string
  keyEnvelope: string
}

const X25519 = { name: 'X25519' }
const SHARED_BITS = 256

/**
 * Makes a fresh key pair on each call. The result keeps both public keys because `wrapSalt` joins
 * them into the salt.
 */
async function wrapEphemeralFor(devicePub: Uint8Array): Promise<WrapEphemeral> {
  const { subtle } = crypto
  const theirs = exactBytes(requireDevicePub(devicePub))
  const ours = await subtle.generateKey(X25519, false, ['deriveBits'])
  if (!('privateKey' in ours)) throw new TypeError('X25519 made no key pair')
  // A failed import or derivation becomes null here, so `requireSharedSecret` reports both as a
  // `WrapError` of kind 'bad-pub'.
  const shared = await subtle
    .importKey('raw', theirs, X25519, false, [])
    .then((key) => subtle.deriveBits({ ...X25519, public: key }, ours.privateKey, SHARED_BITS))
    .then(
      (bits) => new Uint8Array(bits),
      () => null,
    )
  const ephemeralPub = new Uint8Array(await subtle.exportKey('raw', ours.publicKey))
  return { ephemeralPub, devicePub, shared: requireSharedSecret(shared) }
}

/**
 * HKDF takes the two public keys as salt and the binding's ids as info, so one agreement still
 * gives a different AES key for each object and device. The ids also go in as associated data. A
 * channel key's wrap has 1 + 32 + 12 + 32 + 16 = 93 bytes before encoding.
 */
async function sealToDevice(plain: Uint8Array, { version, info, aad }: WrapBinding, ephemeral: WrapEphemeral) {
  const secret = await crypto.subtle.importKey('raw', exactBytes(ephemeral.shared), 'HKDF', false, ['deriveBits'])
  const hkdf = { name: 'HKDF', hash: 'SHA-256', salt: exactBytes(wrapSalt(ephemeral)), info: exactBytes(info) }
  const key = new Uint8Array(await crypto.subtle.deriveBits(hkdf, secret, WRAP_KEY_BYTES * 8))
  const nonce = randomBytes(NONCE_LEN)
  const ciphertext = await aesGcm(key, 'encrypt')(nonce, aad, plain)
  return wrapText(version, { ephemeralPub: ephemeral.ephemeralPub, nonce, ciphertext })
}

const sealWrap = (content: ContentKey, mediaId: string, keyId: string, ephemeral: WrapEphemeral) =>
  sealToDevice(contentKeyBytes(content), mediaBinding(mediaId, keyId), ephemeral)

async function agreeWith({ keyId, pub }: MediaDevice) {
  const devicePub = parseDevicePub(pub)
  // One unusable key rejects the whole send, where `mintEpochWraps` would skip the device.
  if (!devicePub) throw new WrapError('bad-pub', 'roster device has an unusable key')
  return { keyId, ephemeral: await wrapEphemeralFor(devicePub) }
}

/** Object by object, and for each in the order of the devices. One key agreement for each device. */
export async function sealSendWraps(
  keyed: readonly KeyedMedia[],
  devices: readonly MediaDevice[],
): Promise<NonNullable<MediaKeyFields['mediaWraps']>> {
  // Agreeing before the loop lets all objects share the result: 2 objects for 300 devices need 300
  // agreements and 600 wraps.
  const agreed = await Promise.all(devices.map(agreeWith))
  const wraps = []
  for (const { mediaId, keyEnvelope } of keyed) {
    const content = parseKeyEnvelope(keyEnvelope)
    // `Promise.all` keeps the order of the devices, however the seals finish, and the next object
    // waits for this one.
    const sealing = agreed.map(async ({ keyId, ephemeral }) => ({
      mediaId,
      keyId,
      wrap: await sealWrap(content, mediaId, keyId, ephemeral),
    }))
    wraps.push(...(await Promise.all(sealing)))
  }
  return wraps
}

/**
 * The key and the ids are checked before `wrapEphemeralFor` runs, so bad input rejects without
 * making a key pair.
 */
export const cmkWrapForDevice = async (
  cmk: Uint8Array,
  channelId: string,
  epoch: number,
  keyId: string,
  devicePub: Uint8Array,
): Promise<string> =>
  sealToDevice(requireCmk(cmk), cmkBinding(channelId, epoch, keyId), await wrapEphemeralFor(devicePub))

/** Skips a device whose key can't be used, so that it doesn't lock the others out. */
export async function mintEpochWraps(key: EpochKey, devices: readonly MediaDevice[]): Promise<KeyWrap[]> {
  // Each device gives a list of one or none, and `flat` closes the gaps. The result can be shorter
  // than `devices`, so match its entries by `keyId`, not by position.
  const wraps = devices.map(async ({ keyId, pub }) => {
    const devicePub = parseDevicePub(pub)
    return devicePub
      ? [{ keyId, wrap: await cmkWrapForDevice(key.cmk, key.channelId, key.epoch, keyId, devicePub) }]
      : []
  })
  return (await Promise.all(wraps)).flat()
}
