/*
 * Plays server frames to simulated devices and checks both the results and the frames they send
 * back. Most tests seal a key with the real sealing code, feed it in through `download` or a key
 * frame, and compare what comes out with the one shared `keyEnvelope`. Reading a frame with `next`
 * takes it off the list, so an empty `sent` at the end means that nothing else went out.
 */
import { expect, test, vi } from 'vitest'
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import { cmkKcv, generateCmk } from '../../../../shared/media/channel-keys.ts'
import { createEncryptor } from '../../../../shared/media/chunks.ts'
import { mintEpochWraps, sealSendWraps } from '../../../../shared/media/sealing.ts'
import { sendKeysFor } from '../../../../shared/media/send-keys.ts'
import { playMedia } from '../sync/test-slice.ts'

type Device = Awaited<ReturnType<typeof playMedia>>

const { keyEnvelope } = createEncryptor({ transferId: 'a' })
const EPOCH = { channelId: 'c', epoch: 3 }

const wrapFor = async ({ listed }: Device, mediaId: string) =>
  (await sealSendWraps([{ mediaId, keyEnvelope }], [listed]))[0]?.wrap ?? ''

/**
 * The seal is made for item "a" only. Without a `cmk` each call makes a different key for the same
 * epoch, which is how the tests get keys that disagree.
 */
async function channelKeyFor({ listed }: Device, cmk = generateCmk()) {
  const [minted] = await mintEpochWraps({ ...EPOCH, cmk }, [listed])
  const keys = await sendKeysFor({ epoch: { ...EPOCH, devices: [] } }, [{ mediaId: 'a', keyEnvelope }], {
    ...EPOCH,
    cmk,
  })
  const kcv = await cmkKcv(cmk, EPOCH.channelId, EPOCH.epoch)
  return { ...EPOCH, kcv, wrap: minted?.wrap ?? '', seal: keys?.mediaSeals?.[0]?.seal ?? '' }
}

/**
 * The answer is played only after the request has gone out, so that something is waiting for it.
 * Gives the opened envelope, or the reason why there is none.
 */
async function download(t: Device, key: Partial<ServerFrameOf<'media-url'>>) {
  const asking = t.requestUrl('a')
  await t.next('media-fetch')
  await t.hear({ type: 'media-url', mediaId: 'a', url: 'u', expiresAt: 0, ...key })
  const answer = await asking
  return answer.ok ? answer.keyEnvelope : answer.reason
}

test('a wrap opens under the id that it is bound to, and is reported only once the key is confirmed', async () => {
  const t = await playMedia()
  const wrap = await wrapFor(t, 'r1')
  expect(await download(t, { wrap, servedAs: 'r1' })).toBe(keyEnvelope)
  // The wrap is bound to "r1", so trying it under "r2" fails, and the report names the id that was
  // tried.
  expect(await download(t, { wrap, servedAs: 'r2' })).toBe('need-key')
  expect(await t.next('media-key-bad')).toMatchObject({ mediaId: 'r2' })
  await t.connect()
  expect(await t.next('device-key-register')).toMatchObject({ pub: t.listed.pub, epochs: true, rerequest: true })
  // The new connection is unconfirmed. The wrap fails under "a" too, but now that gives "retry"
  // and no report.
  expect(await download(t, { wrap })).toBe('retry')
  expect(t.sent).toEqual([])
})

test('after a conflict the person is told, and the connection has no key', async () => {
  const onMediaKeyNotice = vi.fn()
  const t = await playMedia({ onMediaKeyNotice })
  // The frame carries no keyId, which leaves the device without a current key. A wrap that would
  // have opened is then not even tried.
  await t.hear({ type: 'device-key-registered', refused: 'conflict' })
  expect(onMediaKeyNotice.mock.calls).toEqual([[{ kind: 'conflict' }]])
  expect(await download(t, { wrap: await wrapFor(t, 'a') })).toBe('key-unavailable')
  void t.requestUpload('chan:c', [])
  expect(await t.next('media-upload-request')).not.toHaveProperty('epochs')
})

test('keys are passed on to a new device: the first at once, the rest together, without those that fail', async () => {
  const [old, fresh] = [await playMedia(), await playMedia({}, 'k2')]
  const ownWrap = await wrapFor(old, 'a')
  // The wrap is bound to "a", so passing it on for "broken" fails and is skipped. Of four asks,
  // the first answer goes alone and the last two together: 1 and 2.
  const items = ['a', 'broken', 'a', 'a'].map((mediaId) => ({
    mediaId,
    ownWrap,
    forKeyId: 'k2',
    forPub: fresh.listed.pub,
  }))
  await old.hear({ type: 'media-key-needed', items })
  const [first, rest] = [await old.next('media-key-wrap'), await old.next('media-key-wrap')]
  expect([first.items.length, rest.items.length]).toEqual([1, 2])
  expect(await download(fresh, { wrap: first.items[0]?.wrap })).toBe(keyEnvelope)
})

