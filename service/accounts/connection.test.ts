/*
 * Plays clients against a service from scene(), with a clock that the tests move by hand. They
 * follow a login from its first hello through refusals, a raised minimum version and the rotation
 * of its token to being signed out from another device. Besides the frames a client receives, they
 * check what the service still holds, since a refused frame must also leave nothing behind.
 */
import { expect, test } from 'vitest'
import { helloWith, type TestClient } from '../testing/client.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

const offeredTokens = async (client: TestClient) => (await client.takeOnly('session-token')).map(({ token }) => token)

test('a hello is answered with the account and its lists; a refused one leaves the socket open', async () => {
  const { service, ada, hello, clock } = await scene({ minVersion: '0.10.0' })
  const [{ token }, idle] = [service.signIn(ada.id), service.signIn(ada.id)]
  const { greeting } = await hello(token)
  expect(greeting.map(({ type }) => type)).toEqual([
    'auth-ok',
    'friend-list',
    'community-list',
    'group-list',
    'conversation-list',
  ])

  // Without a session token there is nobody to sign in, and the hello gets no answer.
  expect((await hello()).greeting).toEqual([])
  expect((await hello(token, { token: 'other' })).greeting).toEqual([{ type: 'rejected', reason: 'unauthorized' }])
  // Versions compare number by number. As text, '0.9.5' would sort after '0.10.0' and be let in.
  expect((await hello(token, { appVersion: '0.9.5' })).greeting).toEqual([
    { type: 'auth-failed', reason: 'update-required', minVersion: '0.10.0' },
  ])
  // Both logins reach the limit of 90 days exactly. The first one survives because its socket from
  // the start of the test is still open, and a connected login doesn't expire.
  clock.advance(90 * DAY_MS)
  expect((await hello(idle.token)).greeting).toEqual([{ type: 'auth-failed', reason: 'expired' }])
  expect((await hello(token)).greeting[0]?.type).toBe('auth-ok')
})

test('raising the minimum version and lowering it again brings the same login back', async () => {
  const { service, ada, device, hello } = await scene()
  const [old, recent] = [await device(ada), await device(ada, { appVersion: '2.0.0' })]
  service.setMinVersion('2.0.0')
  await old.closed
  const turnedAway = await hello(old.token)
  expect(turnedAway.greeting).toMatchObject([{ reason: 'update-required' }])
  service.setMinVersion(null)
  await turnedAway.closed
  expect((await hello(old.token)).greeting[0]).toMatchObject({ type: 'auth-ok', sessionId: old.sessionId })
  // A version equal to the minimum is new enough, so this device hears nothing of either change.
  expect(await recent.take()).toEqual([])
})

test.each(['an acknowledgement', 'a hello with it'])('both tokens count until %s confirms the new one', async (how) => {
  const { service, ada, device, hello } = await scene()
  const answerTo = async (token?: string) => (await hello(token)).greeting[0]?.type
  const laptop = await device(ada)
  service.rotateToken(ada.id)
  const [next] = await offeredTokens(laptop)

  // Offers belong to one connection. This socket shares the login but was offered nothing, so its
  // acknowledgement must not confirm the laptop's token.
  const otherSocket = await hello(laptop.token)
  otherSocket.send({ type: 'session-token-ack' })
  await otherSocket.take()
  expect(await answerTo(laptop.token)).toBe('auth-ok')

  // Both ways end in confirmToken, which cuts the list from [old, new] to [new].
  if (how === 'an acknowledgement') laptop.send({ type: 'session-token-ack' })
  else await hello(next)
  await laptop.take()
  expect([await answerTo(laptop.token), await answerTo(next)]).toEqual(['auth-failed', 'auth-ok'])
})

test('an acknowledgement that crosses a second rotation leaves the acknowledged token valid', async () => {
  const { service, ada, device, hello } = await scene()
  const laptop = await device(ada)
  service.rotateToken(ada.id)
  service.rotateToken(ada.id)
  // The login now holds [original, first, second]. One acknowledgement confirms the oldest offer
  // and leaves [first, second], so the first token still signs in.
  const [first] = await offeredTokens(laptop)
  laptop.send({ type: 'session-token-ack' })
  await laptop.take()
  expect((await hello(first)).greeting[0]?.type).toBe('auth-ok')
})

test('a week-old token is rotated, but only for a client that can store the new one', async () => {
  const { service, ada, hello, clock } = await scene()
  const { token } = service.signIn(ada.id)
  clock.advance(7 * DAY_MS)
  // This hello renews the login's last use but not the age of its token, so the rotation is still
  // due at the next one.
  expect((await hello(token, { rotateTokens: undefined })).greeting.at(-1)?.type).toBe('conversation-list')
  expect((await hello(token)).greeting.at(-1)?.type).toBe('session-token')
})

test('a person signs their other devices out, and nobody else can', async () => {
  const { service, ada, ben, eve, device } = await scene()
  const [laptop, desk, stranger] = [await device(ada, { deviceLabel: 'Laptop' }), await device(ada), await device(eve)]
  // Eve knows a session id and even a token of Ada's. Neither helps: the revoke ends nothing, and
  // a hello on a socket that is already signed in is ignored.
  stranger.send({ type: 'session-revoke', sessionId: desk.sessionId })
  stranger.send(helloWith(laptop.token))
  expect(await stranger.take()).toMatchObject([{ type: 'sessions', sessions: [{ id: stranger.sessionId }] }])
  expect(service.sessions(ada.id)).toHaveLength(2)

  laptop.send({ type: 'session-revoke-others' })
  expect(await laptop.take()).toMatchObject([{ sessions: [{ label: 'Laptop', current: true, online: true }] }])
  // Sent after the desk was signed out, so it must not show up there. It is also the one message
  // the thread may hold at the end.
  service.post(ben.id, ada.id, 'private')
  desk.send({ type: 'dm-send', toUserId: ben.id, body: 'still here?' })
  expect(await desk.take()).toEqual([{ type: 'rejected', reason: 'session-revoked' }])
  expect(service.thread(ada.id, ben.id)).toHaveLength(1)
})
