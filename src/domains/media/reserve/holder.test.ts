/*
 * Plays the server towards a media slice whose holder host is a stub, and checks the frames that
 * the slice sends back. Each test starts from `offering`, which announces "a" as wanted and
 * returns once the slice has asked to serve it. The tests then feed grants or refusals, move the
 * clock with `pass`, and read the next frame of a type or the whole list in `sent`. Calls of `put`
 * stand for uploads, so their number tells a fresh upload from a repeated answer.
 */
import { expect, test, vi } from 'vitest'
import type { WantedItem } from '../../../../shared/frames/index.ts'
import { createEncryptor } from '../../../../shared/media/chunks.ts'
import { playMedia } from '../sync/test-slice.ts'
import type { MediaHolderHost } from './serve.ts'

const { keyEnvelope } = createEncryptor({ transferId: 'r' })

/**
 * The defaults pass the checks on the frame, so a test overrides just the field that it wants
 * refused.
 */
const wanted = (mediaId: string, fields: Partial<WantedItem> = {}): WantedItem => ({
  mediaId,
  mime: 'image/webp',
  bytes: 5,
  sha256: 'a'.repeat(64),
  senderId: 'ann',
  ...fields,
})

/** Has offered "a". */
async function offering(...more: WantedItem[]) {
  // Three answers: a rejection for "unreadable", false for "missing" and true for any other id.
  const has: MediaHolderHost['has'] = async ({ mediaId }) =>
    mediaId === 'unreadable' ? Promise.reject(new Error('disk')) : mediaId !== 'missing'
  const put = vi.fn<MediaHolderHost['encryptAndPut']>(async () => ({ keyEnvelope }))
  const t = await playMedia({ mediaHolder: { has, encryptAndPut: put } })
  await t.hear({ type: 'media-wanted', items: [wanted('a'), ...more] })
  await t.next('media-reserve-request')
  const grant = (reserveId: string, devices = [t.listed]) =>
    t.hear({
      type: 'media-reserve-grant',
      mediaId: 'a',
      reserveId,
      url: 'u',
      headers: {},
      expiresAt: t.clock.now() + 50_000,
      devices,
    })
  return { ...t, put, grant }
}

test('two pictures are offered at a time; what is missing or no picture is declined; doubt gets no answer', async () => {
  // The stub's `has` would say yes to these three, so their refusal comes from the checks on type,
  // size and id.
  const unservable = [wanted('v', { mime: 'video/mp4' }), wanted('big', { bytes: 2 ** 23 + 1 }), wanted('../x')]
  const t = await offering(wanted('b'), wanted('c'), wanted('unreadable'), wanted('missing'), ...unservable)
  expect(await t.next('media-reserve-request')).toMatchObject({ mediaId: 'b' })
  // One frame carries the refusals in the order of the items. "unreadable" is absent, since a
  // failed read proves nothing.
  expect(await t.next('media-have')).toMatchObject({ mediaIds: ['missing', 'v', 'big', '../x'], has: false })
  await t.grant('r1')
  const { wraps } = await t.next('media-reserve-done')
  expect(await t.host.unwrap('r1', 'k1', wraps?.[0]?.wrap ?? '')).toBe(keyEnvelope)
  expect(await t.next('media-reserve-request')).toMatchObject({ mediaId: 'c' })
})

test('a late grant is served, a repeated one is answered without an upload, a new reserve is uploaded again', async () => {
  const t = await offering()
  // No grant comes for a minute, so the one that follows has to work even if the offer has timed
  // out.
  await t.pass(60_000)
  await t.grant('r1')
  const done = await t.next('media-reserve-done')
  await t.grant('r1')
  expect(await t.next('media-reserve-done')).toEqual(done)
  await t.grant('r2')
  expect(await t.next('media-reserve-done')).toMatchObject({ reserveId: 'r2' })
  expect(t.put).toHaveBeenCalledTimes(2)
})

test('a new reserve that is granted during the upload replaces the old one', async () => {
  const t = await offering()
  // Not awaited, so that r2 arrives while the upload for r1 is still under way.
  void t.grant('r1')
  await t.grant('r2')
  expect(await t.next('media-reserve-done')).toMatchObject({ reserveId: 'r2' })
})

test('a busy server is asked three more times', async () => {
  const t = await offering()
  for (const asksAgain of [1, 1, 1, 0]) {
    await t.hear({ type: 'media-reserve-refused', mediaId: 'a', reason: 'busy' })
    expect(t.sent).toEqual([])
    await t.pass(5000)
    expect(t.sent.splice(0)).toHaveLength(asksAgain)
  }
})

test('a failed upload is tried again while the grant lasts', async () => {
  const t = await offering()
  t.put.mockResolvedValue('defer')
  await t.grant('r1')
  // Uploads happen at 0 and 30 seconds. The grant lasts 50, so a third at 60 must not come, and no
  // timer may be left.
  for (let waits = 0; waits < 3; waits++) await t.pass(30_000)
  expect(t.put).toHaveBeenCalledTimes(2)
  expect([t.sent, t.clock.pendingTimers()]).toEqual([[], 0])
})

test('a grant without anyone to give the key to is declined', async () => {
  const t = await offering()
  await t.grant('r1', [])
  expect(await t.next('media-have')).toMatchObject({ mediaIds: ['a'] })
  expect(t.put).not.toHaveBeenCalled()
})

test.each([
  ['is reported on the next connection', false, ['media-reserve-done']],
  ['is forgotten with the sign-in', true, []],
])('an upload that ended offline %s', async (_, signsOut, reported) => {
  const t = await offering()
  const offline = vi.fn(async () => false)
  t.options.awaitLive = offline
  await t.grant('r1')
  // The upload has to reach its wait for a connection before the test signs out or connects.
  await vi.waitFor(() => expect(offline).toHaveBeenCalled())
  if (signsOut) t.reset()
  t.options.awaitLive = async () => true
  await t.connect()
  expect(t.sent.map(({ type }) => type).filter((type) => type !== 'device-key-register')).toEqual(reported)
})
