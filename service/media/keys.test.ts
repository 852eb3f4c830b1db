import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { b64UrlToBytes, bytesToB64Url } from '../../shared/base64url.ts'
import { MAX_FRAME_BYTES } from '../../shared/limits.ts'
import { generateCmk } from '../../shared/media/channel-keys.ts'
import { createEncryptor } from '../../shared/media/chunks.ts'
import { generateDeviceKeyPair, openWrapToEnvelope, rewrap } from '../../shared/media/device-wrap.ts'
import { cmkWrapForDevice, mintEpochWraps, sealSendWraps } from '../../shared/media/sealing.ts'
import { reserveDoneFrame } from '../../shared/media/send-keys.ts'
import { answersTo, communityScene } from '../testing/community-scene.ts'
import { must } from '../testing/controls/owner.ts'
import { answerOf, putEncrypted, uploadRequest, withMedia } from '../testing/media-device.ts'
import { devicesPerFrame } from './key-terms.ts'

const PICTURE = randomBytes(300)

async function keyedScene() {
  const base = await communityScene()
  const keyed = async (account: typeof base.ada) => withMedia(await base.device(account))
  const [a, b, e] = [await keyed(base.ada), await keyed(base.ben), await keyed(base.eve)]
  return { ...base, keyed, a, b, e, toBen: `dm:${base.ben.id}`, channel: `chan:${base.general}` }
}

test('a login keeps its first key, and its account’s other devices hear of it', async () => {
  const { a, b, ada, keyed, hello } = await keyedScene()
  await keyed(ada)
  expect(await a.takeOnly('device-key-added')).toHaveLength(1)
  expect(await answersTo(a, { type: 'device-key-register', pub: b.pub })).toMatchObject([{ refused: 'conflict' }])
  expect((await hello(a.token)).greeting[0]).toMatchObject({ deviceKeyId: a.keyId })
})

test('a later device gets a wrap from a holder, from nobody else, and is given up on after three bad ones', async () => {
  const { a, e, ben, keyed, toBen } = await keyedScene()
  const { mediaId } = await a.post(toBen, PICTURE)
  const late = await keyed(ben)
  expect(await late.open(mediaId)).toBe('need-key')
  const asked = await answerOf(a, { type: 'device-key-register', pub: a.pub }, 'media-key-needed')
  const { ownWrap, forKeyId, forPub } = must(asked.items[0], 'ask')
  const wrap = rewrap(ownWrap, mediaId, a.keyId, a.secretKey, forKeyId, b64UrlToBytes(forPub))
  await answersTo(e, { type: 'media-key-wrap', items: [{ mediaId, forKeyId, wrap: ownWrap }] })

  for (let round = 0; round < 3; round++) {
    await answersTo(a, { type: 'media-key-wrap', items: [{ mediaId, forKeyId, wrap }] })
    expect(await late.takeOnly('media-key')).toMatchObject([{ mediaIds: [mediaId] }])
    expect(await late.open(mediaId)).toEqual(PICTURE)
    await answersTo(late, { type: 'media-key-bad', mediaId })
  }
  expect(await late.open(mediaId)).toBe('key-unavailable')
})

test('the first commit of an epoch wins, a newcomer is passed its key, and a removal ends it', async () => {
  const { service, a, b, cy, ben, keyed, channel, general, communityId } = await keyedScene()
  const epochOf = async (device: typeof a) =>
    must((await answerOf(device, uploadRequest(channel, PICTURE), 'media-upload-grant')).epoch, 'epoch')
  const [forAda, forBen] = [await epochOf(a), await epochOf(b)]
  const { cmk } = await a.epochKey(forAda)
  expect((await b.epochKey(forBen)).cmk).toEqual(cmk)
  const before = await b.post(channel, PICTURE)

  const c = await keyed(cy)
  expect(await c.open(before.mediaId)).toBe('need-key')
  expect(await a.takeOnly('chan-epoch-needed')).toMatchObject([{ items: [{ forKeyId: c.keyId, epoch: 0 }] }])
  const wrap = await cmkWrapForDevice(cmk, general, 0, c.keyId, b64UrlToBytes(c.pub))
  await answersTo(a, { type: 'chan-epoch-wrap', items: [{ channelId: general, epoch: 0, forKeyId: c.keyId, wrap }] })
  expect(await c.open(before.mediaId)).toEqual(PICTURE)

  service.ban(communityId, cy.id)
  expect(await epochOf(a)).toMatchObject({ epoch: 1, devices: [{ keyId: a.keyId }, { keyId: b.keyId }] })
  const after = await a.post(channel, PICTURE)
  expect([await b.open(after.mediaId), await c.open(after.mediaId)]).toEqual([PICTURE, 'not-allowed'])

  await Promise.all([a.close(), b.close()])
  expect(await epochOf(await keyed(ben))).toMatchObject({ epoch: 2 })
})

