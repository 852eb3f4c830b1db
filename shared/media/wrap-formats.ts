// The bytes of wraps and seals, which the page writes, the service checks and the main process opens.
//   wrap, to one device's key:   version (1) | ephemeral public key (32) | nonce (12) | AES-256-GCM
//   seal, under a channel's key: version (1) | nonce (12) | AES-256-GCM
// Every client of the service must use the same labels; changing one makes all stored keys useless.
import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { b64UrlOfSize, bytesToB64Url } from '../base64url.ts'
import { DEVICE_KEY_BYTES, isAcceptableDevicePub } from './device-pub.ts'
import { type ContentKey, isValidChunkSize, KEY_BYTES } from './envelope.ts'

export const NONCE_LEN = 12
export const CMK_BYTES = 32
export const WRAP_KEY_BYTES = 32
export const CMK_SEAL_VERSION = 1
export const KCV_BYTES = 32
export const MEDIA_WRAPS_MAX_PER_OBJECT = 1024
const TAG_LEN = 16
const MAX_ID_LEN = 128
/** The content key, then the chunk size in four bytes, big-endian. */
const PLAIN_LEN = KEY_BYTES + 4
const CMK_SEAL_BYTES = 1 + NONCE_LEN + PLAIN_LEN + TAG_LEN
const NONCE_AT = 1 + DEVICE_KEY_BYTES
const CIPHERTEXT_AT = NONCE_AT + NONCE_LEN

const MEDIA_WRAP = { version: 1, plainLength: PLAIN_LEN, infoLabel: 'palvorin/media-wrap/v1', aadLabel: 'pv-wrap-v1' }
const CMK_WRAP = { version: 2, plainLength: CMK_BYTES, infoLabel: 'palvorin/cmk-wrap/v2', aadLabel: 'pv-cmk-wrap-v2' }
const SEAL_AAD_LABEL = 'pv-cmk-seal-v1'
const KCV_LABEL = 'pv-cmk-kcv-v1'

type WrapFormat = typeof MEDIA_WRAP

type WrapErrorKind = 'bad-input' | 'bad-pub' | 'bad-wrap'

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

/** What a wrap is for: opened under any other binding, it fails. */
export interface WrapBinding {
  version: number
  info: Uint8Array
  aad: Uint8Array
}

export const isKeyBindingId = (id: unknown): id is string =>
  typeof id === 'string' && id.length >= 1 && id.length <= MAX_ID_LEN

export const isEpochNumber = (epoch: unknown): epoch is number =>
  typeof epoch === 'number' && Number.isSafeInteger(epoch) && epoch >= 0

function requireId(name: string, id: string): string {
  if (!isKeyBindingId(id)) throw new WrapError('bad-input', `${name} must be a 1..${MAX_ID_LEN}-char string`)
  return id
}

function requireEpoch(epoch: number): string {
  if (!isEpochNumber(epoch)) throw new WrapError('bad-input', 'epoch must be a non-negative integer')
  return String(epoch)
}

export function requireCmk(cmk: Uint8Array): Uint8Array {
  if (cmk.length !== CMK_BYTES) throw new WrapError('bad-input', 'not a channel media key')
  return cmk
}

export function requireDevicePub(publicKey: Uint8Array): Uint8Array {
  if (!isAcceptableDevicePub(publicKey)) throw new WrapError('bad-pub', 'unacceptable device public key')
  return publicKey
}

/** `shared` is null when the key agreement failed. */
export function requireSharedSecret(shared: Uint8Array | null): Uint8Array {
  if (!shared) throw new WrapError('bad-pub', 'X25519 refused the key')
  if (shared.every((byte) => byte === 0)) throw new WrapError('bad-pub', 'all-zero shared secret')
  return shared
}

/** Length first, so that no two lists of ids give the same bytes. The length of a checked id always fits in two bytes. */
function lp(id: string): Uint8Array {
  const bytes = utf8ToBytes(id)
  return concatBytes(Uint8Array.of(bytes.length >> 8, bytes.length & 0xff), bytes)
}

