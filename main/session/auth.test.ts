/*
 * Plays logins, sign-outs and address changes on a simulated device against local servers, mostly
 * to see what happens when they overlap. A login counts while it is the latest one wanted; once
 * overtaken it reports status 0, and its token is revoked instead of kept. Revocations run in the
 * background, so the tests poll the server for them. The other tests cover the vault and the
 * device key at a change of person, and the limits on portal addresses and secret posts.
 */
import { expect, test, vi } from 'vitest'
import { answer, startDevice, startServer, tokenOf } from './test-device.ts'

const HOUR_MS = 3_600_000
const ELSEWHERE = 'wss://elsewhere.example'

type Device = ReturnType<typeof startDevice>

/** Starts Ada's login and holds the server's answer. The returned function releases it and awaits the result. */
async function holdAdasLogin(server: Awaited<ReturnType<typeof startServer>>, device: Device) {
  const { routes } = server
  const usual = { ...routes }
  const held = new Promise<() => void>((resolve) => {
    // The promise resolves with a function that sends the usual answer. So once it has resolved,
    // the request has reached the server and only the answer is outstanding.
    routes['/auth/login'] = (response, body) => resolve(() => usual['/auth/login']?.(response, body))
  })
  const result = device.signIn(server.url, 'ada')
  const release = await held
  // The usual routes come back here, so that a newer login is answered at once while this one
  // still waits.
  Object.assign(routes, usual)
  // Returning the login's promise itself would not work: an async function waits for a promise it
  // returns, and the answer is still being held.
  return () => {
    release()
    return result
  }
}

test('a login that a newer one has overtaken is revoked, and takes nothing from the newer one', async () => {
  const [server, device] = [await startServer(), startDevice()]
  const release = await holdAdasLogin(server, device)
  await device.signIn(server.url, 'cleo')
  await device.outboxes.loadSecret()
  device.outboxes.saveSecret({ queued: 'hello' })

  expect((await release()).status).toBe(0)
  expect(await device.auth.tokenFor(server.url)).toBe(tokenOf('cleo'))
  expect(await device.outboxes.loadSecret()).toEqual({ queued: 'hello' })
  await expect.poll(server.signedOut).toEqual([tokenOf('ada')])
})

// The failed login is never sent, since its address is refused, but by then it has already
// replaced the earlier one as the login that is wanted.
test.each<[string, (device: Device, url: string) => Promise<unknown>]>([
  ['a sign-out', ({ auth }, url) => auth.logout(url)],
  ['another address', ({ auth }) => auth.tokenFor(ELSEWHERE)],
  ['a failed login', ({ signIn }) => signIn('ws://refused.example', 'cleo')],
])('a login that %s has overtaken is revoked and leaves no file', async (_, overtake) => {
  const [server, device] = [await startServer(), startDevice()]
  const release = await holdAdasLogin(server, device)
  await overtake(device, server.url)

  expect((await release()).status).toBe(0)
  expect([await device.auth.tokenFor(server.url), device.files()]).toEqual([null, []])
  await expect.poll(server.signedOut).toEqual([tokenOf('ada')])
})

test('a login that is overtaken while it is written to disk is taken back', async () => {
  const [server, device] = [await startServer(), startDevice()]
  // The keychain is asked while the login is being stored. The address therefore changes after the
  // first check for being overtaken and before the second.
  vi.spyOn(device.keychain, 'isAsyncEncryptionAvailable').mockImplementationOnce(async () => {
    void device.auth.tokenFor(ELSEWHERE)
    return true
  })
  expect((await device.signIn(server.url, 'ada')).status).toBe(0)
  expect([await device.auth.tokenFor(server.url), device.files()]).toEqual([null, []])
  await expect.poll(server.signedOut).toEqual([tokenOf('ada')])
})

test('asking for the token at the same address does not overtake a login', async () => {
  const [server, device] = [await startServer(), startDevice()]
  const release = await holdAdasLogin(server, device)
  await device.auth.tokenFor(server.url)
  expect((await release()).status).toBe(200)
})

// An age of exactly one hour still counts, and one millisecond more does not. Bob signed up at
// another server, so his login here is not reported. Ada's note is used up by her first login, and
// the spaces and capitals in her address do not keep it from matching.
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

// In the third row, the text that follows turns the server's address into user information, and
// the real host is evil.example. It is refused because the server's address must be followed
// directly by /developer/.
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
  // The object without its text takes 8 characters, so bodyOf(4096) serialises to exactly 4096,
  // which is the most that is accepted.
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
