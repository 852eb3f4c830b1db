/*
 * Runs the holder and evidence hosts over a stubbed store and a stubbed `fetch`. The first test
 * checks that a stored copy counts only if its hash matches, with the hidden copy as second choice
 * for evidence. The second follows an upload through its retries to the key or to "defer".
 */
import { expect, test, vi } from 'vitest'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { memoryStore } from '../transport/test-store.ts'
import { desktopEvidenceHost, desktopMediaHolder } from './desktop-hosts.ts'

/**
 * Both have two bytes, so the length can't tell them apart and the hash has to.
 */
const [RIGHT, WRONG] = [Uint8Array.of(1, 2), Uint8Array.of(2, 1)]
const ITEM = {
  mediaId: 'a',
  kind: 'image',
  mime: 'image/png',
  bytes: 2,
  sha256: await sha256Hex(RIGHT),
  senderId: 'ann',
}
const COPY = { ...ITEM, origin: 'received' } as const
const GRANT = {
  type: 'media-reserve-grant',
  mediaId: 'a',
  reserveId: 'r',
  url: 'u',
  headers: {},
  expiresAt: 0,
} as const

/**
 * Answers with the same bytes for whatever id, extension or origin is asked.
 */
const storeWith = (bytes: Uint8Array, hidden: Uint8Array | null = null) => ({
  ...memoryStore().store,
  read: async () => ({ mime: 'image/png', bytes }),
  readQuarantined: async () => hidden,
})

test('a copy with another hash is neither served nor evidence, but a hidden one that matches is evidence', async () => {
  const holder = desktopMediaHolder(storeWith(WRONG))
  expect([await holder.has(COPY), await holder.encryptAndPut(COPY, GRANT)]).toEqual([false, null])
  expect(await desktopEvidenceHost(storeWith(WRONG, WRONG)).readVerified(ITEM, 'received')).toBeNull()
  expect(await desktopEvidenceHost(storeWith(WRONG, RIGHT)).readVerified(ITEM, 'received')).toBe(RIGHT)
})

test.each([
  [2, { keyEnvelope: expect.any(String) }],
  [3, 'defer'],
])('an upload is tried three times (%i failures)', async (failures, outcome) => {
  let attempts = 0
  // With 2 failures the third attempt succeeds; with 3 none of the attempts does.
  vi.stubGlobal('fetch', async () => ({ ok: ++attempts > failures, status: 500 }))
  // Records the delay that was asked for but runs at once, which keeps the test fast.
  const after = vi.fn<Clock['after']>((_ms, run) => systemClock.after(0, run))
  expect(await desktopMediaHolder(storeWith(RIGHT), { ...systemClock, after }).encryptAndPut(COPY, GRANT)).toEqual(
    outcome,
  )
  expect(after.mock.calls.map(([ms]) => ms)).toEqual([1000, 3000])
  vi.unstubAllGlobals()
})
