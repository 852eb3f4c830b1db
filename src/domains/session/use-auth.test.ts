/*
 * Runs `useAuth` against a played main process and checks who ends up signed in when answers come
 * late, fail or cross each other. `signedIn` starts from an account that the gateway reported,
 * `signingIn` from a login still waiting for its answer. Held channels let a test choose the
 * moment of an answer, and the recorded calls show which logins the main process was told to drop.
 * The async `act` calls matter: they let pending promises settle before the state is read.
 */
import { act, renderHook, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { readText, SK, writeText } from '../../ground/prefs/index.ts'
import { ToastProvider, useToast } from '../../ground/ui/feedback/index.ts'
import { playMain } from '../../test-bridge.ts'
import { lastSubmitOf } from '../drafts/index.ts'
import { SIGN_OUT_NOTICE } from './texts.ts'
import { useAuth } from './use-auth.ts'

const ADA = { id: 'u1', username: 'Ada#0001', displayName: 'Ada' }

/**
 * The account comes in through `onAuth`, not the form, so `authEpoch` is still 0 and a later login
 * by the form makes it 1. The hook and `useToast` share one provider, so a test can raise a toast
 * that the session's end must remove.
 */
function signedIn() {
  const main = playMain()
  main.serve(CH.auth.getToken, () => 'token')
  main.serve(CH.auth.login, () => ({ status: 200, body: { self: ADA }, remembered: true }))
  const { result } = renderHook(() => ({ ...useAuth('wss://a.example'), toast: useToast() }), {
    wrapper: ToastProvider,
  })
  act(() => result.current.onAuth(ADA))
  return { main, result }
}

test('a stored login that can’t be read shows the sign-in at once', async () => {
  playMain().serve(CH.auth.getToken, () => Promise.reject(new Error('the keyring is locked')))
  const { result } = renderHook(() => useAuth('wss://a.example'))
  // Lets the rejected read settle. The 8-second timer has not run out by then, so `checked` can
  // only have come from the failed read.
  await act(async () => {})
  expect(result.current.checked).toBe(true)
})

test('an ended session takes what was the account’s, and its telling notice outlasts the general one', async () => {
  const { main, result } = signedIn()
  writeText(SK.secretLimitsLineDismissed, '{}')
  lastSubmitOf('m1').set({ text: 'At six', mentions: [], refusal: 'stale' })
  act(() => result.current.toast('Missed call', 'info', { action: { label: 'Call back', onClick() {} } }))
  await act(async () => result.current.onAuth(null, 'expired'))
  // The session is already over and `expired` is on show. `auth-failed` says less, so it must
  // neither replace that notice nor send a second notification.
  await act(async () => result.current.onAuth(null, 'auth-failed'))

  // `authEpoch` stays 0 because an ending by the server doesn't raise it.
  expect(result.current).toMatchObject({ self: null, authEpoch: 0, signOutNotice: SIGN_OUT_NOTICE.expired })
  expect(main.calls(CH.notify.show)).toEqual([[{ title: 'Palvorin signed out', body: SIGN_OUT_NOTICE.expired }]])
  expect(readText(SK.secretLimitsLineDismissed)).toBeNull()
  expect(lastSubmitOf('m1').get()).toBeUndefined()
  expect(screen.queryByText('Call back')).toBeNull()
})

test('a slow sign-out is silent about its own rejection, and doesn’t end the next person’s login', async () => {
  const { main, result } = signedIn()
  // With the answer held back, the sign-out is still counted as running when `revoked` arrives,
  // and that is what keeps the notice away.
  const answer = main.hold(CH.auth.logout)
  void result.current.logout()
  await act(async () => result.current.onAuth(null, 'revoked'))
  expect(result.current).toMatchObject({ self: null, signOutNotice: null })

  // The waiting sign-out noted epoch 0 and this login raises it to 1. When the old answer comes,
  // the two differ and Ada stays signed in.
  await act(() => result.current.login('ada@example.com', 'password', true))
  await act(async () => answer({ ok: true }))
  expect(result.current).toMatchObject({ self: ADA, authEpoch: 1 })
})

test('a sign-out that fails keeps the login, and later notices still show', async () => {
  const { main, result } = signedIn()
  // The rejection skips the step that clears the account, but the count of running sign-outs still
  // drops back to 0. If it stayed at 1, the `revoked` notice below would be swallowed.
  main.serve(CH.auth.logout, () => Promise.reject(new Error('disk full')))
  await expect(result.current.logout()).rejects.toThrow('disk full')
  expect(result.current.self).toEqual(ADA)
  await act(async () => result.current.onAuth(null, 'revoked'))
  expect(result.current.signOutNotice).toBe(SIGN_OUT_NOTICE.revoked)
})

const CLEO = { id: 'u2', username: 'Cleo#0002', displayName: 'Cleo' }
const [HERE, ELSEWHERE] = ['wss://a.example', 'wss://b.example']
/**
 * `self` is `unknown` so that a test can also send an account that doesn't pass the checks.
 */
const accepted = (self: unknown) => ({ status: 200, body: { self }, remembered: true })

/** Ada's login is running; `release` delivers the main process's answer. */
async function signingIn() {
  const main = playMain()
  const answer = main.hold(CH.auth.login)
  const { result, rerender } = renderHook(useAuth, { initialProps: HERE })
  // `void` keeps `act` from waiting for the login itself, whose answer is still held and would
  // never come.
  await act(async () => void result.current.login('ada@example.com', 'password', true))
  return { main, result, rerender, release: (self: unknown = ADA) => act(async () => answer(accepted(self))) }
}

test('a login that a newer one has overtaken does not take over the window', async () => {
  const { main, result, release } = await signingIn()
  // From here on new logins are answered at once, while Ada's first request still waits for
  // `release`.
  main.serve(CH.auth.login, () => accepted(CLEO))
  await act(() => result.current.login('cleo@example.com', 'password', true))
  await release()
  expect(result.current).toMatchObject({ self: CLEO, authEpoch: 1 })
  // Ada's late login is not revoked, because a sign-out now would hit the login that Cleo is
  // using.
  expect(main.calls(CH.auth.logout)).toEqual([])
})

test('a login that a sign-out has overtaken signs nobody in', async () => {
  const { result, release } = await signingIn()
  await act(() => result.current.logout())
  await release()
  expect(result.current.self).toBeNull()
})

test('another address drops the running login, also in the main process', async () => {
  const { main, result, rerender, release } = await signingIn()
  rerender(ELSEWHERE)
  // Asking for the new address's token is what makes the main process drop the running login.
  expect(main.calls(CH.auth.getToken).at(-1)).toEqual([ELSEWHERE])
  await release()
  // The sign-out goes to `HERE`, where the login was begun, although the page has moved to another
  // address.
  expect([result.current.self, main.calls(CH.auth.logout)]).toEqual([null, [[HERE]]])
})

test('an overtaken login that the main process kept is signed out once the newer one has failed', async () => {
  const { main, result, release } = await signingIn()
  const refuse = main.hold(CH.auth.login)
  void result.current.login('cleo@example.com', 'wrong', true)
  await release()
  // Nothing is signed out yet: while the newer login is undecided, it isn't known whether the page
  // will have an account.
  expect(main.calls(CH.auth.logout)).toEqual([])
  await act(async () => refuse({ status: 401, body: { error: 'invalid-credentials' } }))
  expect([result.current.self, main.calls(CH.auth.logout)]).toEqual([null, [[HERE]]])
})

// The last column lists the sign-outs expected. Broken optional fields are dropped and Ada is
// still signed in. An unsound id makes the whole account unusable, so the token that the main
// process kept for it has to be signed out.
test.each([
  ['loses its broken fields', { ...ADA, customStatus: 'away', bio: { text: 7 } }, ADA, []],
  ['is refused without a sound id', { ...ADA, id: '__proto__' }, null, [[HERE]]],
])('the account in a login’s answer %s', async (_, sent, self, logouts) => {
  const { main, result, release } = await signingIn()
  await release(sent)
  expect([result.current.self, main.calls(CH.auth.logout)]).toEqual([self, logouts])
})