const labelled = (label: string, ids: string[]) => concatBytes(utf8ToBytes(label), ...ids.map(lp))

const bind = ({ version, infoLabel, aadLabel }: WrapFormat, ids: string[]): WrapBinding => ({
  version,
  info: labelled(infoLabel, ids),
  aad: labelled(aadLabel, ids),
})

const epochIds = (channelId: string, epoch: number) => [requireId('channelId', channelId), requireEpoch(epoch)]

export const mediaBinding = (mediaId: string, keyId: string) =>
  bind(MEDIA_WRAP, [requireId('mediaId', mediaId), requireId('keyId', keyId)])

export const cmkBinding = (channelId: string, epoch: number, keyId: string) =>
  bind(CMK_WRAP, [...epochIds(channelId, epoch), requireId('keyId', keyId)])

export const sealAad = (channelId: string, epoch: number, mediaId: string) =>
  labelled(SEAL_AAD_LABEL, [...epochIds(channelId, epoch), requireId('mediaId', mediaId)])

export const kcvInput = (channelId: string, epoch: number) => labelled(KCV_LABEL, epochIds(channelId, epoch))

export const wrapSalt = ({ ephemeralPub, devicePub }: WrapEphemeral) => concatBytes(ephemeralPub, devicePub)

export function contentKeyBytes({ key, chunkSize }: ContentKey): Uint8Array {
  if (key.length !== KEY_BYTES || !isValidChunkSize(chunkSize)) throw new WrapError('bad-input', 'not a v1 content key')
  const plain = new Uint8Array(PLAIN_LEN)
  plain.set(key)
  new DataView(plain.buffer).setUint32(KEY_BYTES, chunkSize)
  return plain
}

export function contentKeyOf(plain: Uint8Array, carrier: 'wrap' | 'seal'): ContentKey {
  const chunkSize = new DataView(plain.buffer, plain.byteOffset).getUint32(KEY_BYTES)
  if (!isValidChunkSize(chunkSize)) throw new WrapError('bad-wrap', `${carrier} carries a bad chunk size`)
  return { key: plain.slice(0, KEY_BYTES), chunkSize }
}

export interface WrapParts {
  ephemeralPub: Uint8Array
  nonce: Uint8Array
  ciphertext: Uint8Array
}

export const wrapText = (version: number, { ephemeralPub, nonce, ciphertext }: WrapParts): string =>
  bytesToB64Url(concatBytes(Uint8Array.of(version), ephemeralPub, nonce, ciphertext))

function partsOf(wrap: string, { version, plainLength }: WrapFormat): WrapParts | null {
  const bytes = b64UrlOfSize(wrap, CIPHERTEXT_AT + plainLength + TAG_LEN)
  if (bytes?.[0] !== version) return null
  return {
    ephemeralPub: bytes.slice(1, NONCE_AT),
    nonce: bytes.slice(NONCE_AT, CIPHERTEXT_AT),
    ciphertext: bytes.slice(CIPHERTEXT_AT),
  }
}

export const mediaWrapParts = (wrap: string) => partsOf(wrap, MEDIA_WRAP)
export const cmkWrapParts = (wrap: string) => partsOf(wrap, CMK_WRAP)

export function sealParts(seal: string): Omit<WrapParts, 'ephemeralPub'> | null {
  const bytes = b64UrlOfSize(seal, CMK_SEAL_BYTES)
  if (bytes?.[0] !== CMK_SEAL_VERSION) return null
  return { nonce: bytes.slice(1, 1 + NONCE_LEN), ciphertext: bytes.slice(1 + NONCE_LEN) }
}

export const isWrapShape = (wrap: string): boolean => mediaWrapParts(wrap) !== null
export const isCmkWrapShape = (wrap: string): boolean => cmkWrapParts(wrap) !== null
export const isCmkSealShape = (seal: string): boolean => sealParts(seal) !== null
export const isKcvShape = (kcv: string): boolean => b64UrlOfSize(kcv, KCV_BYTES) !== null
