/*
 * Seals one message for its readers: it draws a fresh content key and nonce, builds the header,
 * encrypts the payload, and wraps the content key for each audience device and each given HK
 * owner. The header has to be encoded before the encryption, because its bytes go into the
 * additional data that AES-GCM authenticates. No state outlives a call, and the content key is
 * returned only inside wraps.
 */
import { gcm } from '@noble/ciphers/aes.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { allDistinct, b64u, fromB64 } from '../bytes.ts'
import { ensure } from '../error.ts'
import { hkIdOf } from '../keys.ts'
import { KEY_BYTES, NONCE_BYTES } from '../limits.ts'
import { messageAad, messageKeys, sealHkWrap, wrapMessageKey } from './content-key.ts'
import { decodeHeader, encodeHeader, headerVersion } from './header.ts'
import { encodePayload } from './payload.ts'
import {
  type DeviceWrap,
  ENVELOPE_V2_VERSION,
  type MessageHeader,
  type MessagePayload,
  type OwnedHkWrap,
} from './types.ts'

export interface MessageToSeal extends Pick<MessageHeader, 'kind' | 'uuid' | 'editSeq' | 'sentAt'> {
  from: Omit<MessageHeader['from'], 'head'>
  to: Omit<MessageHeader['to'], 'head'>
  audience: readonly { sdId: string; xPub: string }[]
  payload: MessagePayload
  /** The two roster hashes. With them the message goes as version 2. */
  heads?: { from: string; to: string }
  hkWrapsTo?: readonly { userId: string; hkPub: string }[]
}

/** Not signed yet: the vault signs `headerB64` and `ctHash`. */
interface SealedMessage {
  headerB64: string
  ct: string
  ctHash: Uint8Array
  wraps: DeviceWrap[]
  hkWraps: OwnedHkWrap[]
}

function headerOf(message: MessageToSeal, nonce: Uint8Array, keyCommit: Uint8Array): MessageHeader {
  const { kind, uuid, editSeq, sentAt, from, to, heads } = message
  // Without heads no version is set, which the header type reads as 1.
  const parties = heads
    ? ({ version: ENVELOPE_V2_VERSION, from: { ...from, head: heads.from }, to: { ...to, head: heads.to } } as const)
    : { from, to }
  const audience = message.audience.map(({ sdId }) => sdId)
  return { kind, uuid, editSeq, sentAt, ...parties, audience, nonce: b64u(nonce), keyCommit: b64u(keyCommit) }
}

export function sealMessage(message: MessageToSeal): SealedMessage {
  const { audience, hkWrapsTo = [] } = message
  // The key derivation and both kinds of wrap take this same triple, so a wrap belongs to one edit
  // of one message.
  const version = [message.from.userId, message.uuid, message.editSeq] as const
  const ck = randomBytes(KEY_BYTES)
  const nonce = randomBytes(NONCE_BYTES)
  const { encKey, keyCommit } = messageKeys(ck, ...version)
  const headerBytes = encodeHeader(headerOf(message, nonce, keyCommit))
  // Kind and version for the payload are read back from the encoded bytes, so they match what gets
  // signed and not merely what the caller passed.
  const header = decodeHeader(headerBytes)
  const payload = encodePayload(message.payload, header.kind, headerVersion(header))
  const ct = gcm(encKey, nonce, messageAad(headerBytes)).encrypt(payload)
  const wraps = audience.map(({ sdId, xPub }) => ({
    sdId,
    wrap: wrapMessageKey(ck, ...version, sdId, fromB64(xPub, KEY_BYTES, 'xPub')),
  }))
  // Two entries for one userId are refused even if their keys differ; an empty list passes.
  ensure(allDistinct(hkWrapsTo.map(({ userId }) => userId)), 'bad-input', 'one HK wrap per owner')
  const hkWraps = hkWrapsTo.map(({ userId, hkPub }) => ({
    userId,
    hkId: hkIdOf(hkPub),
    wrap: sealHkWrap(ck, ...version, userId, hkPub),
  }))
  return { headerB64: b64u(headerBytes), ct: b64u(ct), ctHash: sha256(ct), wraps, hkWraps }
}
