/*
 * Runs the evidence queue inside a media slice with a test clock, and plays the server by
 * answering its frames. The host's read and upload are mocks, so a test can count the reads or
 * hold an upload open. `next` awaits a frame of one type, and `sent` then shows what else went
 * out.
 */
import { expect, test, vi } from 'vitest'
import type { EvidenceItem, MediaUnavailableReason } from '../../../../shared/frames/index.ts'
import { playMedia } from '../sync/test-slice.ts'
import type { ReportEvidenceHost } from './steps.ts'

const item = (mediaId: string, fields: Partial<EvidenceItem> = {}): EvidenceItem => ({
  mediaId,
  kind: 'image',
  mime: 'image/webp',
  bytes: 1,
  sha256: 'a'.repeat(64),
  senderId: 'ann',
  ...fields,
})

const IDS = { reportId: 'r', mediaId: 'a' }

async function reporter() {
  const read = vi.fn<ReportEvidenceHost['readVerified']>(async () => Uint8Array.of(1))
  const put = vi.fn<ReportEvidenceHost['encryptAndPut']>(async () => 'new key')
  const t = await playMedia({ reportEvidenceHost: { readVerified: read, encryptAndPut: put } })
  async function unavailable(reason: MediaUnavailableReason) {
    await t.hear({ type: 'media-unavailable', mediaId: (await t.next('media-fetch')).mediaId, reason })
  }
  return {
    ...t,
    read,
    put,
    unavailable,
    request: (...items: EvidenceItem[]) => t.hear({ type: 'report-evidence-req', reportId: 'r', items }),
    address: () => t.hear({ type: 'media-url', mediaId: 'a', url: 'u', expiresAt: 0, keyEnvelope: 'key' }),
    state: (state: string) => t.hear({ type: 'report-evidence-state', ...IDS, state }),
    grant: () => t.hear({ type: 'report-evidence-grant', ...IDS, aadId: 'aad', url: 'u', headers: {} }),
  }
}

test('a stored item is handed in once by its key, and taken again only after an hour', async () => {
  const t = await reporter()
  // Just the first `a` gets through: the voice note, the size of 1.5 bytes and the id with a path
  // are refused, and the second `a` is already waiting.
  await t.request(item('note', { kind: 'voice' }), item('half', { bytes: 1.5 }), item('../x'), item('a'), item('a'))
  await t.next('media-fetch')
  await t.address()
  expect(await t.next('report-evidence-copy')).toMatchObject({ ...IDS, keyEnvelope: 'key' })
  await t.state('stored')
  await t.pass(59 * 60_000)
  await t.request(item('a'))
  expect(t.sent).toEqual([])
  // 59 and 2 minutes make 61, so the memory of one hour has run out.
  await t.pass(2 * 60_000)
  await t.request(item('a'))
  await t.next('media-fetch')
})

test('the queue shares the answer that a view waits for', async () => {
  const t = await reporter()
  await import('./queue.ts')
  const tile = t.requestUrl('a')
  await t.next('media-fetch')
  await t.request(item('a'))
  await vi.waitFor(() => expect(t.clock.pendingTimers()).toBe(2))
  // This one address must serve both the tile's promise and the queue's copy step.
  await t.address()
  expect(await tile).toMatchObject({ ok: true })
  await t.next('report-evidence-copy')
})

test.each([
  ['need-key', ['report-evidence-upload-req']],
  ['retry', []],
] as const)('after three times "%s", this follows: %j', async (reason, follows) => {
  const t = await reporter()
  await t.request(item('a'))
  // Tries 0 and 1 end in a retry for both reasons. At try 2 `need-key` turns to the upload, while
  // `retry` has used up its retries and the item is dropped.
  for (let tries = 0; tries < 3; tries++) {
    await t.unavailable(reason)
    await t.pass(3000)
  }
  expect(t.sent.map(({ type }) => type)).toEqual(follows)
})

test('copies go first; an expired item is read once, uploaded, and reported until the server has it', async () => {
  const t = await reporter()
  await t.request(item('a', { senderId: 'me' }), item('huge', { kind: 'file', bytes: 40 * 2 ** 20 }))
  await t.unavailable('expired')
  // This answers the fetch for `huge`, whose copy step runs before the upload step of `a`.
  await t.unavailable('expired')
  await t.next('report-evidence-upload-req')
  await t.state('retry')
  // The retry puts `a` behind `huge`, which then settles with no read and no frame because of its
  // size.
  await t.pass(3000)
  await t.next('report-evidence-upload-req')
  await t.grant()
  for (const state of ['retry', 'stored']) {
    expect(await t.next('report-evidence-uploaded')).toMatchObject({ ...IDS, keyEnvelope: 'new key' })
    await t.state(state)
    await t.pass(3000)
  }
  expect(t.sent).toEqual([])
  // The second upload request used the bytes kept on the job, hence a single read.
  expect(t.read.mock.calls).toMatchObject([[{ mediaId: 'a' }, 'own']])
})

test.each([
  ['a reconnection', false, ['report-evidence-uploaded']],
  ['a sign-out', true, []],
])('an upload that is under way at %s', async (_, signsOut, reported) => {
  const t = await reporter()
  let finishUpload = (_key: string) => {}
  t.put.mockReturnValue(new Promise((resolve) => (finishUpload = resolve)))
  await t.request(item('a'))
  await t.unavailable('deleted')
  await t.next('report-evidence-upload-req')
  await t.grant()
  if (signsOut) t.reset()
  await t.connect()
  await t.next('device-key-register')
  // The item is still in hand, so the repeated request must not queue it again; a second
  // `media-fetch` would show in `sent`.
  if (!signsOut) await t.request(item('a'))
  finishUpload('key')
  await t.pass(0)
  await t.state('stored')
  expect(t.sent.map(({ type }) => type)).toEqual(reported)
})
