/*
 * Exercises signing in, token rotation and sign-out on a simulated device that talks to a test
 * server. Starting a device on another's folder plays a restart: it has none of the first one's
 * memory and sees the files as they stood at that moment, even if the first device goes on
 * changing its own. Switching the keychain mode or replacing a server route brings on a failure
 * halfway through a flow. The checks then compare the login's answers, the files left in the
 * folder and the tokens the server was asked to revoke.
 */
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { describe, expect, test, vi } from 'vitest'
import { PRODUCTION_SERVER_URL, RELAY_SERVER_URL } from '../../shared/server.ts'
import { SIGNED_OUT } from './login-record.ts'
import { answer, dropLink, neverAnswer, startDevice, startServer, tokenOf } from './test-device.ts'

/**
 * Exactly 32 characters, the shortest token that `rotate` accepts.
 */
const ROTATED = 'r'.repeat(32)

async function signedIn(remember = true) {
  const [server, device] = [await startServer(), startDevice()]
  const reply = await device.signIn(server.url, 'ada', remember)
  return { server, device, reply }
}

describe('signing in', () => {
  test('a remembered login survives a restart, and neither the page nor the disk shows its token', async () => {
    const { server, device, reply } = await signedIn()
    expect(reply).toEqual({ status: 200, body: { self: { id: 'ada' } }, remembered: true })
    // Decoded first, because a plain token inside base64 would slip past the search.
    const stored = Buffer.from(JSON.parse(readFileSync(device.path('session.json'), 'utf8')).data, 'base64')
    expect(stored.includes('token-of')).toBe(false)
    // The mask drops the file-type bits. The two files are the sealed session and the account
    // record, both for the owner alone.
    expect(device.files().map((name) => statSync(device.path(name)).mode & 0o777)).toEqual([0o600, 0o600])

    // Nothing is held in memory here, so the token has to come from the file.
    const next = startDevice(device.folder)
    expect(await next.login.tokenFor(server.url)).toBe(tokenOf('ada'))
    expect(await next.login.mainLogin()).toMatchObject({ kind: 'account', userId: 'ada' })
  })

  test.each([
    ['not asked for', 'works', false],
    ['no keychain', 'missing', true],
    ['a keychain with a fixed password', 'fixed-password', true],
    ['a keychain that the person would not unlock', 'refused', true],
    ['a keychain that fails', 'broken', true],
  ] as const)(
    'a login that is not remembered (%s) works, and takes the older one off the disk',
    async (_, mode, remember) => {
      // Ada's remembered login comes first, so that there are older files which `begin` has to
      // remove.
      const { server, device } = await signedIn()
      device.keychain.mode = mode
      expect(await device.signIn(server.url, 'bob', remember)).toMatchObject({ status: 200, remembered: false })
      expect(await device.login.tokenFor(server.url)).toBe(tokenOf('bob'))
      // With nothing on disk, `rotate` skips the write and swaps the token in memory. It may do so
      // in spite of a failing keychain, since the old token was no more durable.
      expect(await device.login.rotate(ROTATED, server.url)).toBe(true)
      expect(await device.login.tokenFor(server.url)).toBe(ROTATED)
      expect(device.files()).toEqual([])
    },
  )

  // A refusal, and a success that carries no token. Neither gives `begin` a credential, so Ada's
  // login stays in force.
  test.each([
    [401, { error: 'invalid-credentials' }],
    [200, { self: { id: 'bob' } }],
  ])('the answer %i %j changes nothing', async (status, body) => {
    const { server, device } = await signedIn()
    server.routes['/auth/login'] = answer(status, body)
    expect(await device.signIn(server.url, 'bob')).toEqual({ status, body })
    expect(await device.login.tokenFor(server.url)).toBe(tokenOf('ada'))
  })

  test('an answer that names no account is never written down, and its token can still be revoked', async () => {
    const { server, device } = await signedIn()
    // There is a token, but no user id. `begin` then refuses to remember it, yet still deletes
    // Ada's files and holds the token in memory, which is where the sign-out finds it.
    server.routes['/auth/login'] = answer(200, { token: tokenOf('nobody'), self: {} })
    expect(await device.signIn(server.url, 'bob')).toMatchObject({ remembered: false })
    expect([device.files(), await device.login.mainLogin()]).toEqual([[], SIGNED_OUT])
    await device.auth.logout(server.url)
    expect(server.signedOut()).toEqual([tokenOf('nobody')])
  })

  test("a kill during a login never leaves one person's token under another's name", async () => {
    const { server, device } = await signedIn()
    const killed: (typeof device)[] = []
    const { encryptStringAsync } = device.keychain
    // Each encryption during Bob's sign-in is taken as a moment of death: a device started right
    // then sees the folder as a killed run would have left it.
    device.keychain.encryptStringAsync = (plain) => {
      killed.push(startDevice(device.folder))
      return encryptStringAsync(plain)
    }
    await device.signIn(server.url, 'bob')
    // At these moments Ada's session is already deleted and Bob's token, written last, isn't there
    // yet, so nobody is signed in. The expected set holds one null rather than being empty, so the
    // test also fails if no encryption was caught.
    const tokens = await Promise.all(killed.map(({ login }) => login.tokenFor(server.url)))
    expect(new Set(tokens)).toEqual(new Set([null]))
  })
})

