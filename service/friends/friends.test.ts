/*
 * Tests friend requests, blocks, presence, handle changes and reports by sending frames from
 * connected test clients and comparing what each client receives. In every scene Ada and Ben start
 * out as friends, while Eve is a stranger to Ada. Taking a client's frames also empties its queue,
 * so the order of the takes decides which frames an expectation sees. Time moves by the scene's
 * clock, which the tests advance themselves.
 */
import { expect, test } from 'vitest'
import type { ClientFrame } from '../../shared/frames/index.ts'
import type { TestClient } from '../testing/client.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

/**
 * Throws away whatever was waiting, so that the result holds only what arrived after this frame
 * was sent.
 */
async function answers(client: TestClient, frame: ClientFrame) {
  await client.take()
  client.send(frame)
  return client.take()
}

const error = (code: string) => [{ type: 'friend-error', error: code }]

test('a request by handle shows no presence until it is accepted', async () => {
  const { ada, eve, device } = await scene()
  const [asker, asked] = [await device(eve), await device(ada)]
  // A handle such as 'Ada#0001' is sent as 'ADA # 0001': neither case nor spaces around the sign
  // may keep it from being found.
  const username = ada.handle.toUpperCase().replace('#', ' # ')
  expect(await answers(asker, { type: 'friend-request', username })).toMatchObject([
    { outgoing: [{ userId: ada.id, status: 'offline' }] },
  ])
  // The array must match in length too, so exactly two frames arrive: first the changed list, then
  // the notice that names the sender.
  expect(await asked.take()).toMatchObject([{ incoming: [{ userId: eve.id }] }, { from: { displayName: 'Eve' } }])

  expect(await answers(asker, { type: 'friend-request', username })).toEqual(error('request-pending'))
  // Eve's own side is 'outgoing', and only the side that holds 'incoming' can accept.
  expect(await answers(asker, { type: 'friend-respond', userId: ada.id, accept: true })).toEqual(error('no-request'))
  // A profile request about someone who hasn't accepted yet gets no answer at all, not even an
  // error.
  expect(await answers(asker, { type: 'profile-request', userId: ada.id })).toEqual([])

  await answers(asked, { type: 'friend-respond', userId: eve.id, accept: true })
  expect(await asker.take()).toMatchObject([{ friends: [{ userId: ada.id, status: 'online' }], outgoing: [] }])
  expect(await answers(asker, { type: 'friend-request', username })).toEqual(error('already-friends'))
  // Asking oneself is answered like a handle that doesn't exist.
  expect(await answers(asker, { type: 'friend-request', username: eve.handle })).toEqual(error('not-found'))
})

test('a block ends the friendship, and the blocked person can neither see nor lift it', async () => {
  const { ada, ben, device } = await scene()
  const [blocker, blocked] = [await device(ada), await device(ben)]
  expect(await answers(blocker, { type: 'block-user', userId: ben.id })).toMatchObject([
    { friends: [], blocked: [{ userId: ben.id, status: 'offline' }] },
  ])
  // Ben sees only that the friendship is gone. His own blocked list stays empty, so nothing in the
  // frame tells him of the block.
  expect(await blocked.take()).toMatchObject([{ friends: [], blocked: [] }])

  // Neither frame may touch the block, which is stored on Ada's side. The two errors that follow
  // show that it still stands: Ben is told 'not-found', Ada 'you-blocked'.
  blocked.send({ type: 'friend-remove', userId: ada.id })
  blocked.send({ type: 'unblock-user', userId: ada.id })
  expect(await answers(blocked, { type: 'friend-request', username: ada.handle })).toEqual(error('not-found'))
  expect(await answers(blocker, { type: 'friend-request', username: ben.handle })).toEqual(error('you-blocked'))

  await answers(blocker, { type: 'unblock-user', userId: ben.id })
  await answers(blocker, { type: 'friend-request', username: ben.handle })
  // Ada's request is already waiting, so Ben's request in return counts as accepting it and makes
  // them friends at once.
  expect(await answers(blocked, { type: 'friend-request', username: ada.handle })).toMatchObject([
    { friends: [{ userId: ada.id }] },
  ])
})

