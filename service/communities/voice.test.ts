/*
 * Both tests run a real service with a clock moved by hand, and switch a community's voice off
 * while calls are going on. They look at two things that can differ: who is in a room, counted on
 * the service, and who is listed, read from the frames that a device receives. Each step waits for
 * its frames before the clock moves, so that the change has been handled by then.
 */
import { expect, test } from 'vitest'
import { PERM } from '../../shared/permissions.ts'
import { openRoomClient } from '../testing/room-client.ts'
import { scene } from '../testing/scene.ts'

test('when voice is switched off, whoever is talking stays and can come back, nobody can join, and a removed member goes', async () => {
  const { service, clock, ada, ben, eve, device } = await scene()
  const community = service.createCommunity(ada.id, { memberIds: [ben.id, eve.id] })
  const { id: communityId, channels } = community
  const { id: eventId } = service.createEvent(ada.id, communityId, { title: 'Weekly', startsAt: clock.now() })
  const [a, b, e] = [await device(ada), await device(ben), await device(eve)]
  for (const person of [a, b, e]) person.send({ type: 'community-event-join', communityId, eventId })
  await Promise.all([a, b, e].map((person) => person.take()))
  // The voice channel's room and the event's room are tested side by side, which is why the
  // expected values below come in pairs.
  const rooms = [channels.find(({ kind }) => kind === 'voice')?.roomId ?? '', service.eventRoom(eventId)]
  // Gives the type of the first answer from each room. `peers` means that the person was let in.
  const enter = async ({ sessionId }: typeof a) =>
    Promise.all(
      rooms.map((room) => openRoomClient(service.url, { room, sessionId }).then(({ answer }) => answer?.type)),
    )
  const present = () => rooms.map((room) => service.roomMembers(room).length)

  expect([await enter(a), await enter(b)]).toEqual([Array(2).fill('peers'), Array(2).fill('peers')])
  a.send({ type: 'community-update', communityId, disabledFeatures: ['voice'] })
  await a.take()
  clock.advance(1000)
  // Ada and Ben are still in both rooms a second later. The next test shows that a second is
  // enough to put out someone who has lost the right to join.
  expect(present()).toEqual([2, 2])
  expect(await enter(e)).not.toContain('peers')

  // Cuts Ben's room connections without a leave from him. After 15 seconds he no longer counts,
  // which leaves Ada alone in each room.
  service.faults.cutRoomSockets(ben.id)()
  clock.advance(15_000)
  expect(present()).toEqual([1, 1])
  const voice = channels.find(({ kind }) => kind === 'voice')
  b.send({ type: 'voice-join', communityId, channelId: voice?.id ?? '' })
  // No error for joining the channel, and both rooms let him in again, although voice is still
  // off. Eve, who was never in, was refused above.
  expect([await b.takeOnly('community-error'), await enter(b)]).toEqual([[], Array(2).fill('peers')])

  a.send({ type: 'community-remove-member', communityId, userId: ben.id })
  await a.take()
  clock.advance(1000)
  // Ben had come back, so one in each room means that his removal put him out and left Ada.
  expect(present()).toEqual([1, 1])
})

test('a call that went on while voice was off is listed again, without whoever lost the right to join meanwhile', async () => {
  const { service, clock, ada, ben, device } = await scene()
  const { id: communityId, channels } = service.createCommunity(ada.id, { memberIds: [ben.id] })
  const { id: channelId = '', roomId: room = '' } = channels.find(({ kind }) => kind === 'voice') ?? {}
  for (const { id } of [ada, ben]) {
    service.joinVoice(channelId, id)
    await openRoomClient(service.url, { room, sessionId: service.signIn(id).sessionId })
  }
  const watcher = await device(ada)
  const listed = async () => (await watcher.takeOnly('voice-state')).map(({ participantIds }) => participantIds)

  service.updateCommunity(communityId, { disabledFeatures: ['voice'] })
  // The watcher gets one frame with an empty list, while both people remain in the room.
  expect([await listed(), service.roomMembers(room).length]).toEqual([[[]], 2])
  service.setOverride(channelId, service.everyoneRole(communityId).id, { deny: PERM.JOIN_CALL })
  clock.advance(1000)
  expect(service.roomMembers(room).length).toBe(1)
  // Clears whatever has arrived so far, so that the last check sees only what switching voice on
  // sends.
  await watcher.take()
  service.updateCommunity(communityId, { disabledFeatures: [] })
  expect(await listed()).toEqual([[ada.id]])
})
