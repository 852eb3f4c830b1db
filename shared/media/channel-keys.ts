// A channel has one media key (CMK) for each epoch. Content keys are sealed under it once, however many members it has.
import { concatBytes } from '@noble/hashes/utils.js'
import { b64UrlOfSize, bytesToB64Url } from '../base64url.ts'
import { type ContentKey, serializeKeyEnvelope } from './envelope.ts'
import { aesGcm, exactBytes, randomBytes } from './web-crypto.ts'
import {
  CMK_BYTES,
  CMK_SEAL_VERSION,
  contentKeyBytes,
  contentKeyOf,
  KCV_BYTES,
  kcvInput,
  NONCE_LEN,
  requireCmk,
  sealAad,
  sealParts,
  WrapError,
} from './wrap-formats.ts'

export interface EpochKey {
  channelId: string
  epoch: number
  cmk: Uint8Array
}

export const generateCmk = (): Uint8Array => randomBytes(CMK_BYTES)

const HMAC = { name: 'HMAC', hash: 'SHA-256' }

/**
 * The imported key can't be exported again. It allows both uses because cmkKcv signs and
 * cmkMatchesKcv verifies.
 */
const kcvKey = (cmk: Uint8Array) =>
  crypto.subtle.importKey('raw', exactBytes(requireCmk(cmk)), HMAC, false, ['sign', 'verify'])

/** The key check value: tells an epoch's key from a wrong one without decrypting anything. */
export async function cmkKcv(cmk: Uint8Array, channelId: string, epoch: number): Promise<string> {
  // The channel and epoch go into the signed input, so a check value belongs to that pair as well
  // as to the key. The same three arguments give the same string each time.
  const input = exactBytes(kcvInput(channelId, epoch))
  return bytesToB64Url(new Uint8Array(await crypto.subtle.sign(HMAC, await kcvKey(cmk), input)))
}

/** Compares in constant time. A malformed `kcv` matches nothing. */
export async function cmkMatchesKcv(cmk: Uint8Array, channelId: string, epoch: number, kcv: string): Promise<boolean> {
  const given = b64UrlOfSize(kcv, KCV_BYTES)
  // A malformed value ends here before the key is imported. Otherwise verify recomputes the HMAC
  // and does the comparison itself; comparing strings would lose the constant time.
  return given !== null && crypto.subtle.verify(HMAC, await kcvKey(cmk), given, exactBytes(kcvInput(channelId, epoch)))
}

/**
 * The ids are spread into sealAad in this order. Channel and media id are both strings, so the
 * compiler won't notice if they are swapped.
 */
type SealedFor = [cmk: Uint8Array, channelId: string, epoch: number, mediaId: string]

export async function sealContentKey(content: ContentKey, ...[cmk, ...ids]: SealedFor): Promise<string> {
  // One CMK seals many content keys, and AES-GCM breaks down when a nonce repeats under the same
  // key, so each seal draws a new one.
  const nonce = randomBytes(NONCE_LEN)
  const ciphertext = await aesGcm(requireCmk(cmk), 'encrypt')(nonce, sealAad(...ids), contentKeyBytes(content))
  // The version and nonce stand in the open before the ciphertext, because opening needs them
  // first. sealParts must take apart this same layout.
  return bytesToB64Url(concatBytes(Uint8Array.of(CMK_SEAL_VERSION), nonce, ciphertext))
}

async function openContentKey(seal: string, ...[cmk, ...ids]: SealedFor): Promise<ContentKey> {
  const aad = sealAad(...ids)
  const decrypt = aesGcm(requireCmk(cmk), 'decrypt')
  const parts = sealParts(seal)
  if (!parts) throw new WrapError('bad-wrap', 'not a content key seal')
  // A wrong key, other ids and altered bytes all fail alike here, and get the same code as a
  // malformed seal. Errors from contentKeyOf lie outside this catch and keep their own form.
  const plain = await decrypt(parts.nonce, aad, parts.ciphertext).catch(() => {
    throw new WrapError('bad-wrap', 'seal failed authentication')
  })
  return contentKeyOf(plain, 'seal')
}

export const openContentKeyToEnvelope = async (seal: string, ...sealedFor: SealedFor): Promise<string> =>
  serializeKeyEnvelope(await openContentKey(seal, ...sealedFor))
