/*
 * Runs the room relay against a live service, with clients that join over its url. Each test
 * starts from callScene, where Ada and Ben already share the room of their group, then sends
 * frames, cuts sockets or changes rights and compares what the others receive. A take empties a
 * client's inbox, so an expected list covers just the frames since the take before it. Time passes
 * when a test advances the service's clock, which lets the ten seconds of grace for a lost socket
 * go by without waiting.
 */
import { expect, test } from 'vitest'
import type { RoomJoin } from '../../shared/frames/room.ts'
import { PERM } from '../../shared/permissions.ts'
import type { TestAccount } from '../index.ts'
import { communityScene } from '../testing/community-scene.ts'
import { openRoomClient } from '../testing/room-client.ts'

/** Ada and Ben are in the room of their group. */
async function callScene() {
  const base = await communityScene()
  const { service, ada, ben } = base
  const { roomId = '' } = service.createGroup(ada.id, [ben.id, base.cy.id])
  const join = ({ id }: TestAccount, fields?: Partial<RoomJoin>) =>
    openRoomClient(service.url, { room: roomId, sessionId: service.signIn(id).sessionId, ...fields })
  const a = await join(ada)
  // The fixed clientId lets a later join with 'ben' count as this same client coming back.
  const b = await join(ben, { clientId: 'ben' })
  // Ada joined first, so Ben's arrival is in her inbox. It is taken here to keep it out of the
  // lists that the tests compare.
  const greeted = await a.take()
  const untilPresent = (count: number) => expect.poll(() => service.roomMembers(roomId)).toHaveLength(count)
  return { ...base, roomId, join, a, b, greeted, untilPresent }
}

test('names and senders come from the accounts, and each frame reaches only whom it is for', async () => {
  const { a, b, greeted, join, ada, ben, cy, eve } = await callScene()
  expect(b.answer).toMatchObject({ peers: [{ id: a.id, name: 'Ada', userId: ada.id }] })
  expect(greeted).toEqual([
    { type: 'peer-joined', peer: { id: b.id, name: 'Ben', userId: ben.id, clientId: 'ben', protocol: 5 } },
  ])
  const [c, outsider] = [await join(cy), await join(eve, { room: 'her-own' })]
  // Clears away what Cy's arrival caused.
  await Promise.all([a.take(), b.take()])

  const sdp = { type: 'offer', sdp: 'v=0' } as const
  // Names Ben's real id from another room. The relay must drop it, so b's list below begins with
  // Ada's offer.
  outsider.send({ type: 'offer', to: b.id, sdp })
  await outsider.take()
  // The forged `from` and `name` in these raw frames must give way to Ada's own.
  a.sendRaw({ type: 'offer', to: b.id, sdp, from: c.id })
  a.sendRaw({ type: 'chat', text: ' hi ', name: 'Cy' })
  // Too long, so it must vanish whole: the lists below have room for one chat.
  a.send({ type: 'chat', text: 'x'.repeat(2001) })
  a.send({ type: 'state', videoOn: false, micOn: true })
  a.send({ type: 'reaction', emoji: '👍' })
  const chat = { type: 'chat', from: a.id, name: 'Ada', text: 'hi' }
  // Chat and reactions come back to their sender, while her own state doesn't.
  expect(await a.take()).toMatchObject([chat, { type: 'reaction' }])
  expect(await b.take()).toMatchObject([
    { type: 'offer', from: a.id, sdp },
    chat,
    { type: 'state' },
    { type: 'reaction' },
  ])
  expect(await c.take()).toMatchObject([chat, { type: 'state' }, { type: 'reaction' }])
})

test('a join needs the token, a login, the right to the room and a free place', async () => {
  const { service, join, cy, eve, ben, untilPresent } = await callScene()
  // Undefined means that the join succeeded, and the new member then takes up a place.
  const refusal = async (...args: Parameters<typeof join>) => {
    const { answer } = await join(...args)
    return answer?.type === 'rejected' ? answer.reason : undefined
  }
  expect(await refusal(cy, { token: 'wrong' })).toBe('unauthorized')
  expect(await refusal(cy, { sessionId: undefined })).toBe('unauthorized')
  expect(await refusal(cy, { sessionId: 'guessed' })).toBe('session-revoked')
  expect(await refusal(eve)).toBe('forbidden')
  // Ada, Ben and four times Cy make six, which fills the room.
  for (let count = 0; count < 4; count++) await join(cy)
  // Ben's clientId doesn't help Cy, but Ben himself gets in with it, since he takes over his own
  // place.
  expect(await refusal(cy, { clientId: 'ben' })).toBe('full')
  expect(await refusal(ben, { clientId: 'ben' })).toBeUndefined()
  service.faults.cutRoomSockets(ben.id)
  // The clock stands still, so Ben's grace isn't over, yet his place is already free for Cy.
  await untilPresent(5)
  expect(await refusal(cy)).toBeUndefined()
})

