/*
 * Drives the media slice from outside: a test calls its actions, plays the server's frames with
 * `hear` and reads what was sent from `t.sent`. Time moves only through `pass`, on a manual clock,
 * so timeouts can be met to the millisecond. `next` removes the frame that it returns, so a later
 * look at `t.sent` covers only what followed. `pass(0)` moves no time but lets pending promises
 * run, which a request that first awaits the connection needs before its frame goes out.
 */
import { expect, test, vi } from 'vitest'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { playMedia } from './test-slice.ts'

/**
 * Without a `requestId` this plays a server that does not repeat the id, and the grant goes to
 * whichever request waits.
 */
const grant = (mediaId: string, requestId?: string): ServerFrame => ({
  type: 'media-upload-grant',
  requestId,
  items: [{ mediaId, url: 'u', headers: {} }],
})
const url = (mediaId: string, expiresAt = 0): ServerFrame => ({ type: 'media-url', mediaId, url: 'u', expiresAt })
const RETRY = { ok: false, reason: 'retry' }

test('uploads ask one at a time, and a late grant never goes to the next send', async () => {
  const t = await playMedia()
  const [toX, toY] = [t.requestUpload('dm:x', []), t.requestUpload('dm:y', [], '1d')]
  const forX = await t.next('media-upload-request')
  // One millisecond short of the 20 000 at which a wait ends. The second request is still queued
  // behind the first, so nothing more has been sent.
  await t.pass(19_999)
  expect(t.sent).toEqual([])
  await t.pass(1)
  expect(await toX).toEqual({ ok: false, reason: 'no-reply' })
  const forY = await t.next('media-upload-request')
  expect(forY).toMatchObject({ conversationRef: 'dm:y', retention: '1d', epochs: true })
  // The first grant names the request that has already timed out. No waiter has that id any more,
  // so the grant is dropped, and only the second one settles `toY`.
  await t.hear(grant('x', forX.requestId), grant('y', forY.requestId))
  expect(await toY).toMatchObject({ ok: true, grants: [{ mediaId: 'y' }] })
})

test('an answer without a request id goes to the request that waits', async () => {
  const t = await playMedia()
  // Nobody waits yet, so this grant settles nothing, and it is not kept for the request that
  // follows.
  await t.hear(grant('unasked'))
  const asking = t.requestUpload('dm:x', [])
  await t.next('media-upload-request')
  await t.hear({ type: 'media-upload-refused', reason: 'quota', usedBytes: 9, quotaBytes: 10 })
  expect(await asking).toEqual({
    ok: false,
    reason: 'refused',
    refusal: { reason: 'quota', usedBytes: 9, quotaBytes: 10 },
  })
})

test('offline, every request fails at once and sends nothing', async () => {
  const t = await playMedia({ awaitLive: async () => false })
  const asked = [t.requestUpload('dm:x', []), t.requestUrl('a'), t.requestMedia('dm:x', 'm', 'a'), t.requestUsage()]
  // A failed request resolves with the failure value of its own kind and does not reject, so
  // `Promise.all` can collect them.
  expect(await Promise.all(asked)).toEqual([{ ok: false, reason: 'offline' }, RETRY, 'retry', null])
  expect(t.sent).toEqual([])
})

test('a reset ends every request, and a waiting upload never asks under the next sign-in', async () => {
  const t = await playMedia()
  const uploads = [t.requestUpload('dm:x', []), t.requestUpload('dm:y', [])]
  const others = [t.requestUrl('a'), t.requestMedia('dm:x', 'm', 'a'), t.requestUsage(), t.requestMediaHistory('dm:x')]
  // Lets the first upload and the other requests go out. The second upload stays in the queue,
  // because the first has no answer yet.
  await t.pass(0)
  t.sent.length = 0
  t.reset()
  // The two end in different ways: the first by giving up its waiter, the second because its turn
  // comes after the sign-in it was made under has ended.
  expect(await Promise.all(uploads)).toMatchObject([{ reason: 'no-reply' }, { reason: 'no-reply' }])
  expect(await Promise.all(others)).toEqual([RETRY, 'retry', null, null])
  expect(t.sent).toEqual([])
})

test('a newer request for an address replaces the older, and outlasts a reconnection', async () => {
  const t = await playMedia()
  const [older, newer] = [t.requestUrl('a'), t.requestUrl('a')]
  expect(await older).toEqual(RETRY)
  // A new `auth-ok` resets the requests for expired items but leaves the waiters for addresses
  // alone, so `newer` still gets its answer.
  await t.connect()
  await t.hear({ type: 'media-unavailable', mediaId: 'a', reason: 'need-key', retryAfterMs: 5 })
  expect(await newer).toEqual({ ok: false, reason: 'need-key', retryAfterMs: 5 })
})

