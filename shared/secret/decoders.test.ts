/*
 * Feeds the decoders damaged, random and awkward input and checks that they refuse it with a
 * `SecretError` or read it in one exact way. `damaged` varies a valid sample from the vectors,
 * `codec` decodes the result and encodes it again, and `outcome` turns an expected refusal into a
 * plain value to compare. The later tests pin the edges of base64url, u64, user ids and device
 * labels, partly with fixed cases and partly with generated text.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { b64UrlToBytes } from '../base64url.ts'
import { b64Bytes, b64u, concat, fromB64, lp, u64be } from './bytes.ts'
import { isSecretLabel, secretLabelOf } from './device-label.ts'
import { SecretError } from './error.ts'
import { isSecretUserId } from './ids.ts'
import { decodeHeader, encodeHeader } from './message/header.ts'
import { decodePayload, encodePayload } from './message/payload.ts'
import { Reader } from './reader.ts'
import { decodeRoster, decodeRosterV2 } from './roster/decode.ts'
import { encodeRoster, encodeRosterV2 } from './roster/encode.ts'
import { openAnyRoster } from './roster/signed.ts'
import vectors from './vectors.json' with { type: 'json' }

/** The bytes with a few of them replaced, dropped or added somewhere. */
const damaged = (text: string) =>
  fc.tuple(fc.nat(), fc.nat(2), fc.uint8Array({ maxLength: 2 })).map(([place, dropped, added]) => {
    const bytes = b64UrlToBytes(text)
    // The modulus is one above the length so that bytes can also be added at the very end: with 5
    // bytes, place 11 gives 11 % 6 = 5. Dropping past the end is harmless, as `subarray` clamps
    // its start.
    const at = place % (bytes.length + 1)
    return concat(bytes.subarray(0, at), added, bytes.subarray(at + dropped))
  })

function outcome<Value>(step: () => Value): Value | SecretError {
  try {
    return step()
  } catch (error) {
    // Anything but a `SecretError`, such as a `TypeError` from a decoder, goes on up and fails the
    // test.
    if (error instanceof SecretError) return error
    throw error
  }
}

function codec<Value>(decode: (bytes: Uint8Array) => Value, encode: (value: Value) => Uint8Array) {
  return (bytes: Uint8Array) => {
    const value = outcome(() => decode(bytes))
    // Encoding stands outside `outcome`, so a value that was decoded but can't be encoded fails
    // the property.
    return value instanceof SecretError ? value.kind : encode(value)
  }
}

const payloadCodec = (version: 1 | 2) =>
  codec(
    (bytes) => decodePayload(bytes, 'edit', version),
    (payload) => encodePayload(payload, 'edit', version),
  )

test.each([
  ['roster 1', vectors.rosterV1.signed.roster, codec(decodeRoster, encodeRoster), 'bad-roster'],
  ['roster 2', vectors.rosterV2.signed.roster, codec(decodeRosterV2, encodeRosterV2), 'bad-roster'],
  ['header 1', vectors.messageV1.header, codec(decodeHeader, encodeHeader), 'bad-envelope'],
  ['header 2', vectors.messageV2.header, codec(decodeHeader, encodeHeader), 'bad-envelope'],
  ['payload 1', vectors.messageV1.payload, payloadCodec(1), 'bad-envelope'],
  ['payload 2', vectors.messageV2.payload, payloadCodec(2), 'bad-envelope'],
])('%s: any bytes are refused with the format’s error, or are the one spelling', (_, sample, recode, kind) => {
  fc.assert(
    fc.property(fc.oneof({ arbitrary: damaged(sample), weight: 9 }, fc.uint8Array({ size: 'medium' })), (bytes) => {
      // Two results pass: the format's own error kind, or exactly the bytes that went in. A
      // decoder that took a second spelling would give back different bytes here.
      expect([kind, bytes]).toContainEqual(recode(bytes))
    }),
    { numRuns: 500 },
  )
})

