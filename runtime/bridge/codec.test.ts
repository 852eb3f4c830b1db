/*
 * Sends values through encode and straight back through decode, with no socket between, and
 * compares strictly, so that a changed type or a dropped undefined property fails too.
 */
import { expect, test } from 'vitest'
import { decode, encode } from './codec.ts'

const cross = (value: unknown) => decode(encode(value))

test.each([
  ['what JSON has no word for', [undefined, Number.NaN, -Infinity, 2n ** 70n, { absent: undefined }]],
  ['collections and dates', new Map([[new Date(5), new Set(['ä', '\ud83d'])]])],
  ['a record that looks like a tag', { $: ['bytes', 0, null] }],
  ['bytes of odd lengths before wider numbers', [Uint8Array.of(1), Float64Array.of(0.5), new ArrayBuffer(0)]],
  ['a view of bytes', new DataView(Uint8Array.of(1, 2).buffer)],
])('%s crosses unchanged', (_, value) => {
  expect(cross(value)).toStrictEqual(value)
})

// Node takes small Buffers from a shared pool, so these two bytes sit amid other memory; the
// length check shows that none of it came along.
test('a slice of a Buffer arrives as a Uint8Array of only its own bytes', () => {
  const bytes = decode<Uint8Array>(encode(Buffer.from('secret').subarray(1, 3)))
  expect(bytes).toStrictEqual(new TextEncoder().encode('ec'))
  expect(bytes.buffer.byteLength).toBe(2)
})

test('a function is refused', () => {
  expect(() => encode({ run() {} })).toThrow('could not be cloned')
})
