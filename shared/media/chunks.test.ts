/*
 * Checks the chunk cipher and its key envelope against fixed expectations. One encryptor seals a
 * two-chunk object when the module loads, and the tests share the two results and the envelope,
 * while readers are made afresh so that no turn carries over. By then the encryptor has seen its
 * final chunk, which the case of the reused nonce relies on.
 */
import { createDecipheriv } from 'node:crypto'
import { expect, test } from 'vitest'
import { createDecryptor, createEncryptor } from './chunks.ts'
import { parseKeyEnvelope } from './envelope.ts'

const encryptor = createEncryptor({ transferId: 'm1', chunkSize: 4 })
const { keyEnvelope } = encryptor
const first = await encryptor.encryptChunk(0, Buffer.from('abcd'), false)
const last = await encryptor.encryptChunk(1, Buffer.from('efgh'), true)
const decryptor = (startIndex = 0, transferId = 'm1') => createDecryptor({ transferId, keyEnvelope, startIndex })

test('another client can read a chunk from the written format', () => {
  const nonce = Buffer.from('000000000000000000000001', 'hex')
  const decipher = createDecipheriv('aes-256-gcm', parseKeyEnvelope(keyEnvelope).key, nonce)
  // Eight bytes of index 1, one byte 01 for the final chunk, then 6d31, the UTF-8 of 'm1'. The
  // four ciphertext bytes come first, so the tag starts at offset 4.
  decipher.setAAD(Buffer.from('0000000000000001016d31', 'hex')).setAuthTag(last.subarray(4))
  expect(Buffer.concat([decipher.update(last.subarray(0, 4)), decipher.final()]).toString()).toBe('efgh')
})

test('an object is whole only with its final chunk, and a chunk out of turn spoils nothing', async () => {
  const reader = decryptor()
  await expect(reader.decryptChunk(1, last, true)).rejects.toThrow('expected chunk 0, got 1')
  expect(Buffer.from(await reader.decryptChunk(0, first, false)).toString()).toBe('abcd')
  // Passed unbound, which works because `assertComplete` reads its state from the closure and not
  // from `this`.
  expect(reader.assertComplete).toThrow('stream ended before the final chunk was seen')
  await reader.decryptChunk(1, last, true)
  expect(reader.assertComplete).not.toThrow()
})

// Index and size pass in the first three cases, so only the cipher can refuse them. The short
// chunk has 19 bytes where 4 + 16 are due.
test.each<[string, () => Promise<unknown>, string]>([
  ['another object', () => decryptor(0, 'm2').decryptChunk(0, first, false), 'auth'],
  ['another place', () => decryptor(1).decryptChunk(1, first, false), 'auth'],
  ['an early end', () => decryptor().decryptChunk(0, first, true), 'auth'],
  ['a short chunk', () => decryptor().decryptChunk(0, first.subarray(1), false), 'chunk-size'],
  ['a nonce used again', () => encryptor.encryptChunk(1, Buffer.from('x'), true), 'state'],
])('refuses %s', async (_, attempt, kind) => {
  await expect(attempt()).rejects.toMatchObject({ name: 'EnvelopeError', kind })
})

const SOUND = { cs: 4, k: Buffer.alloc(32).toString('base64url'), alg: 'A256GCM', v: 1 }

test.each([
  [[], 'keyEnvelope must be a JSON object'],
  [{ ...SOUND, x: 1 }, 'unexpected envelope fields: [alg, cs, k, v, x]'],
  [{ ...SOUND, v: '1' }, 'unsupported envelope version 1'],
  [{ ...SOUND, alg: { toString: 0 } }, 'unsupported alg {"toString":0}'],
  [{ ...SOUND, cs: 2 ** 32 }, 'invalid chunkSize 4294967296'],
  [{ ...SOUND, k: 'AAAA' }, 'key must be 32 bytes, got 3'],
])('the envelope %j is refused', (envelope, message) => {
  const parse = () => parseKeyEnvelope(Buffer.from(JSON.stringify(envelope)).toString('base64url'))
  expect(parse).toThrow(expect.objectContaining({ kind: 'parse', message }))
})
