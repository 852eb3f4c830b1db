import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { request as httpRequest } from 'node:http'
import { expect, test } from 'vitest'
import { HOUR_MS } from '../../shared/days.ts'
import type { SendExtra } from '../../shared/frames/index.ts'
import { MAX_MEDIA_FILE_BYTES, MAX_MEDIA_IMAGE_BYTES } from '../../shared/limits.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { PERM } from '../../shared/permissions.ts'
import { startService } from '../index.ts'
import { answersTo, communityScene } from '../testing/community-scene.ts'
import { dataFolder } from '../testing/data-folder.ts'
import { answerOf, sendFrame, uploadRequest, withMedia } from '../testing/media-device.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

const PICTURE = randomBytes(300)

async function twoFriends(options?: Parameters<typeof scene>[0]) {
  const base = await scene(options)
  const [a, b] = [await withMedia(await base.device(base.ada)), await withMedia(await base.device(base.ben))]
  return { ...base, a, b, toBen: `dm:${base.ben.id}` }
}

test('a picture opens for those who read its conversation now, and until it is unsent', async () => {
  const { service, a, b, ada, ben, eve, device, toBen } = await twoFriends()
  service.makeFriends(ada.id, eve.id)
  const e = await withMedia(await device(eve))
  const unnamed = await a.upload(toBen, PICTURE)
  const [kept, unsent] = [await a.post(toBen, PICTURE), await a.post(toBen, PICTURE)]
  expect(JSON.stringify(await b.take())).not.toMatch(/wrap|keyEnvelope/i)
  expect([await a.open(kept.mediaId), await b.open(kept.mediaId)]).toEqual([PICTURE, PICTURE])
  expect([await e.open(kept.mediaId), await b.open(unnamed.mediaId)]).toEqual(['not-allowed', 'not-allowed'])
  const page = await answerOf(b, { type: 'media-history-req', conversationRef: `dm:${ada.id}` }, 'media-history')
  expect(page.items.map(({ messageId }) => messageId)).toEqual([unsent.messageId, kept.messageId])

  await answersTo(a, { type: 'dm-delete', messageId: unsent.messageId })
  expect(await b.takeOnly('dm-deleted')).toMatchObject([{ mediaIds: [unsent.mediaId], fromUserId: ada.id }])
  expect([await b.open(unsent.mediaId), (await service.storedObjects()).length]).toEqual(['deleted', 2])
  await answersTo(a, { type: 'block-user', userId: ben.id })
  expect(await b.open(kept.mediaId)).toBe('not-allowed')
  expect(
    await answerOf(b, { type: 'media-history-req', conversationRef: `dm:${ada.id}` }, 'media-history'),
  ).toMatchObject({ items: [] })
})

test('a message can name only what was granted for it, with the keys in the granted form', async () => {
  const { service, a, b, ada, ben, toBen } = await twoFriends()
  const group = `group:${service.createGroup(ada.id, [ben.id]).id}`
  const { extra, attachment, mediaId } = await a.upload(toBen, PICTURE)
  const [wrap] = extra.mediaWraps ?? []
  const notUploaded = (await answerOf(a, uploadRequest(toBen, PICTURE), 'media-upload-grant')).items[0]?.mediaId ?? ''
  const keyEnvelope = Buffer.from(JSON.stringify({ v: 1, alg: 'A256GCM', k: 'A'.repeat(43), cs: 9 })).toString(
    'base64url',
  )
  const forgeries: SendExtra[] = [
    ...[{ kind: 'file' as const }, { bytes: 1 }, { sha256: '0'.repeat(64) }, { mime: 'image/gif' }].map((change) => ({
      attachments: [{ ...attachment, ...change }],
    })),
    { attachments: [attachment, attachment] },
    { attachments: [{ ...attachment, mediaId: notUploaded }], mediaWraps: wrap && [{ ...wrap, mediaId: notUploaded }] },
    { mediaWraps: [] },
    { mediaWraps: wrap && [{ ...wrap, keyId: 'stranger' }] },
    { mediaKeys: [{ mediaId, keyEnvelope }] },
  ]
  const answers = await answersTo(
    a,
    ...forgeries.map((change) => sendFrame(toBen, { ...extra, ...change })),
    sendFrame(group, extra),
  )
  expect(answers).toMatchObject(Array(forgeries.length + 1).fill({ reason: 'bad-attachment' }))
  expect(await answersTo(b, sendFrame(`dm:${ada.id}`, extra))).toMatchObject([{ reason: 'bad-attachment' }])

  await answersTo(a, sendFrame(toBen, extra), sendFrame(toBen, extra))
  expect(service.thread(ben.id, ada.id)).toMatchObject([{ attachments: [{ ...attachment, retention: '30d' }] }])
})