describe('the stored token', () => {
  test('goes to no other server', async () => {
    const { server, device } = await signedIn()
    const other = await startServer()
    // Once with the credential in memory and once with it read from disk, as the two take
    // different paths through `Login`.
    for (const { login, auth } of [device, startDevice(device.folder)]) {
      expect(await login.tokenFor(other.url)).toBeNull()
      expect(await login.rotate(ROTATED, other.url)).toBe(false)
      expect((await auth.postWithToken(other.url, '/auth/link/new')).status).toBe(401)
    }
    // Signing out while another server is in use still works: the sign-out keeps the issuer's
    // address, so the token is revoked there and the other server hears nothing.
    await device.auth.logout(other.url)
    expect([other.requests, server.signedOut()]).toEqual([[], [tokenOf('ada')]])
  })

  test('serves both official doors, and is signed out through the one in use', async () => {
    const { login } = startDevice()
    // Goes to `login` directly, so nothing is posted to the real servers. A signed-out record also
    // keeps the token off the disk, although remembering is asked for.
    await login.begin({ token: 't', serverUrl: PRODUCTION_SERVER_URL }, SIGNED_OUT, true)
    expect(await login.tokenFor(RELAY_SERVER_URL)).toBe('t')
    // Both addresses count as the one official service, so `end` replaces the production address
    // with the relay address that is in use.
    expect((await login.end(RELAY_SERVER_URL, async () => {}))?.signOut.serverUrl).toBe(RELAY_SERVER_URL)
  })

  test('in the old plain form is read, for the official service alone', async () => {
    const old = startDevice()
    // The bare text isn't a JSON record, so it is read as a token that the production server
    // issued.
    writeFileSync(old.path('session.json'), JSON.stringify({ enc: false, data: btoa('old-token') }))
    const { login } = startDevice(old.folder)
    expect(await login.tokenFor(PRODUCTION_SERVER_URL)).toBe('old-token')
    expect(await login.tokenFor('wss://elsewhere.example')).toBeNull()
    expect(await login.mainLogin()).toEqual({ kind: 'legacy', service: 'official' })
  })

  test('tells whose service it is when the account is not on record, and nothing while it is locked', async () => {
    const { server, device } = await signedIn()
    rmSync(device.path('session-user.json'))
    const next = startDevice(device.folder)
    next.keychain.mode = 'locked'
    // A failed read isn't cached as the answer. The same device can therefore tell the service
    // below, as soon as the keychain works again.
    expect(await next.login.mainLogin()).toEqual(SIGNED_OUT)
    next.keychain.mode = 'works'
    expect(await next.login.mainLogin()).toEqual({ kind: 'legacy', service: server.web })
    expect(await next.login.owner()).toBe(`${server.web} legacy`)
  })

  test.each(['missing', 'locked', 'refused', 'broken'] as const)('outlasts a %s keychain', async (mode) => {
    const { server, device } = await signedIn()
    const next = startDevice(device.folder)
    next.keychain.mode = mode
    // The start-up check for an interrupted sign-out can't read the session either. It must take
    // that for "no" and delete nothing, or the login would be gone once the keychain is back.
    await next.auth.resume()
    // It rejects instead of giving null, because null would mean that nobody is signed in.
    await expect(next.login.tokenFor(server.url)).rejects.toThrow("can't be read just now")
    next.keychain.mode = 'works'
    expect(await next.login.tokenFor(server.url)).toBe(tokenOf('ada'))
  })

  test('in a file that cannot be read is not taken for absent', async () => {
    const device = startDevice()
    // A folder in the file's place makes the read fail with an error other than "not found".
    mkdirSync(device.path('session.json'))
    await expect(device.login.tokenFor('wss://a')).rejects.toThrow("can't be read just now")
  })

  // Cut-off JSON, a record without data, and bytes that don't decrypt. Unlike a locked keychain,
  // none of these can get better by waiting, so the file goes.
  test.each(['{"enc":tr', '{"enc":true}', JSON.stringify({ enc: true, data: btoa('x'.repeat(60)) })])(
    'is deleted when proven bad: %s',
    async (text) => {
      const device = startDevice()
      writeFileSync(device.path('session.json'), text)
      expect([await device.login.tokenFor('wss://a'), device.files()]).toEqual([null, []])
    },
  )
})

