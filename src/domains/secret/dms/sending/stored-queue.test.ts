/*
 * Sends queue entries through their stored form and back, and checks what is kept, dropped or
 * trimmed. Each test spoils or multiplies a sound entry, then looks at what the reader makes of
 * it.
 */
import { expect, test } from 'vitest'
import { SECRET_OUTBOX_MAX_CHARS } from '../../../../../shared/outbox.ts'
import type { SecretPendingSend, SendFrame } from '../state.ts'
import { parseSecretOutbox, serializeSecretOutbox } from './stored-queue.ts'

const WRAP = { sdId: 'a'.repeat(22), wrap: 'w'.repeat(124) }
const [V1, V2] = ['AQEA', 'AgEA']

/**
 * A sound entry unless `frame` overrides a field, so each case differs from a valid one in a
 * single point.
 */
function entry(clientNonce: string, frame: Partial<SendFrame> = {}, text = 'words'): SecretPendingSend {
  const sealed = { header: V1, ct: 'c', sig: 's'.repeat(86), wraps: [WRAP], ...frame }
  const sendFrame = { type: 'secret-dm-send', toUserId: 'kit', clientNonce, ...sealed } as const
  return { clientNonce, peerId: 'kit', text, at: 1, state: 'sending', sent: true, frame: sendFrame }
}

/**
 * The trip through JSON text drops undefined fields, as storing does.
 */
const readBack = (pending: SecretPendingSend[], userId = 'me') =>
  parseSecretOutbox(JSON.parse(JSON.stringify(serializeSecretOutbox('me', pending))), userId).entries

test.each<[string, Partial<SendFrame>]>([
  ['another recipient', { toUserId: 'eve' }],
  ['a short signature', { sig: 's'.repeat(85) }],
  ['no wraps', { wraps: [] }],
  ['a short wrap', { wraps: [WRAP, { ...WRAP, wrap: 'w' }] }],
  ['a ciphertext too long for its version', { ct: 'c'.repeat(8481) }],
])('a frame with %s is dropped, and its words stay', (_, frame) => {
  const [read] = readBack([entry('n', frame)])
  // `sent` stays true without the frame, so a later Retry still asks the server before it seals
  // the words again.
  expect([read?.text, read?.reason, read?.sent, read?.frame]).toEqual(['words', 'secret-stale', true, undefined])
})

test('only the newest fifty messages of this account come back, each once', () => {
  // The numbers run from n0 to n58, with n58 twice. The last fifty entries start at n10, and
  // dropping the repeat leaves 49. The choice has no text and takes no place.
  const many = Array.from({ length: 60 }, (_, at) => entry(`n${Math.min(at, 58)}`))
  const read = readBack([...many, entry('choice', {}, '')])
  expect([read.length, read[0]?.clientNonce, read[0]?.state]).toEqual([49, 'n10', 'waiting'])
  expect(readBack(many, 'eve')).toEqual([])
  expect(serializeSecretOutbox('me', [entry('choice', {}, '')])).toBeNull()
})

test('a queue over the cap gives up its newest frames and none of its words', () => {
  const long = { header: V2, ct: 'c'.repeat(200_000) }
  // Texts come to 2 million characters and ciphertexts to 8 million, so giving up frames is
  // enough.
  const pending = Array.from({ length: 40 }, (_, at) => entry(`n${at}`, long, '語'.repeat(50_000)))
  expect(JSON.stringify(serializeSecretOutbox('me', pending)).length).toBeLessThanOrEqual(SECRET_OUTBOX_MAX_CHARS)
  const read = readBack(pending)
  expect([read.length, read[0]?.state, read[39]?.state]).toEqual([40, 'waiting', 'failed'])
  // Trimming works on copies; the live queue must keep its frames.
  expect(pending[39]?.frame).toBeDefined()
})