test.each([
  ['too-large', { bytes: MAX_MEDIA_IMAGE_BYTES + 1 }, 1],
  ['too-large', { kind: 'file', bytes: MAX_MEDIA_FILE_BYTES + 1 }, 1],
  ['denied', { cipherSize: 10_000 }, 1],
  ['denied', { mime: 'image/svg+xml' }, 1],
  ['denied', {}, 11],
  ['kind-off', { kind: 'voice', mime: 'audio/webm' }, 1],
])('an upload is refused as %s: %j, %i times', async (reason, change, count) => {
  const { service, a, toBen } = await twoFriends()
  service.setFeatures({ voiceNotes: false })
  const request = uploadRequest(toBen, PICTURE)
  a.sendRaw({ ...request, requestId: 'r1', items: Array(count).fill({ ...request.items[0], ...change }) })
  expect(await a.takeOnly('media-upload-refused')).toMatchObject([{ requestId: 'r1', reason }])
})

test('a full quota names both sizes; removing a copy frees it for good, but not the day’s budget', async () => {
  const { service, ada, a, b, toBen } = await twoFriends()
  service.setStorageLimits({ quotaBytes: 500, dailyBytes: 800 })
  const refusal = () => answerOf(a, uploadRequest(toBen, PICTURE), 'media-upload-refused')
  const { mediaId } = await a.post(toBen, PICTURE)
  await answersTo(b, { type: 'media-remove-server-copy', mediaId })
  expect(await refusal()).toMatchObject({ reason: 'quota', usedBytes: 300, quotaBytes: 500 })
  expect(await answersTo(a, { type: 'media-remove-server-copy', mediaId })).toMatchObject([
    { usedBytes: 0, removed: mediaId },
  ])
  expect(await b.open(mediaId)).toBe('deleted')
  const again = { type: 'media-rerequest', conversationRef: `dm:${ada.id}`, messageId: 'm', mediaId } as const
  expect(await answersTo(b, again)).toMatchObject([{ state: 'deleted' }])
  await answersTo(a, { type: 'media-remove-server-copy', mediaId: (await a.post(toBen, PICTURE)).mediaId })
  expect(await refusal()).toMatchObject({ reason: 'rate' })
})

test('a full quota lets through what is kept for a day, up to the day’s budget and the storage of all', async () => {
  const { service, a, toBen } = await twoFriends()
  service.setStorageLimits({ quotaBytes: 500, dailyBytes: 800 })
  for (const retention of ['30d', '1d'] as const) await a.post(toBen, PICTURE, { retention })
  const refusal = () => answerOf(a, uploadRequest(toBen, PICTURE, { retention: '1d' }), 'media-upload-refused')
  expect(await refusal()).toMatchObject({ reason: 'rate' })
  service.setStorageLimits({ dailyBytes: 2000, totalBytes: 800 })
  expect(await refusal()).toMatchObject({ reason: 'ceiling' })
})

test('the storage takes the granted size until the send, serves ranges, and keeps objects over a restart', async () => {
  const { dataDir } = dataFolder()
  const { service, a, b, clock, toBen } = await twoFriends({ dataDir })
  const { mediaId, url: putUrl, extra } = await a.upload(toBen, PICTURE)
  const put = async (size: number) => (await fetch(putUrl, { method: 'PUT', body: new Uint8Array(size) })).status
  expect([await put(315), await put(317), (await fetch(putUrl)).status]).toEqual([400, 400, 403])
  await answersTo(a, sendFrame(toBen, extra))
  expect(await put(316)).toBe(403)

  const { url } = await answerOf(b, { type: 'media-fetch', mediaId }, 'media-url')
  const from = (start: number) => fetch(url, { headers: { range: `bytes=${start}-` } })
  const rest = await from(300)
  expect([rest.status, rest.headers.get('content-range'), (await rest.arrayBuffer()).byteLength]).toEqual([
    206,
    'bytes 300-315/316',
    16,
  ])
  expect((await from(316)).status).toBe(416)
  clock.advance(HOUR_MS)
  expect((await from(0)).status).toBe(403)

  await service.close()
  const again = await startService({ dataDir, clock })
  expect(await again.storedObjects()).toHaveLength(1)
  await again.close()
})