test.each(['cut', 'replaced'])(
  'a %s socket is no leave when its member is back within 10 s, and is one afterwards',
  async (how) => {
    const { service, clock, a, b, ben, join } = await callScene()
    if (how === 'cut') service.faults.cutRoomSockets(ben.id)()
    else await b.replace()
    // One millisecond short of the limit.
    clock.advance(9999)
    const back = await join(ben, { clientId: 'ben' })
    // Ben is back by now, so the grace of his old socket must not end in a late peer-left.
    clock.advance(60_000)
    expect(back.answer).toMatchObject({ peers: [{ id: a.id }] })
    expect(await a.take()).toMatchObject([{ type: 'peer-reconnecting', id: b.id }, { type: 'peer-joined' }])
    service.faults.cutRoomSockets(ben.id)
    clock.advance(10_000)
    expect(await a.take()).toEqual([{ type: 'peer-left', id: back.id }])
  },
)

// The middle column is the time between announcing a restart and closing; null announces none.
// After 10 000 ms the announcement no longer counts, and the close is a leave.
test.each([
  ['hanging up', null, 'peer-left'],
  ['a restart', 0, 'peer-reconnecting'],
  ['hanging up after a restart that never came', 10_000, 'peer-left'],
])('%s is told at once', async (_, announcedMs, type) => {
  const { clock, a, b, untilPresent } = await callScene()
  if (announcedMs !== null) b.send({ type: 'restarting' })
  // Comes before the clock moves, so that the restart is stamped with the earlier time. Stamped
  // later, the third row would look like a fresh restart.
  await b.take()
  clock.advance(announcedMs ?? 0)
  await b.close()
  await untilPresent(1)
  expect(await a.take()).toEqual([{ type, id: b.id }])
})

test('signing out closes the room sockets of that login only', async () => {
  const { service, a, b, ben, join } = await callScene()
  const { sessionId } = service.signIn(ben.id)
  const laptop = await join(ben, { sessionId })
  service.revoke(sessionId)
  await laptop.closed
  // Ben's first socket hears of it too, which shows that his other login stayed connected.
  for (const other of [a, b]) expect(await other.takeOnly('peer-left')).toEqual([{ type: 'peer-left', id: laptop.id }])
})

test('a request for control is refused by the relay from the moment the right is gone', async () => {
  const { service, join, ada, ben, communityId, lounge, everyone } = await callScene()
  const room = service.community(ada.id, communityId).channels.find(({ id }) => id === lounge)?.roomId
  service.setOverride(lounge, everyone.id, { allow: PERM.REMOTE_CONTROL })
  const [a, b] = [await join(ada, { room }), await join(ben, { room })]
  b.send({ type: 'control-request', to: a.id })
  expect(await b.take()).toEqual([])
  service.setOverride(lounge, everyone.id, { deny: PERM.REMOTE_CONTROL })
  // Nobody rejoins after the change: the right is looked up for each request.
  b.send({ type: 'control-request', to: a.id })
  // The refusal carries Ada's id and name, although her client never saw the request.
  expect(await b.take()).toEqual([{ type: 'control-deny', from: a.id, name: 'Ada', reason: 'not-allowed' }])
  expect(await a.takeOnly('control-request')).toHaveLength(1)
})

test('those who come back to a room that the relay has lost find each other again', async () => {
  const { service, roomId, join, a, ada, ben } = await callScene()
  service.loseRoom(roomId)
  // The old sockets must be gone before anyone returns, or the joins could still meet the lost
  // room.
  await a.closed
  const first = await join(ben, { clientId: 'ben' })
  const second = await join(ada)
  expect([first.answer, second.answer]).toMatchObject([{ peers: [] }, { peers: [{ id: first.id }] }])
})
