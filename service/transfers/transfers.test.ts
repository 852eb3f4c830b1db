/*
 * Plays file transfers from offer to end against the service that `scene` starts, with devices
 * that send frames and collect what comes back. The first two tests cover refused offers and
 * direct transfers, with their rooms and retries. The last two cover the relay, where the file
 * waits in the storage for its recipient. Time moves only where a test advances the clock, so
 * retries and a day's expiry take no real waiting.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import type { TransferMode } from '../../shared/frames/index.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { answersTo } from '../testing/community-scene.ts'
import { answerOf, sendThroughRelay, sha256Of } from '../testing/media-device.ts'
import { openRoomClient } from '../testing/room-client.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

const FILE = randomBytes(100)

/**
 * `size` can be set apart from the real 100 bytes, to claim a file that is too large without
 * making one.
 */
const offerTo = ({ id }: { id: string }, mode: TransferMode, size = FILE.length) =>
  ({ type: 'file-offer', toUserId: id, name: 'plan.pdf', size, mime: '', sha256: sha256Of(FILE), mode }) as const

test('an offer is closed at once for a stranger, an absent friend, or a file that is too large', async () => {
  const { ada, ben, eve, device } = await scene()
  const [a, e] = [await device(ada), await device(eve)]
  // Ben has no device here. The third offer is still 'failed' and not 'offline', so the size
  // counts before his absence. The fourth is far smaller than the third, but too large for the
  // relay.
  for (const frame of [
    offerTo(eve, 'p2p'),
    offerTo(ben, 'p2p'),
    offerTo(ben, 'p2p', 2 ** 32 + 1),
    offerTo(ben, 'relay', 2 ** 30),
  ])
    a.send(frame)
  expect((await a.takeOnly('file-closed')).map(({ reason }) => reason)).toEqual([
    'failed',
    'offline',
    'failed',
    'failed',
  ])
  // The stranger never learns that an offer was made.
  expect(await e.take()).toEqual([])
})

test('a transfer has a room for two logins, is tried three more times, and the recipient’s success is final', async () => {
  const { service, clock, ada, ben, eve, device } = await scene()
  const [a, b, e] = [await device(ada), await device(ben), await device(eve)]
  const { transferId } = await answerOf(a, offerTo(ben, 'p2p'), 'file-offer-out')
  const accept = { type: 'file-accept', transferId } as const
  const complete = (ok: boolean) => ({ type: 'file-complete', transferId, ok }) as const
  // The sender can't accept their own offer, and a third person can neither accept nor cancel it.
  expect([await answersTo(a, accept), await answersTo(e, accept, { type: 'file-cancel', transferId })]).toEqual([
    [],
    [],
  ])
  const { roomId } = await answerOf(b, accept, 'file-session')
  const join = async ({ sessionId }: { sessionId: string }) =>
    (await openRoomClient(service.url, { room: roomId, sessionId })).answer?.type
  // The room admits logins, not people: Ada's second login is turned away, and the one that made
  // the offer gets in.
  expect([await join(e), await join(service.signIn(ada.id)), await join(a)]).toEqual(['rejected', 'rejected', 'peers'])

  // Five rounds, but only the first attempt and three retries count: four closures with three new
  // sessions between them. The second failure of a round adds nothing, and neither does the
  // sender's claim of success.
  for (let failure = 0; failure < 5; failure++) {
    await answersTo(a, complete(false), complete(false), complete(true))
    clock.advance(5000)
  }
  expect((await b.take()).map(({ type }) => type).join(' ')).toBe(`${'file-closed file-session '.repeat(3)}file-closed`)
  expect(await join(b)).toBe('rejected')
  // With the retries used up, the recipient can still accept again and report success. The
  // sender's later failure doesn't change that.
  await answersTo(b, accept, complete(true))
  const history = await answersTo(a, complete(false), { type: 'dm-history-req', withUserId: ben.id })
  expect(history).toMatchObject([{ fileTransfers: [{ state: 'completed', sha256: sha256Of(FILE) }] }])
})

test('an uploaded file outlives its sender’s login and waits for the recipient; an offer doesn’t', async () => {
  const { service, ada, ben, device } = await scene()
  const [a, b] = [await device(ada), await device(ben)]
  const direct = await answerOf(a, offerTo(ben, 'p2p'), 'file-offer-out')
  const { transferId, cipherSize, keyEnvelope } = await sendThroughRelay(a, ben.id, 'plan.pdf', FILE)
  // Sent by the wrong side, so it must not delete the file, which is fetched below.
  await answersTo(a, { type: 'file-relay-ack', transferId })
  service.revoke(ada.id)
  // Exactly one closure: the direct offer ends with its sender's login, the uploaded file doesn't.
  expect(await b.takeOnly('file-closed')).toMatchObject([{ transferId: direct.transferId, reason: 'expired' }])

  const [later, sender] = [await device(ben), await device(ada)]
  // This device signed in after the upload, so it learns of the file from its greeting alone.
  expect(later.greeting).toContainEqual(expect.objectContaining({ type: 'file-relay-in', keyEnvelope }))
  const address = await answerOf(later, { type: 'file-relay-fetch', transferId }, 'file-relay-url')
  // The storage serves the encrypted bytes, so the length is that of the ciphertext and not 100.
  expect((await (await fetch(address.url)).arrayBuffer()).byteLength).toBe(cipherSize)
  await answersTo(later, { type: 'file-relay-ack', transferId })
  // One acknowledgement tells the sender and empties the storage.
  expect([await sender.take(), await service.storedObjects()]).toEqual([[{ type: 'file-delivered', transferId }], []])
})

test('an upload that nobody goes on with ends after a day', async () => {
  const { clock, ada, ben, device } = await scene()
  const a = await device(ada)
  const { transferId } = await answerOf(a, offerTo(ben, 'relay'), 'file-offer-out')
  const cipherSize = ciphertextTotalSize(FILE.length, DEFAULT_CHUNK_SIZE)
  await answerOf(a, { type: 'file-relay-request', transferId, cipherSize }, 'file-relay-grant')
  // One millisecond past the day.
  clock.advance(DAY_MS + 1)
  await device(ben)
  expect(await a.takeOnly('file-closed')).toMatchObject([{ transferId, reason: 'expired' }])
})