test('no change to a signed roster opens', () => {
  const { signed } = vectors.rosterV2
  const changed = fc.oneof(
    damaged(signed.roster).map((bytes) => ({ ...signed, roster: b64u(bytes) })),
    damaged(signed.sig).map((bytes) => ({ ...signed, sig: b64u(bytes) })),
  )
  // Damage can leave the bytes as they were, by dropping and adding nothing or by putting the same
  // byte back, and such an entry would rightly open.
  const hostile = changed.filter(({ roster, sig }) => roster !== signed.roster || sig !== signed.sig)
  fc.assert(
    fc.property(
      fc.oneof(hostile, fc.jsonValue()),
      (entry) => outcome(() => openAnyRoster(entry)) instanceof SecretError,
    ),
  )
})

test('base64url is accepted exactly as it is written', () => {
  fc.assert(
    fc.property(fc.uint8Array({ minLength: 1 }), (bytes) => {
      const text = Buffer.from(bytes).toString('base64url')
      expect(fromB64(text, bytes.length, 'x')).toEqual(bytes)
      // One byte less of room already makes the text too long, because unpadded base64url grows
      // with each byte.
      expect(b64Bytes(text, bytes.length - 1)).toBeNull()
    }),
  )
  // 22 characters carry 132 bits and 16 bytes need 128, so the last character has 4 spare bits.
  // The final B sets one of them, where the canonical text ends in A.
  expect(() => fromB64(`${'A'.repeat(21)}B`, 16, 'sdId')).toThrow('sdId is not exactly 16 bytes')
})

test('a u64 ends at the last safe integer, and what is read is a copy', () => {
  expect(new Reader(u64be(Number.MAX_SAFE_INTEGER)).u64()).toBe(Number.MAX_SAFE_INTEGER)
  // 0x20 in the second byte is 2 ** 53, one more than the last safe integer.
  expect(() => new Reader(Uint8Array.of(0, 0x20, 0, 0, 0, 0, 0, 0)).u64()).toThrow('u64 out of range')
  for (const value of [-1, 0.5, 2 ** 53]) expect(() => u64be(value)).toThrow('u64')
  // A `Buffer` is used because its `slice` shares memory, unlike that of a plain `Uint8Array`.
  // Zeroing the source shows whether `take` really copied.
  const source = Buffer.of(1, 2)
  const taken = new Reader(source).take(2)
  source.fill(0)
  expect([...taken]).toEqual([1, 2])
})

const trickyText = fc.string({ unit: fc.constantFrom(...'a €😀\u0301\uFE0F\uFEFF\u200D\n', '\uD800'), maxLength: 60 })

test('every accepted user id is read back', () => {
  fc.assert(fc.property(trickyText, (id) => !isSecretUserId(id) || new Reader(lp(id)).str() === id))
  // The limit counts UTF-8 bytes: 43 euro signs are only 43 characters but 129 bytes, and are
  // refused like 129 letters.
  const ids = ['a'.repeat(128), 'a'.repeat(129), '€'.repeat(43), '', '\uFEFFada', 'a\uD800']
  expect(ids.filter(isSecretUserId)).toEqual([ids[0]])
})

test('a device label holds nothing invisible, and any input gives one', () => {
  // Length is counted in code points, so 40 emoji fit although they take 80 UTF-16 units.
  const accepted = ['😀'.repeat(40), 'e\u0301', '❤\uFE0F']
  const refused = [' ', 'a'.repeat(41), `${'a'.repeat(40)}\uFE0F`, '\u0301a', '\uFE0Fa', 'a \uFE0F', 'a\uFE0F\uFE0F']
  expect([...accepted, ...refused, '👩\u200D💻', 'a\u202Eb', 'a\uD800'].filter(isSecretLabel)).toEqual(accepted)
  const made = ['  My \n PC ', '❤\uFE0F', '\u0301a', '\u200B', 7].map((name) => secretLabelOf(name, 'Computer'))
  expect(made).toEqual(['My PC', '❤', 'Computer', 'Computer', 'Computer'])
  fc.assert(fc.property(trickyText, (name) => isSecretLabel(secretLabelOf(name, 'Computer'))))
})