test.each(['toBen', 'channel'] as const)('an expired picture is served again by one holder (%s)', async (where) => {
  const { service, a, b, e, ada, keyed, ...refs } = await keyedScene()
  const second = await keyed(ada)
  const { mediaId, messageId } = await a.post(refs[where], PICTURE)
  service.expireMedia(mediaId)
  const request = { type: 'media-rerequest', conversationRef: '', messageId, mediaId } as const
  const offer = { type: 'media-reserve-request', mediaId } as const
  expect(await answersTo(e, request, offer)).toMatchObject([{ state: 'not-allowed' }, { reason: 'not-wanted' }])
  expect([await answersTo(b, request), await b.open(mediaId)]).toMatchObject([[{ state: 'waiting' }], 'requested'])
  expect(await a.takeOnly('media-wanted')).toMatchObject([{ items: [{ mediaId }] }])

  const grant = await answerOf(a, offer, 'media-reserve-grant')
  expect(await answersTo(second, offer)).toMatchObject([{ reason: 'busy' }])
  const keyEnvelope = await putEncrypted(grant.url, grant.reserveId, PICTURE)
  await answersTo(
    a,
    must(
      (await reserveDoneFrame(grant, keyEnvelope, grant.epoch ? await a.epochKey(grant.epoch) : null)) ?? undefined,
      'keys',
    ),
  )
  expect([await b.take(), await b.open(mediaId)]).toMatchObject([[{ state: 'available' }], PICTURE])

  await answersTo(b, { type: 'media-reserve-bad', mediaId })
  await answersTo(second, { type: 'media-have', mediaIds: [mediaId], has: false })
  expect([await b.take(), await service.storedObjects()]).toMatchObject([[{ state: 'unservable' }], []])
})

test('a report keeps the server’s copy, for its reporter alone, and is asked for until it has it', async () => {
  const { service, a, b, e, ada, hello, toBen } = await keyedScene()
  const { mediaId, messageId } = await a.post(toBen, PICTURE)
  expect(await answersTo(e, { type: 'report-user', userId: ada.id, reason: '' })).toEqual([])
  const { reportId } = await answerOf(b, { type: 'report-user', userId: ada.id, reason: '' }, 'report-evidence-req')
  expect((await hello(b.token)).greeting).toContainEqual(expect.objectContaining({ reportId }))
  const { wrap = '' } = await answerOf(b, { type: 'media-fetch', mediaId }, 'media-url')
  const copy = {
    type: 'report-evidence-copy',
    reportId,
    mediaId,
    keyEnvelope: openWrapToEnvelope(wrap, mediaId, b.keyId, b.secretKey),
  } as const
  expect([await answersTo(e, copy), await answersTo(b, copy)]).toMatchObject([
    [{ state: 'closed' }],
    [{ state: 'stored' }],
  ])
  await answersTo(a, { type: 'dm-delete', messageId })
  expect(await service.evidence()).toEqual([PICTURE])
})

test('a frame has room for the keys of all devices that a grant lists', async () => {
  const [keyId, mediaId] = ['k'.repeat(15), 'm'.repeat(15)]
  const device = { keyId, pub: bytesToB64Url(generateDeviceKeyPair().publicKey) }
  const { keyEnvelope } = createEncryptor({ transferId: mediaId })
  const forObject = JSON.stringify(await sealSendWraps([{ mediaId, keyEnvelope }], [device])).length
  const forEpoch = JSON.stringify(
    await mintEpochWraps({ channelId: 'c', epoch: 0, cmk: generateCmk() }, [device]),
  ).length
  for (const objects of [1, 10]) {
    const wraps = objects * devicesPerFrame(objects)
    expect(wraps * Math.max(forObject, forEpoch)).toBeLessThan(MAX_FRAME_BYTES - 50_000)
  }
})

test('a reader who was not granted an epoch can’t commit its key', async () => {
  const { a, b, channel } = await keyedScene()
  const grant = must((await answerOf(a, uploadRequest(channel, PICTURE), 'media-upload-grant')).epoch, 'epoch')
  await expect(b.epochKey(grant)).rejects.toThrow('wrap')
  const { mediaId } = await a.post(channel, PICTURE)
  expect(await b.open(mediaId)).toEqual(PICTURE)
})