test('an address lasts as long as all uploads of its request may take, and an upload in progress keeps it', async () => {
  const { a, b, ada, clock, toBen } = await twoFriends()
  const request = uploadRequest(toBen, PICTURE)
  const bytes = MAX_MEDIA_FILE_BYTES
  const large = { kind: 'file' as const, bytes, cipherSize: ciphertextTotalSize(bytes, DEFAULT_CHUNK_SIZE) }
  const items = request.items.flatMap((item) => [item, { ...item, ...large }])
  const { url = '' } = (await answerOf(a, { ...request, items }, 'media-upload-grant')).items[0] ?? {}
  clock.advance(2 * HOUR_MS)
  const put = httpRequest(url, { method: 'PUT', headers: { 'content-length': 316, expect: '100-continue' } })
  put.flushHeaders()
  await once(put, 'continue')
  clock.advance(HOUR_MS)
  await answerOf(b, uploadRequest(`dm:${ada.id}`, PICTURE), 'media-upload-grant')
  put.end(new Uint8Array(316))
  expect(await once(put, 'response')).toMatchObject([{ statusCode: 200 }])
})

test('an upload waits a day for its message, and a copy lasts as long as its tier', async () => {
  const { service, a, b, clock, ada, device, toBen } = await twoFriends()
  const [queued, abandoned] = [await a.upload(toBen, PICTURE, { retention: '1d' }), await a.upload(toBen, PICTURE)]
  clock.advance(DAY_MS)
  await device(ada)
  await answersTo(a, sendFrame(toBen, queued.extra))
  clock.advance(DAY_MS - 1)
  expect(await b.open(queued.mediaId)).toEqual(PICTURE)
  clock.advance(1)
  await device(ada)
  expect([await b.open(queued.mediaId), await service.storedObjects()]).toEqual(['expired', []])
  expect(await answersTo(a, sendFrame(toBen, abandoned.extra))).toMatchObject([{ type: 'dm-rejected' }])
})

test('a forward carries copies of the original’s attachments only, and counts those that are missing', async () => {
  const { service, a, ada, ben, toBen } = await twoFriends()
  const forwardOf = { ref: toBen, messageId: (await a.post(toBen, PICTURE)).messageId }
  const [other, copy] = [await a.upload(toBen, randomBytes(9)), await a.upload(toBen, PICTURE)]
  const refused = await answersTo(a, sendFrame(toBen, { ...other.extra, forwardOf }), sendFrame(toBen, { forwardOf }))
  expect(refused).toMatchObject([{ reason: 'forward-unavailable' }, { reason: 'forward-unavailable' }])
  await answersTo(
    a,
    sendFrame(toBen, { ...copy.extra, forwardOf }),
    { type: 'dm-edit', messageId: forwardOf.messageId, newBody: 'Look' },
    sendFrame(toBen, { forwardOf }),
  )
  expect(service.thread(ben.id, ada.id).slice(1)).toMatchObject([
    { attachments: [{ mediaId: copy.mediaId }], forwardedFrom: { authorName: 'Ada' } },
    { body: 'Look', forwardedFrom: { droppedAttachments: 1 } },
  ])
})

test('a channel asks for the right to attach, and its retention takes the files along', async () => {
  const { service, ben, device, clock, communityId, general, everyone } = await communityScene()
  const [b, ref] = [await withMedia(await device(ben)), `chan:${general}`]
  await b.post(ref, PICTURE)
  clock.advance(2 * DAY_MS)
  service.updateCommunity(communityId, { channelRetentionDays: 1 })
  expect(await service.storedObjects()).toEqual([])

  const { extra } = await b.upload(ref, PICTURE)
  service.setOverride(general, everyone.id, { deny: PERM.ATTACH_FILES })
  expect(await answersTo(b, sendFrame(ref, extra), uploadRequest(ref, PICTURE))).toMatchObject([
    { reason: 'no-permission' },
    { reason: 'denied' },
  ])
})
