import { EnvelopeError } from './envelope-error.ts'

const URL_SAFE = /^[A-Za-z0-9_-]*$/

export const b64UrlLength = (byteCount: number): number => Math.ceil((byteCount * 4) / 3)

/** Without padding. */
export function bytesToB64Url(bytes: Uint8Array): string {
  const binary = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
  return btoa(binary).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}

/** Refuses padding and white space. The last character's spare bits are dropped unchecked. */
export function b64UrlToBytes(text: string): Uint8Array<ArrayBuffer> {
  if (!URL_SAFE.test(text)) throw new EnvelopeError('parse', 'not valid base64url')
  if (text.length % 4 === 1) throw new EnvelopeError('parse', 'invalid base64url length')
  return Uint8Array.from(atob(text.replaceAll('-', '+').replaceAll('_', '/')), (char) => char.charCodeAt(0))
}

/** The bytes of a text that holds exactly `byteCount` of them, else null. */
export const b64UrlOfSize = (text: string, byteCount: number): Uint8Array<ArrayBuffer> | null =>
  text.length === b64UrlLength(byteCount) && URL_SAFE.test(text) ? b64UrlToBytes(text) : null
