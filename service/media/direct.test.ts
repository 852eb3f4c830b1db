/*
 * Runs the exchange of Direct-only items between real clients of a service, with Ada's device as
 * the sender and Ben's as the receiver. The scene is built anew for each test, and `send` posts an
 * item that the service itself never stores. The tests then play the devices' part by reporting
 * outcomes with `media-direct-done`, and read the frames that follow. Their order is part of what
 * is expected, because the service starts new sessions before it tells anyone the new state.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { MAX_MEDIA_FILE_BYTES } from '../../shared/limits.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { answersTo } from '../testing/community-scene.ts'
import { must } from '../testing/controls/owner.ts'
import { answerOf, uploadRequest, withMedia } from '../testing/media-device.ts'
import { openRoomClient } from '../testing/room-client.ts'
import { scene } from '../testing/scene.ts'

async function directScene() {
  const base = await scene()
  const [a, b] = [await withMedia(await base.device(base.ada)), await base.device(base.ben)]
  const send = (kind?: 'file') =>
    a.post(`dm:${base.ben.id}`, randomBytes(9), { kind, name: 'private', retention: 'direct' })
  const statusOf = (mediaId: string) => ({
    type: 'media-direct-status-req' as const,
    conversationRef: '',
    mediaIds: [mediaId],
  })
  return { ...base, a, b, send, statusOf }
}

test('a device receives two items at a time, in rooms for the two devices, and then holds them', async () => {
  const { service, a, b, ben, ada, eve, device, send, statusOf } = await directScene()
  // Three are sent so that the third has to wait for a free place.
  const [first, , third] = [await send(), await send(), await send()]
  const sessions = await b.takeOnly('media-session')
  const { roomId, mediaId } = must(sessions[0], 'session')
  expect([sessions.length, mediaId, await service.storedObjects()]).toEqual([2, first.mediaId, []])
  expect(JSON.stringify(service.thread(ben.id, ada.id))).not.toContain('private')
  // Joins a room as a given login, without being one of the clients above.
  const join = async ({ sessionId }: { sessionId: string }) =>
    (await openRoomClient(service.url, { room: roomId, sessionId })).answer?.type
  // Ben's fresh login is refused although Ben is the receiver: a room admits two logins, not two
  // people.
  expect([await join(service.signIn(ben.id)), await join(a), await join(b)]).toEqual(['rejected', 'peers', 'peers'])

  const done = { type: 'media-direct-done', mediaId, roomId, outcome: 'delivered' } as const
  // Eve names the right room but is no party to the session, so her report is ignored. Had it
  // ended the session, Ben's own report below would find none.
  expect(await answersTo(await device(eve), done, statusOf(mediaId))).toMatchObject([{ state: 'not-allowed' }])
  expect(await answersTo(b, done)).toMatchObject([
    { type: 'media-session', mediaId: third.mediaId },
    { state: 'delivered' },
  ])
  expect(await answersTo(a, statusOf(mediaId))).toMatchObject([{ delivery: [{ userId: ben.id, delivered: true }] }])
  // With Ada gone, Ben's first device is the only connected holder. His new device has no stake
  // until it asks for the status; that creates one, and the first device is told to send.
  await a.close()
  await answersTo(await device(ben), statusOf(mediaId))
  expect(await b.takeOnly('media-session')).toMatchObject([{ mediaId, role: 'send', toOwn: true }])
})

test('a Direct-only note may be no larger than one on the server, since devices take it unasked', async () => {
  const { a, ben } = await directScene()
  const request = uploadRequest(`dm:${ben.id}`, randomBytes(9), { retention: 'direct' })
  const bytes = MAX_MEDIA_FILE_BYTES + 1
  const ask = (kind: 'file' | 'voice') => {
    // Both sizes are raised together, so that the refusal comes from the limit and not from a
    // mismatch between them.
    const size = { bytes, cipherSize: ciphertextTotalSize(bytes, DEFAULT_CHUNK_SIZE) }
    return { ...request, items: request.items.map((item) => ({ ...item, kind, mime: 'audio/webm', ...size })) }
  }
  // The same size is granted as a file, which is taken only on request, and refused as a voice
  // note.
  expect(await answersTo(a, ask('file'), ask('voice'))).toMatchObject([{ tier: 'direct' }, { reason: 'too-large' }])
})

test('a file waits for a request, goes on after a failure or a restart, and ends with its last holder', async () => {
  const { a, b, clock, hello, send, statusOf } = await directScene()
  const { mediaId } = await send('file')
  expect(await answersTo(b, statusOf(mediaId))).toMatchObject([{ state: 'tap' }])
  const { roomId } = await answerOf(b, { type: 'media-direct-want', conversationRef: '', mediaId }, 'media-session')
  const end = await answerOf(b, { type: 'media-direct-done', mediaId, roomId, outcome: 'failed' }, 'media-session-end')
  // The first failure gives a delay of 2000 ms; moving the clock by it fires the timer that starts
  // the next session.
  clock.advance(must(end.retryInMs, 'delay'))
  expect(await b.take()).toMatchObject([{ type: 'media-session', requested: true }])

  await b.close()
  // The request is a stored stake, so the greeting alone starts a session again, in a new room.
  const back = await hello(b.token)
  const resumed = must(
    back.greeting.find((frame) => frame.type === 'media-session'),
    'session',
  )
  // Ada's device was the only holder. Once it reports the item gone, the session ends and nobody
  // is left to serve it.
  await answersTo(a, { type: 'media-direct-done', mediaId, roomId: resumed.roomId, outcome: 'gone' })
  expect(await back.take()).toMatchObject([{ reason: 'gone' }, { state: 'unservable' }])
})
