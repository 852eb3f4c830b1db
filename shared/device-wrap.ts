// The two things sealed to a device's key: a media object's content key, and a channel's media key of one epoch.

import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { b64UrlOfSize, bytesToB64Url } from './base64url.ts'
import {
  openBytesFromDevice,
  type SealBinding,
  sealBytesToDevice,
  sealedLength,
  type WrapEphemeral,
  WrapError,
  wrapEphemeralFor,
} from './device-seal.ts'
import { type ContentKey, isValidChunkSize, KEY_BYTES, serializeKeyEnvelope } from './media-envelope.ts'

const WRAP_VERSION = 1
const CMK_WRAP_VERSION = 2
const MAX_ID_LEN = 128
const CMK_BYTES = 32
/**
 * The content key, then its chunk size as four bytes.
 */
const PLAIN_LEN = KEY_BYTES + 4

/** Every client of the service must use the same labels; changing one makes all stored wraps useless. */
interface WrapFormat {
  version: number
  plainLength: number
  infoLabel: string
  aadLabel: string
}

const MEDIA_WRAP: WrapFormat = {
  version: WRAP_VERSION,
  plainLength: PLAIN_LEN,
  infoLabel: 'palvorin/media-wrap/v1',
  aadLabel: 'pv-wrap-v1',
}

const CMK_WRAP: WrapFormat = {
  version: CMK_WRAP_VERSION,
  plainLength: CMK_BYTES,
  infoLabel: 'palvorin/cmk-wrap/v2',
  aadLabel: 'pv-cmk-wrap-v2',
}

export const isKeyBindingId = (id: unknown): id is string =>
  typeof id === 'string' && id.length >= 1 && id.length <= MAX_ID_LEN

/**
 * Beyond the safe integers two epochs could round to the same number and so be bound alike.
 */
export const isEpochNumber = (epoch: unknown): epoch is number =>
  typeof epoch === 'number' && Number.isSafeInteger(epoch) && epoch >= 0

function requireId(name: string, id: string): string {
  if (!isKeyBindingId(id)) throw new WrapError('bad-input', `${name} must be a 1..${MAX_ID_LEN}-char string`)
  return id
}

/**
 * Bound as decimal text, so epoch 12 becomes "12".
 */
function requireEpoch(epoch: number): string {
  if (!isEpochNumber(epoch)) throw new WrapError('bad-input', 'epoch must be a non-negative integer')
  return String(epoch)
}

/** Length first, so that no two lists of ids give the same bytes. The length of a checked id always fits in two bytes. */
function lp(id: string): Uint8Array {
  // An id of 128 UTF-16 units has at most 384 UTF-8 bytes, a length written as the bytes 1 and
  // 128. Without it, the lists "ab", "c" and "a", "bc" would both give "abc".
  const bytes = utf8ToBytes(id)
  return concatBytes(Uint8Array.of(bytes.length >> 8, bytes.length & 0xff), bytes)
}

/**
 * The ids go into both the key derivation and the authenticated data, each under its own label, so
 * a wrap opened with another id, order of ids or format fails.
 */
function bind({ infoLabel, aadLabel, ...shape }: WrapFormat, ids: string[]): SealBinding {
  const bound = concatBytes(...ids.map(lp))
  return { ...shape, info: concatBytes(utf8ToBytes(infoLabel), bound), aad: concatBytes(utf8ToBytes(aadLabel), bound) }
}

const mediaBinding = (mediaId: string, keyId: string) =>
  bind(MEDIA_WRAP, [requireId('mediaId', mediaId), requireId('keyId', keyId)])

const cmkBinding = (channelId: string, epoch: number, keyId: string) =>
  bind(CMK_WRAP, [requireId('channelId', channelId), requireEpoch(epoch), requireId('keyId', keyId)])

/**
 * The size asked for is that of the whole sealed value, and the first byte must be the format's
 * version. A failed decode also ends as null, since undefined equals no version.
 */
function bytesOf(wrap: string, format: WrapFormat): Uint8Array | null {
  const bytes = b64UrlOfSize(wrap, sealedLength(format.plainLength))
  return bytes?.[0] === format.version ? bytes : null
}

/**
 * Looks at the form alone: no key is used, so a true result doesn't mean that the wrap will open.
 */
export const isWrapShape = (wrap: string): boolean => bytesOf(wrap, MEDIA_WRAP) !== null

export const isCmkWrapShape = (wrap: string): boolean => bytesOf(wrap, CMK_WRAP) !== null

/**
 * One ephemeral may serve many media objects sent to one device, which saves a key agreement for
 * each. The ids still give each object its own wrap key.
 */
export function sealWrap(content: ContentKey, mediaId: string, keyId: string, ephemeral: WrapEphemeral): string {
  const binding = mediaBinding(mediaId, keyId)
  if (content.key.length !== KEY_BYTES || !isValidChunkSize(content.chunkSize)) {
    throw new WrapError('bad-input', 'not a v1 content key')
  }
  const plain = new Uint8Array(PLAIN_LEN)
  plain.set(content.key)
  // Big-endian, the default of DataView; openWrap reads it in the same way.
  new DataView(plain.buffer).setUint32(KEY_BYTES, content.chunkSize)
  return bytesToB64Url(sealBytesToDevice(plain, binding, ephemeral))
}

/**
 * Makes a new ephemeral key on each call.
 */
export const wrapForDevice = (content: ContentKey, mediaId: string, keyId: string, devicePub: Uint8Array): string =>
  sealWrap(content, mediaId, keyId, wrapEphemeralFor(devicePub))

export function openWrap(wrap: string, mediaId: string, keyId: string, secretKey: Uint8Array): ContentKey {
  const binding = mediaBinding(mediaId, keyId)
  const sealed = bytesOf(wrap, MEDIA_WRAP)
  if (!sealed) throw new WrapError('bad-wrap', 'not a wrap')
  const plain = openBytesFromDevice(sealed, binding, secretKey)
  // byteOffset is needed in case the plaintext is a view into a larger buffer.
  const chunkSize = new DataView(plain.buffer, plain.byteOffset).getUint32(KEY_BYTES)
  // Authentication shows only that the bytes match this binding; anyone with the device's public
  // key can seal, so the size is still checked.
  if (!isValidChunkSize(chunkSize)) throw new WrapError('bad-wrap', 'wrap carries a bad chunk size')
  return { key: plain.slice(0, KEY_BYTES), chunkSize }
}

export const openWrapToEnvelope = (wrap: string, mediaId: string, keyId: string, secretKey: Uint8Array): string =>
  serializeKeyEnvelope(openWrap(wrap, mediaId, keyId, secretKey))

/**
 * The epoch is part of the binding, so a key sealed for epoch 4 fails to open as epoch 5, with
 * 'bad-wrap' from the decryption.
 */
export function openCmkWrap(
  wrap: string,
  channelId: string,
  epoch: number,
  keyId: string,
  secretKey: Uint8Array,
): Uint8Array {
  const binding = cmkBinding(channelId, epoch, keyId)
  const sealed = bytesOf(wrap, CMK_WRAP)
  if (!sealed) throw new WrapError('bad-wrap', 'not a channel key wrap')
  return openBytesFromDevice(sealed, binding, secretKey)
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
