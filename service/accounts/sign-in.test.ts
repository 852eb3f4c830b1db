/*
 * These tests talk to a running service over HTTP and client connections, and each builds its own
 * scene with its own accounts and clock. They follow an account from sign-up through login,
 * verification and password reset to sign-out, then cover phone codes and crash reports. Time
 * moves by advancing the scene's clock, so limits and expiry are tested at their exact boundary
 * without waiting. Steps within a test build on one another: a token, link or code made early is
 * used again later to show that it has ended.
 */
import { expect, test } from 'vitest'
import { JOIN_TOKEN } from '../../shared/server.ts'
import { scene } from '../testing/scene.ts'

/**
 * The stray spaces and capitals are deliberate: the first test expects the name back as `Dov rail`
 * and signs in with the address in lower case.
 */
const form = { joinToken: JOIN_TOKEN, displayName: ' Dov  rail ', email: 'Dov@Example.com', password: 'long enough' }
const credentials = { email: 'dov@example.com', password: form.password }
const refused = (status: number, error: string) => ({ status, body: { error } })

test('someone signs up, signs in, and signs out for good', async () => {
  const { post, hello } = await scene()
  expect((await post('/auth/signup', form)).status).toBe(200)
  const { body } = await post('/auth/login', credentials)
  expect(body.self.username).toMatch(/^Dov rail#\d{4}$/)
  const client = await hello(body.token)
  expect(client.greeting[0]).toMatchObject({ type: 'auth-ok', self: { id: body.self.id } })

  expect((await post('/auth/logout', { token: body.token })).status).toBe(200)
  // Signing out also reaches the connection that is already open. A second sign-out with the same
  // token still succeeds, but the token no longer opens a connection.
  expect(await client.take()).toEqual([{ type: 'rejected', reason: 'session-revoked' }])
  expect((await post('/auth/logout', { token: body.token })).status).toBe(200)
  expect((await hello(body.token)).greeting).toEqual([{ type: 'auth-failed', reason: 'invalid' }])
})

test('a sign-up is refused with the code that the form can explain', async () => {
  const { post, ada } = await scene()
  const cases: [object, number, string][] = [
    [{ joinToken: 'another build' }, 401, 'unauthorized'],
    [{ displayName: 'A\u200b' }, 400, 'bad-name'],
    [{ displayName: 'Ada#0001' }, 400, 'bad-name'],
    [{ displayName: 'Ada\uff03\u0301 0001' }, 400, 'bad-name'],
    [{ email: 'nobody' }, 400, 'bad-email'],
    [{ password: '1234567' }, 400, 'bad-password'],
    [{ email: ada.email.toUpperCase() }, 409, 'email-taken'],
    [{ password: { length: 20 } }, 400, 'invalid'],
  ]
  for (const [change, status, error] of cases) {
    expect(await post('/auth/signup', { ...form, ...change }), error).toEqual(refused(status, error))
  }
})

test('guessing passwords is stopped for a minute, and tells nothing about the address', async () => {
  const { post, ada, clock } = await scene()
  const wrong = refused(401, 'invalid-credentials')
  // Nobody has signed up with this address in this scene, yet the answer equals the one for a
  // wrong password.
  expect(await post('/auth/login', credentials)).toEqual(wrong)
  for (let guess = 0; guess < 10; guess++) expect(await post('/auth/login', { ...ada, password: 'no' })).toEqual(wrong)
  // The ten wrong guesses used up the allowance, so even the right password is turned away until
  // the minute is over.
  expect(await post('/auth/login', ada)).toEqual(refused(429, 'rate-limited'))
  clock.advance(60_000)
  expect((await post('/auth/login', ada)).status).toBe(200)
})

test('where verification is asked for, only the newest link in the mailbox opens the account', async () => {
  const { service, post } = await scene({ requireVerification: true })
  await post('/auth/signup', { ...form, email: '<b>@example.com' })
  await post('/auth/signup', form)
  expect(await post('/auth/login', credentials)).toEqual(refused(403, 'email-unverified'))
  await post('/auth/request-verify', credentials)

  const mailbox = await (await fetch(`${service.httpUrl}/mailbox`)).text()
  expect(mailbox).toContain('&#60;b&#62;@example.com')
  expect(mailbox).not.toContain('<b>')
  // The mailbox lists the newest mail first: the link just asked for, then the one from the same
  // person's sign-up, which the newer one replaced.
  const [newest = '', older = ''] = [...mailbox.matchAll(/href="([^"]+)"/g)].map((match) => match[1])
  expect((await fetch(older)).status).toBe(410)
  expect((await fetch(newest)).status).toBe(200)
  expect((await post('/auth/login', credentials)).status).toBe(200)
})

test('a reset link works once and for an hour, and signs every device out', async () => {
  const { service, post, ada, device, clock } = await scene()
  const laptop = await device(ada)
  // Goes the way a person would: asks for the mail, opens its link and reads the token from the
  // form's hidden field. `mails()` is oldest first, so the last one is the mail just sent.
  const mailedToken = async () => {
    await post('/auth/request-reset', ada)
    const link = service.mails().at(-1)?.link ?? ''
    return /name="token" value="([^"]+)"/.exec(await (await fetch(link)).text())?.[1] ?? ''
  }
  const submit = async (token: string, password = 'a new one') =>
    (await fetch(`${service.httpUrl}/auth/reset`, { method: 'POST', body: new URLSearchParams({ token, password }) }))
      .status

  const late = await mailedToken()
  // Exactly the lifetime of a reset link, and at that moment it is already dead.
  clock.advance(3_600_000)
  expect(await submit(late)).toBe(410)
  const token = await mailedToken()
  // The calls run in this order. The short password leaves the link usable, the second call spends
  // it, and the third finds it gone.
  expect([await submit(token, 'short'), await submit(token), await submit(token, 'yet another')]).toEqual([
    400, 200, 410,
  ])
  expect(await laptop.take()).toEqual([{ type: 'rejected', reason: 'session-revoked' }])
  expect((await post('/auth/login', ada)).status).toBe(401)
  expect((await post('/auth/login', { ...ada, password: 'a new one' })).status).toBe(200)
  // No account has this address, and the answer is the same as for Ada's.
  expect((await post('/auth/request-reset', credentials)).status).toBe(200)
})

