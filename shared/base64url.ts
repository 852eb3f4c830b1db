import { EnvelopeError } from './media/envelope-error.ts'

const URL_SAFE = /^[A-Za-z0-9_-]*$/
/** Few enough to be the arguments of one call. */
const CHUNK_BYTES = 8192

export const b64UrlLength = (byteCount: number): number => Math.ceil((byteCount * 4) / 3)

/** Without padding. */
export function bytesToB64Url(bytes: Uint8Array): string {
  let binary = ''
  for (let at = 0; at < bytes.length; at += CHUNK_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(at, at + CHUNK_BYTES))
  }
  return btoa(binary).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}

/** Refuses padding and white space. The last character's spare bits are dropped unchecked. */
export function b64UrlToBytes(text: string): Uint8Array<ArrayBuffer> {
  if (!URL_SAFE.test(text)) throw new EnvelopeError('parse', 'not valid base64url')
  if (text.length % 4 === 1) throw new EnvelopeError('parse', 'invalid base64url length')
  const binary = atob(text.replaceAll('-', '+').replaceAll('_', '/'))
  // A plain loop: `Uint8Array.from` is many times slower, which shows with a long secret message.
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}

/** The bytes of a text that holds exactly `byteCount` of them, else null. */
export const b64UrlOfSize = (text: string, byteCount: number): Uint8Array<ArrayBuffer> | null =>
  text.length === b64UrlLength(byteCount) && URL_SAFE.test(text) ? b64UrlToBytes(text) : null