test.each([
  ['is used while it lasts', 'a', 30_000, true],
  ['is not used shortly before its end', 'a', 29_999, false],
  ['is ignored when nobody asked', 'b', 60_000, false],
])('a late address %s', async (_, mediaId, remainingMs, isUsed) => {
  const t = await playMedia()
  void t.requestUrl('a')
  await t.next('media-fetch')
  await t.pass(20_000)
  // The wait for `a` has just ended after 20 000 ms, so this address finds nobody waiting. With 30
  // 000 ms left it is kept and used, with 29 999 it is passed over, and `b` was never asked for,
  // so its address is not kept at all.
  await t.hear(url(mediaId, t.clock.now() + remainingMs))
  const asking = t.requestUrl(mediaId)
  await t.pass(20_000)
  expect(await asking).toMatchObject(isUsed ? { ok: true, url: 'u', keyEnvelope: '' } : RETRY)
  // `next` took the first `media-fetch` away, so a frame here means that the server was asked
  // again.
  expect(t.sent).toHaveLength(isUsed ? 0 : 1)
})

test('a page of history answers only the request with its cursor', async () => {
  const t = await playMedia()
  const [first, older] = [t.requestMediaHistory('dm:x'), t.requestMediaHistory('dm:x', 7, 'm7')]
  const page = { type: 'media-history', conversationRef: 'dm:x', hasMore: true } as const
  // The second request ended the first wait with null and set the awaited cursor to 7. The page
  // without `before` is therefore ignored, and the one that repeats 7 settles `older`.
  await t.hear({ ...page, items: [] }, { ...page, items: [], before: 7, hasMore: false })
  expect([await first, await older]).toEqual([null, { items: [], hasMore: false, before: 7 }])
})

test('a removal is not answered by a usage that still lists its item', async () => {
  const t = await playMedia()
  const [usage, removal] = [t.requestUsage(), t.removeServerCopy('a')]
  await t.pass(0)
  const items = [{ mediaId: 'a', bytes: 1, conversationRef: 'dm:x', createdAt: 1 }]
  const frame = { type: 'media-usage', quotaBytes: 9 } as const
  // The first usage still lists `a`, so it answers only the plain request. The second lists
  // nothing, which answers the removal.
  await t.hear({ ...frame, usedBytes: 1, items }, { ...frame, usedBytes: 0, items: [] })
  expect([await usage, await removal]).toMatchObject([{ usedBytes: 1 }, { usedBytes: 0 }])
})

test('requests for an expired item share one frame; they and the reports of bad copies end with the connection', async () => {
  const t = await playMedia()
  const heard = vi.fn()
  t.onRequestState(heard)
  const asking = ['a', 'a', 'b'].map((mediaId) => t.requestMedia('dm:x', 'm', mediaId))
  await t.pass(0)
  for (const mediaId of ['a', 'a']) t.reportBadReserve(mediaId)
  // The two requests for `a` share one frame and `b` has its own. The second report of `a` is held
  // back.
  expect(t.sent.map(({ type }) => type)).toEqual(['media-rerequest', 'media-rerequest', 'media-reserve-bad'])
  await t.hear({ type: 'media-request-state', mediaId: 'a', state: 'waiting' })
  await t.connect()
  expect(await Promise.all(asking)).toEqual(['waiting', 'waiting', 'retry'])
  expect(heard.mock.calls).toEqual([['a', 'waiting']])
  // The reconnection cleared the memory of reports, so the same copy can be reported again.
  t.reportBadReserve('a')
  expect(t.sent.at(-1)?.type).toBe('media-reserve-bad')
})

const UNSENT = { messageId: 'm', mediaIds: ['a'] }

// The boolean is the expected `keepQuarantine`. Undefined means that neither the host nor the
// listeners are told, since the frame lists no media. A missing `fromUserId` counts as somebody
// else.
test.each<[ServerFrame, boolean | undefined]>([
  [{ type: 'dm-deleted', ...UNSENT, fromUserId: 'ann' }, true],
  [{ type: 'dm-deleted', ...UNSENT }, true],
  [{ type: 'dm-deleted', ...UNSENT, fromUserId: 'me' }, false],
  [{ type: 'dm-deleted', ...UNSENT, fromUserId: 'ann', purge: true }, false],
  [{ type: 'group-deleted', ...UNSENT, groupId: 'g' }, false],
  [{ type: 'dm-deleted', messageId: 'm' }, undefined],
])('only the recipient of an unsent direct message keeps a hidden copy (%#)', async (frame, keepQuarantine) => {
  const [onMediaUnsent, hidePictures] = [vi.fn(), vi.fn()]
  const t = await playMedia({ onMediaUnsent })
  t.onUnsent(hidePictures)
  await t.hear(frame)
  expect(hidePictures.mock.calls).toEqual(keepQuarantine === undefined ? [] : [[['a']]])
  expect(onMediaUnsent.mock.calls).toEqual(keepQuarantine === undefined ? [] : [[{ mediaIds: ['a'], keepQuarantine }]])
})