test('a phone code is redeemed once, in time, and only its asker learns of it', async () => {
  const { service, post, ada, eve, clock } = await scene()
  const { token } = service.signIn(ada.id)
  const newCode = async () => (await post('/auth/link/new', { token })).body.code
  const statusOf = async (code: string, asker = token) => (await post('/auth/link/status', { token: asker, code })).body

  const code = await newCode()
  expect(await statusOf(code)).toEqual({ status: 'pending' })
  await newCode() // a phone may be scanning the code that this one replaces
  const phone = service.redeemLinkCode(code)
  expect(await statusOf(code)).toEqual({ status: 'redeemed', sessionId: phone?.sessionId })
  // Eve is signed in too, but to her Ada's redeemed code looks just like one that has run out.
  expect(await statusOf(code, service.signIn(eve.id).token)).toEqual({ status: 'expired' })
  expect(service.redeemLinkCode(code)).toBeUndefined()

  const late = await newCode()
  clock.advance(60_000)
  expect(service.redeemLinkCode(late)).toBeUndefined()
  expect(await statusOf(late)).toEqual({ status: 'expired' })

  expect((await post('/auth/portal/new', { token })).body.url).toContain(`${service.httpUrl}/developer/`)
  for (const path of ['/auth/link/new', '/auth/portal/new']) {
    expect(await post(path, { token: 'made up' })).toEqual(refused(401, 'not-authenticated'))
  }
})

test('the page may post crash reports from its own origin', async () => {
  const { service, post } = await scene()
  // A browser sends such an OPTIONS request by itself before some posts to another origin, and
  // holds the post back unless the answer allows it.
  const preflight = await fetch(`${service.httpUrl}/crash`, { method: 'OPTIONS' })
  expect(preflight.headers.get('access-control-allow-origin')).toBe('*')
  expect((await post('/crash', { token: 'no', report: {} })).status).toBe(401)
  expect((await post('/crash', { token: JOIN_TOKEN, report: { kind: 'hang' } })).status).toBe(200)
  expect(service.crashReports()).toEqual([{ kind: 'hang' }])
})