test('nothing that was begun for one sign-in is sent after it', async () => {
  const t = await playMedia()
  const ask = { mediaId: 'a', ownWrap: await wrapFor(t, 'a'), forKeyId: 'k1', forPub: t.listed.pub }
  const hearing = t.hear({ type: 'media-key-needed', items: [ask] })
  // Comes while the rewrap is still under way, so the key is stale by the time the answer is ready
  // and it is dropped.
  t.reset()
  await hearing
  expect(t.sent).toEqual([])
})

test('a channel key is opened once, and again when the server offers another', async () => {
  const t = await playMedia()
  const unwrapEpoch = vi.spyOn(t.host, 'unwrapEpoch')
  const epoch = await channelKeyFor(t)
  const grant = { ...epoch, devices: [] }
  // The two calls overlap and share one opening, and the downloads after them use the cached key.
  // The one served as "other" fails at the seal, which needs no second unwrap.
  await Promise.all([t.prepareChannelEpoch(grant), t.prepareChannelEpoch(grant)])
  expect(await download(t, { epoch })).toBe(keyEnvelope)
  expect(await download(t, { epoch, servedAs: 'other' })).toBe('key-unavailable')
  expect(unwrapEpoch).toHaveBeenCalledOnce()
  // Same epoch, but another kcv: the cached key no longer fits, so it is dropped and the offered
  // wrap is opened.
  expect(await download(t, { epoch: await channelKeyFor(t) })).toBe(keyEnvelope)
})

test('a wrap of the wrong channel key is reported once', async () => {
  const t = await playMedia()
  // The kcv belongs to one key and the wrap to another, so the wrap opens well and fails only at
  // the check. The second download tries it again but sends no second report.
  const epoch = { ...(await channelKeyFor(t)), wrap: (await channelKeyFor(t)).wrap }
  expect(await download(t, { epoch })).toBe('need-key')
  expect(await t.next('chan-epoch-bad')).toMatchObject(EPOCH)
  expect(await download(t, { epoch })).toBe('need-key')
  expect(t.sent).toEqual([])
})

test.each([
  ['with its wrap', false, true],
  ['though the server calls it accepted', true, true],
  ['from the winner, who is asked for a wrap', false, false],
])('of two commits, the loser takes the key of the winner %s', async (_, accepted, hasWrap) => {
  const [ann, ben] = [await playMedia(), await playMedia({}, 'k2')]
  // Both devices get a grant without a kcv, so each makes its own key and commits it.
  const grant = { ...EPOCH, devices: [ann.listed, ben.listed, { keyId: 'k3', pub: 'unusable' }] }
  const [anns, bens] = [ann.prepareChannelEpoch(grant), ben.prepareChannelEpoch(grant)]
  const { kcv, wraps } = await ann.next('chan-epoch-commit')
  await ben.next('chan-epoch-commit')
  const committed = { type: 'chan-epoch-committed', ...EPOCH, kcv } as const
  await ann.hear({ ...committed, accepted: true })
  // Ben hears Ann's kcv, which differs from his own. That makes him the loser even where
  // `accepted` is true. His wrap is the second, as in the grant's list.
  await ben.hear({ ...committed, accepted, wrap: hasWrap ? wraps[1]?.wrap : undefined })
  // With a kcv but no wrap, Ben waits. Ann rewraps the key when asked, and her wrap reaches him in
  // a chan-epoch-key frame.
  if (!hasWrap) {
    const ask = { ...EPOCH, kcv, ownWrap: wraps[0]?.wrap ?? '', forKeyId: 'k2', forPub: ben.listed.pub }
    await ann.hear({ type: 'chan-epoch-needed', items: [ask] })
    const { items } = await ann.next('chan-epoch-wrap')
    await ben.hear({ type: 'chan-epoch-key', ...EPOCH, kcv, wrap: items[0]?.wrap ?? '' })
  }
  // A losing key is overwritten with zeros, so two wiped keys would also be equal; this rules that
  // out.
  expect((await anns)?.cmk.some(Boolean)).toBe(true)
  expect([...((await bens)?.cmk ?? [])]).toEqual([...((await anns)?.cmk ?? [])])
})

test('without an answer there is no channel key', async () => {
  const t = await playMedia()
  const committing = t.prepareChannelEpoch({ ...EPOCH, devices: [t.listed] })
  // This grant has a kcv but no wrap, so it waits for a wrap, while the one above waits for the
  // answer to its commit. Both waits give up within the 20 seconds.
  const waiting = t.prepareChannelEpoch({ ...EPOCH, epoch: 4, kcv: 'k', devices: [] })
  await t.next('chan-epoch-commit')
  await t.pass(20_000)
  expect([await committing, await waiting]).toEqual([null, null])
})
