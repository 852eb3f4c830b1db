/*
 * Checks the encoder and decoder against Node's own, then what the decoder drops or refuses.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { b64UrlToBytes, bytesToB64Url } from './base64url.ts'

test('every length agrees with the standard encoding, both ways', () => {
  // Covers each remainder by three, and so each possible count of padding characters.
  for (const bytes of [0, 1, 2, 3, 32, 1000].map((size) => randomBytes(size))) {
    expect(bytesToB64Url(bytes)).toBe(bytes.toString('base64url'))
    expect(b64UrlToBytes(bytes.toString('base64url'))).toEqual(new Uint8Array(bytes))
  }
})

test('spare bits of the last character are dropped', () => {
  // Twelve one-bits: eight make 255, four are spare.
  expect(b64UrlToBytes('__')).toEqual(Uint8Array.of(255))
})

// Five characters leave a remainder of one, too few bits for a byte.
test.each([
  ['ab+d', 'not valid base64url'],
  ['ab/d', 'not valid base64url'],
  ['YQ==', 'not valid base64url'],
  ['abc\n', 'not valid base64url'],
  ['abcde', 'invalid base64url length'],
])('%j is refused', (text, message) => {
  expect(() => b64UrlToBytes(text)).toThrow(expect.objectContaining({ name: 'EnvelopeError', kind: 'parse', message }))
})
