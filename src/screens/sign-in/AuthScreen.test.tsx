/*
 * Drives the whole sign-in screen by typing and pressing buttons, while playMain plays the main
 * process behind it. A test opens the screen, sets what the channels answer, and then checks the
 * texts, the focus and the calls that arrived. An answer is either served at once or held back, to
 * see what happens while a request is running.
 */
import { act, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import type { HttpResult } from '../../../bridge/records.ts'
import { JOIN_TOKEN, SIGNALING_URL } from '../../../shared/server.ts'
import { useAuth } from '../../domains/session/use-auth.ts'
import { useServerConfig } from '../../domains/session/use-server-config.ts'
import { loadPrefs } from '../../ground/prefs/index.ts'
import { playMain } from '../../test-bridge.ts'
import { AuthScreen } from './AuthScreen.tsx'

/**
 * Uses the real session hooks, so a switched server address also reaches the sign-in.
 */
function SignedOut() {
  const { serverUrl, serverApi } = useServerConfig()
  return <AuthScreen auth={useAuth(serverUrl)} serverApi={serverApi} />
}

async function open() {
  const main = playMain()
  await act(async () => render(<SignedOut />))
  return main
}

const refusal = (status: number, error?: string): HttpResult => ({ status, body: { error } })
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
const press = (name: string) => userEvent.click(button(name))
/**
 * The form and the server address each have an alert region that stays on the page while empty.
 * Joining them means an empty text proves both silent.
 */
const alerts = () =>
  screen
    .getAllByRole('alert')
    .map((alert) => alert.textContent)
    .join('')

/**
 * Texts are typed one after another and add to what a field already holds. A name in braces is a
 * key, so an Enter in the last text submits after the others are filled in.
 */
async function type(texts: Record<string, string>) {
  for (const [name, text] of Object.entries(texts)) await userEvent.type(field(name), text)
}

// The code "constructor" is also a name that plain objects inherit, so a careless lookup among the
// messages would find something. It must end in the general text, as must a 200 whose body is not
// a proper login.
test.each([
  [refusal(429), 'Too many attempts'],
  [refusal(403, 'account-suspended'), 'This account is suspended'],
  [refusal(0, 'network'), 'Can’t reach the server'],
  [refusal(0, 'insecure-server-url'), 'This server URL isn’t allowed'],
  [refusal(500, 'constructor'), 'Something went wrong'],
  [{ status: 200, body: { self: 'nobody' } }, 'Something went wrong'],
])('a sign-in answered %j says "%s"', async (answer, text) => {
  const main = await open()
  main.serve(CH.auth.login, () => answer)
  await type({ Email: ' a@b.c', Password: ' x {Enter}' })
  expect(alerts()).toMatch(text)
  // The email arrives trimmed, while the password keeps its outer spaces, since they may belong to
  // it.
  expect(main.calls(CH.auth.login)).toEqual([[SIGNALING_URL, { email: 'a@b.c', password: ' x ' }, true]])
})

test('a running request is not sent twice, and its answer stays out of another mode', async () => {
  const main = await open()
  const answer = main.hold(CH.auth.login)
  await type({ Email: 'a@b.c', Password: 'secret{Enter}{Enter}' })
  await press('Show password')
  await press('Create an account')
  await act(async () => answer(refusal(401, 'invalid-credentials')))

  expect(main.calls(CH.auth.login)).toHaveLength(1)
  expect(alerts()).toBe('')
  // The email survives the change of mode. The password is emptied, and hidden again although it
  // was revealed before.
  expect([field('Email').value, field('Password').value, field('Password').type]).toEqual(['a@b.c', '', 'password'])
  expect(document.activeElement).toBe(field('Display name'))
})

test('sign-up waits for a sound name and password, and sends the invite code in capitals or not at all', async () => {
  const main = await open()
  main.serve(CH.auth.signup, () => refusal(409, 'email-taken'))
  await press('Create an account')
  await type({ 'Display name': ' Ada ', Email: 'a@b.c', 'Invite code': ' ', Password: '1234567{Enter}' })
  screen.getByText('7/8 — at least 8 characters')
  // The eighth character makes the password long enough, so now the full-width number sign in the
  // name is what blocks the form.
  await type({ Password: '8', 'Display name': '＃1{Enter}' })
  expect([button('Create account').disabled, field('Display name').getAttribute('aria-invalid')]).toEqual([
    true,
    'true',
  ])

  // Two backspaces remove the false tag, and the first Enter sends the form without an invite
  // code, as that field holds just a space. The second sends AB-C, which also shows that the caret
  // stayed before the C.
  await type({ 'Display name': '{Backspace}{Backspace}{Enter}', 'Invite code': 'ac{ArrowLeft}b-{Enter}' })
  const sent = { joinToken: JOIN_TOKEN, displayName: 'Ada', email: 'a@b.c', password: '12345678' }
  expect(main.calls(CH.auth.signup).map(([, payload]) => payload)).toEqual([sent, { ...sent, inviteCode: 'AB-C' }])
  expect(alerts()).toMatch('already exists')
})

test('an unofficial address is warned of, and used only once no login is left', async () => {
  const main = await open()
  await userEvent.click(screen.getByText('Server address'))
  await userEvent.clear(field('Server address'))
  await type({ 'Server address': 'ws://other.example{Enter}' })
  // A refused address must not cost the login, so no sign-out has been asked for yet.
  expect(alerts()).toMatch('Plaintext ws://')
  expect(main.calls(CH.auth.logout)).toEqual([])

  // A token found after the sign-out means another login has landed. The switch must stop there
  // and store nothing.
  main.serve(CH.auth.getToken, () => 'a sign-in landed meanwhile')
  await userEvent.clear(field('Server address'))
  await type({ 'Server address': 'wss://other.example{Enter}' })
  expect(screen.getByText(/Not an official/).textContent).toMatch('would go to other.example.')
  expect(alerts()).toMatch('Signed in again while switching')
  expect(loadPrefs().server).toBeUndefined()

  main.serve(CH.auth.getToken, () => null)
  await press('Use this server')
  expect(alerts()).toBe('')
  screen.getByText('Using wss://other.example')
  await press('Use the default')
  expect(field('Server address').value).toBe(SIGNALING_URL)
})
