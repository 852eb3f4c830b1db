// How the secret formats write integers, texts and bytes. Each value has exactly one accepted spelling.

import { b64UrlLength, b64UrlToBytes, bytesToB64Url } from '../base64url.ts'
import { ensure, orNull, type SecretErrorKind } from './error.ts'
import { SECRET_UUID_BYTES, U32_MAX } from './limits.ts'

const encoder = new TextEncoder()
const decoder = new TextDecoder()

export const b64u = bytesToB64Url

export const utf8 = (text: string): Uint8Array => encoder.encode(text)

export const isWhole = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max

export function concat(...parts: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

/** Takes the same time wherever two strings of one length differ. */
export function bytesEqual(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false
  let difference = 0
  for (let at = 0; at < a.length; at++) difference |= (a[at] ?? 0) ^ (b[at] ?? 0)
  return difference === 0
}

/** Not the order of the base64url texts: the alphabet doesn't follow the character codes. */
export function compareBytes(a: Uint8Array, b: Uint8Array): number {
  for (let at = 0; at < Math.min(a.length, b.length); at++) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0)
    if (difference !== 0) return difference
  }
  return a.length - b.length
}

export const allDistinct = (texts: readonly string[]): boolean => new Set(texts).size === texts.length

export const u8 = (value: number): Uint8Array => Uint8Array.of(value)

export function u16be(value: number): Uint8Array {
  ensure(isWhole(value, 0, 0xffff), 'bad-input', 'u16')
  return Uint8Array.of(value >>> 8, value)
}

export function u32be(value: number): Uint8Array {
  ensure(isWhole(value, 0, U32_MAX), 'bad-input', 'u32')
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value)
}

export function u64be(value: number): Uint8Array {
  ensure(isWhole(value, 0, Number.MAX_SAFE_INTEGER), 'bad-input', 'u64')
  return concat(u32be(Math.floor(value / 2 ** 32)), u32be(value % 2 ** 32))
}

/** The UTF-8 of a text behind its length as a u16. */
export function lp(text: string): Uint8Array {
  const bytes = utf8(text)
  ensure(bytes.length <= 0xffff, 'bad-input', 'id too long')
  return concat(u16be(bytes.length), bytes)
}

/** The UTF-8 of a text behind its length as a u32. */
export function lp4(text: string): Uint8Array {
  const bytes = utf8(text)
  return concat(u32be(bytes.length), bytes)
}

export function utf8Strict(bytes: Uint8Array, kind: SecretErrorKind = 'bad-roster'): string {
  const text = decoder.decode(bytes)
  ensure(bytesEqual(utf8(text), bytes), kind, 'not UTF-8')
  return text
}

export const wellFormed = (text: string): boolean => text.isWellFormed()

/** Whether `utf8Strict` reads the text back. It doesn't after a leading U+FEFF, which decoding drops. */
export const roundTrips = (text: string): boolean => wellFormed(text) && !text.startsWith('\uFEFF')

/** Only the last characters can hold spare bits, so only they have a second spelling. */
function isCanonical(text: string, bytes: Uint8Array): boolean {
  const wholeGroups = Math.floor(bytes.length / 3)
  return b64u(bytes.subarray(wholeGroups * 3)) === text.slice(wholeGroups * 4)
}

/** The bytes of canonical base64url. Each format words the two ways of failing itself. */
export function canonicalBytes(text: string, kind: SecretErrorKind, notBase64: string, notCanonical: string) {
  const bytes = orNull(() => b64UrlToBytes(text))
  ensure(bytes, kind, notBase64)
  ensure(isCanonical(text, bytes), kind, notCanonical)
  return bytes
}

/** Exactly `size` bytes; `what` names the field in the error. */
export function fromB64(text: unknown, size: number, what: string): Uint8Array {
  ensure(typeof text === 'string', 'bad-input', `${what} is not a string`)
  const wrongSize = `${what} is not exactly ${size} bytes`
  const bytes = canonicalBytes(text, 'bad-input', `${what} is not base64url`, wrongSize)
  ensure(bytes.length === size, 'bad-input', wrongSize)
  return bytes
}

/** One to `max` bytes of canonical base64url, else null. */
export function b64Bytes(text: unknown, max: number): Uint8Array | null {
  if (typeof text !== 'string' || text === '' || text.length > b64UrlLength(max)) return null
  const bytes = orNull(() => b64UrlToBytes(text))
  return bytes && isCanonical(text, bytes) ? bytes : null
}

export const uuidBytes = (uuid: string): Uint8Array => fromB64(uuid, SECRET_UUID_BYTES, 'uuid')
