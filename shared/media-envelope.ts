import { bytesToB64Url } from './base64url.ts'

export const KEY_BYTES = 32
const ENVELOPE_VERSION = 1
const ENVELOPE_ALG = 'A256GCM'

/** What it takes to decrypt one media object. */
export interface ContentKey {
  key: Uint8Array
  chunkSize: number
}

/** Wraps and seals carry the chunk size in four bytes. */
export const isValidChunkSize = (size: number): boolean => Number.isInteger(size) && size >= 1 && size < 2 ** 32

export function serializeKeyEnvelope({ key, chunkSize }: ContentKey): string {
  const envelope = { v: ENVELOPE_VERSION, alg: ENVELOPE_ALG, k: bytesToB64Url(key), cs: chunkSize }
  return bytesToB64Url(new TextEncoder().encode(JSON.stringify(envelope)))
}