test('presence follows all of a friend’s devices, always whole, and reaches no stranger', async () => {
  const { ada, ben, eve, device, clock } = await scene()
  const [watcher, stranger, laptop] = [await device(ben), await device(eve), await device(ada)]
  const phone = await device(ada, { platform: 'android' })
  // One action can send several presence frames; the last holds the final state.
  const seen = async () => (await watcher.takeOnly('presence')).at(-1)
  const customStatus = { emoji: '🌙', text: 'hi', expiresAt: null }
  const base = { type: 'presence', userId: ada.id, customStatus }

  // The spaces and the zero-width character have to be gone from the text that friends see, which
  // is 'hi'.
  await answers(laptop, { type: 'set-custom-status', status: { ...customStatus, text: ' hi\u200b ' } })
  await answers(laptop, { type: 'set-presence', status: 'busy', busyUntil: clock.now() + 1000 })
  // The laptop is busy and the phone online: busy wins, and `mobile` is absent because one of the
  // connections is not a phone.
  expect(await seen()).toEqual({ ...base, status: 'busy' })
  clock.advance(1000)
  expect(await seen()).toEqual({ ...base, status: 'online' })
  await laptop.close()
  // Closing a connection takes effect a little later, so the check is repeated until the expected
  // presence arrives. Now only the phone is left, hence `mobile`.
  await expect.poll(seen).toEqual({ ...base, status: 'online', mobile: true })
  await phone.close()
  await expect.poll(seen).toEqual({ ...base, status: 'offline', lastSeen: clock.now() })
  expect(await stranger.take()).toEqual([])

  // Ben hides his own time last seen and thereby loses sight of Ada's, though she still shares
  // hers.
  watcher.send({ type: 'set-share-last-seen', enabled: false })
  expect((await watcher.takeOnly('friend-list'))[0]?.friends[0]).not.toHaveProperty('lastSeen')
})

test('a handle changes once in thirty days, never to someone else’s, and friends see it', async () => {
  const { ada, ben, device, clock } = await scene()
  const [friend, me] = [await device(ben), await device(ada)]
  const rename = (displayName: string, discriminator?: string) =>
    answers(me, { type: 'profile-update', displayName, discriminator })

  // The refused tries must not use up the change: the valid rename after them still succeeds.
  expect(await rename('A#1')).toEqual(error('bad-name'))
  expect(await rename('Ada', '42')).toEqual(error('bad-number'))
  // Ben's name in small letters with his own four digits counts as taken, so case doesn't make a
  // handle different.
  expect(await rename('ben', ben.handle.slice(-4))).toEqual(error('number-taken'))
  expect(await rename('Adele', '0042')).toMatchObject([{ self: { username: 'Adele#0042' } }])
  expect(await friend.takeOnly('friend-list')).toMatchObject([{ friends: [{ username: 'Adele#0042' }] }])
  expect(await answers(friend, { type: 'profile-request', userId: ada.id })).toMatchObject([
    { profile: { formerHandles: [{ handle: ada.handle }] } },
  ])
  expect(await rename('Addie')).toEqual(error('identity-too-soon'))
  clock.advance(30 * DAY_MS)
  // With no number given, the name changes and 0042 stays.
  expect(await rename('Addie')).toMatchObject([{ self: { username: 'Addie#0042' } }])
})

test('a report is kept in its sender’s own name, once for each person, and the reported hears nothing', async () => {
  const { service, ada, ben, eve, device, clock } = await scene()
  const [reported, reporter] = [await device(ada), await device(eve)]
  reporter.send({ type: 'report-user', userId: ada.id, reason: 'first' })
  // The raw frame claims to come from Ben, yet the stored report names Eve, whose connection sent
  // it. It also replaces her first report, and the one about an unknown id leaves nothing.
  reporter.sendRaw({ type: 'report-user', userId: ada.id, reason: 'spam', byUserId: ben.id })
  reporter.send({ type: 'report-user', userId: 'nobody', reason: 'spam' })
  await reporter.take()
  expect(service.userReports()).toEqual([{ byUserId: eve.id, userId: ada.id, reason: 'spam', at: clock.now() }])
  expect(await reported.take()).toEqual([])
})