describe('a rotated token', () => {
  test('is on disk by the time it is accepted', async () => {
    const { server, device } = await signedIn()
    const next = startDevice(device.folder)
    // Lengths on both sides of each limit: 31 and 257 are refused, 32 and 256 accepted. The calls
    // run in order, so the token of 256 is the last one written.
    const adopted = await Promise.all([31, 32, 256, 257].map((size) => next.login.rotate('r'.repeat(size), server.url)))
    expect(adopted).toEqual([false, true, true, false])
    expect(await startDevice(next.folder).login.tokenFor(server.url)).toBe('r'.repeat(256))
  })

  test('that cannot be stored leaves the old one in force', async () => {
    const { server, device } = await signedIn()
    device.keychain.mode = 'missing'
    // The write comes before the change in memory, so a failed write leaves the old token in both
    // places.
    expect(await device.login.rotate(ROTATED, server.url)).toBe(false)
    expect(device.warn).toHaveBeenCalledWith('[auth] OS keychain unavailable — not adopting a rotated session')
    expect(await device.login.tokenFor(server.url)).toBe(tokenOf('ada'))
    expect(await startDevice(device.folder).login.tokenFor(server.url)).toBe(tokenOf('ada'))
  })

  test('does not bring back a login that is being signed out', async () => {
    const { server, device } = await signedIn()
    // Both go through the login's chain. When the rotation gets its turn the state is signed out,
    // so it finds no token to replace and writes no file.
    const [, adopted] = await Promise.all([device.auth.logout(server.url), device.login.rotate(ROTATED, server.url)])
    expect([adopted, device.files()]).toEqual([false, []])
  })
})

