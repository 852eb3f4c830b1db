import { expect, test } from 'vitest'
import { answer, startDevice, startServer, tokenOf } from './test-device.ts'

const HOUR_MS = 3_600_000

test.each([
  [HOUR_MS, [['ada']]],
  [HOUR_MS + 1, []],
])('the vault hears once of an account made here %i ms ago: %j', async (age, calls) => {
  const [server, other, device] = [await startServer(), await startServer(), startDevice()]
  await device.auth.signup(server.url, { email: ' Ada@Example.org ' })
  await device.auth.signup(other.url, { email: 'bob@example.org' })
  device.host.clock.advance(age)
  for (const who of ['bob', 'ada', 'ada']) await device.signIn(server.url, who)
  expect(device.host.vault.noteSignUp.mock.calls).toEqual(calls)
})

test("the vault and the device key stay for the same person and go at another's login", async () => {
  const [server, device] = [await startServer(), startDevice()]
  await device.signIn(server.url, 'ada')
  const key = await device.deviceKey.publicKey('s1')
  device.host.vault.boundTo.mockReturnValue('ada')

  await device.signIn(server.url, 'ada')
  expect([await device.deviceKey.publicKey('s1'), device.host.vault.unbind.mock.calls.length]).toEqual([key, 0])
  await device.signIn(server.url, 'bob')
  expect([device.files().includes('device-key.json'), device.host.vault.unbind.mock.calls.length]).toEqual([false, 1])
})

test.each([
  [200, '/developer/enter?code=1', { ok: true }],
  [200, '/elsewhere', { ok: false, reason: 'network' }],
  [200, '@evil.example/developer/', { ok: false, reason: 'network' }],
  [500, '/developer/', { ok: false, reason: 'network' }],
  [401, '/developer/', { ok: false, reason: 'not-authenticated' }],
])('the developer portal, answered %i with %s', async (status, rest, result) => {
  const [server, device] = [await startServer(), startDevice()]
  await device.signIn(server.url, 'ada')
  server.routes['/auth/portal/new'] = answer(status, { url: server.web + rest })
  expect(await device.auth.openDeveloperPortal(server.url)).toEqual(result)
  expect(server.requests.at(-1)?.body).toEqual({ token: tokenOf('ada') })
  expect(device.host.openExternal.mock.calls).toEqual(result.ok ? [[server.web + rest]] : [])
})

test('secret-chat posts go to their two paths only, with a small body', async () => {
  const [server, { auth }] = [await startServer(), startDevice()]
  const bodyOf = (chars: number) => ({ a: 'x'.repeat(chars - '{"a":""}'.length) })
  const refused = [
    auth.secretHttpPost(server.url, '/auth/logout', {}),
    auth.secretHttpPost(server.url, '/secret/reset-veto', null),
    auth.secretHttpPost(server.url, '/secret/reset-veto', bodyOf(4097)),
    auth.secretHttpPost(7, '/secret/reset-veto', {}),
  ]
  for (const result of await Promise.all(refused)) expect(result).toEqual({ status: 0, body: null })
  expect((await auth.secretHttpPost(server.url, '/secret/reset-check', bodyOf(4096))).status).toBe(200)
  expect(server.requests).toHaveLength(1)
})