describe('signing out', () => {
  test('revokes the token and leaves nothing behind, also when the clean-up hook fails', async () => {
    const { server, device } = await signedIn()
    // The queues are loaded before the saves below, as a page does, and asking for the public key
    // creates the device key file.
    await Promise.all([device.outboxes.load(), device.outboxes.loadSecret(), device.deviceKey.publicKey('s1')])
    device.outboxes.save([{ queuedAt: 1 }])
    device.outboxes.saveSecret({ items: [] })
    await device.settled()
    // The session, the account record, the two outboxes and the device key.
    expect(device.files()).toHaveLength(5)

    device.host.onSignOut.mockRejectedValue(new Error('busy'))
    expect(await device.auth.logout(server.url)).toEqual({ ok: true })
    expect([server.signedOut(), device.files()]).toEqual([[tokenOf('ada')], []])
    expect(await device.login.mainLogin()).toEqual(SIGNED_OUT)
    expect(device.host.vault.unbind).toHaveBeenCalled()
  })

  test('and quitting while the server is silent: the next start is signed out and tells the server', async () => {
    const { server, device } = await signedIn()
    server.routes['/auth/logout'] = neverAnswer
    void device.auth.logout(server.url)
    // Settles although the server never answers: the wait covers the work on disk, not the post.
    await device.settled()
    const next = startDevice(device.folder)
    expect(next.files()).toEqual(['pending-sign-outs.json'])

    // The first request has to arrive before the route changes, or it could get the 204 meant for
    // the retry. The server counts a request also when it leaves it unanswered, hence two in the
    // end.
    await vi.waitFor(() => expect(server.signedOut()).toHaveLength(1))
    server.routes['/auth/logout'] = answer(204)
    await next.auth.resume()
    expect([server.signedOut(), next.files()]).toEqual([[tokenOf('ada'), tokenOf('ada')], []])
  })

  test('killed halfway is finished at the next start', async () => {
    const { server, device } = await signedIn()
    await device.deviceKey.publicKey('s1')
    const killed = new Promise<typeof device>((resolve) => {
      // The vault is unbound after the sign-out is written down and before the session file is
      // deleted, so a device started here finds both.
      device.host.vault.unbind.mockImplementation(() => resolve(startDevice(device.folder)))
    })
    await device.auth.logout(server.url)

    const next = await killed
    expect(next.files()).toContain('session.json')
    // The session file is still there, but its token is in the kept queue of sign-outs, which
    // makes it unusable even before `resume` tidies up.
    expect(await next.login.tokenFor(server.url)).toBeNull()
    await next.auth.resume()
    // The server hears of it twice, from the run that went on and from the new start. The clean-up
    // hook runs once on the new device.
    expect([server.signedOut().length, next.files(), next.host.onSignOut.mock.calls.length]).toEqual([2, [], 1])
  })

  // In neither case can the sign-out go to the queue on disk, so it waits in the one for this run.
  // The token is still in memory, so the lost keychain doesn't matter for finding it.
  test.each([
    ['was not remembered', false, 'works'],
    ['has lost its keychain', true, 'missing'],
  ] as const)('offline from a login that %s is retried from memory', async (_, remember, mode) => {
    const { server, device } = await signedIn(remember)
    device.keychain.mode = mode
    server.routes['/auth/logout'] = dropLink
    await device.auth.logout(server.url)
    expect(device.files()).toEqual([])
    server.routes['/auth/logout'] = answer(200)
    expect(await device.auth.retryPendingSignOuts()).toBe(1)
  })

  test('revokes a remembered token also when the keychain has locked since the start', async () => {
    const { server, device } = await signedIn()
    const next = startDevice(device.folder)
    // Reads the session while the keychain still works. `end` falls back on that last read when
    // the file can't be opened any more.
    await next.auth.resume()
    next.keychain.mode = 'locked'
    await next.auth.logout(server.url)
    expect(server.signedOut()).toEqual([tokenOf('ada')])
  })

  test('spares a login that lands while the server is still being told', async () => {
    const { server, device } = await signedIn()
    // Bob signs in before the server answers the logout. By then Ada's files are already deleted,
    // and what follows the answer must leave the new login alone.
    server.routes['/auth/logout'] = (response) => void device.signIn(server.url, 'bob').then(() => response.end())
    await device.auth.logout(server.url)
    expect(await device.login.tokenFor(server.url)).toBe(tokenOf('bob'))
    expect(await startDevice(device.folder).login.tokenFor(server.url)).toBe(tokenOf('bob'))
  })
})
