/*
 * Checks the wording where a wrong choice is easy to miss: errors matched by their text, unknown
 * words from the server, labels in another script, and the rounding of times. Most checks look for
 * a fragment, so sentences can be reworded around it.
 */
import { expect, test } from 'vitest'
import { secretContactText } from './contact.ts'
import { secretHostErrorText, secretRefusalText } from './errors.ts'
import { secretNoticeText, secretWaitingText } from './notices.ts'
import { secretPendingResetBanner } from './reset.ts'
import { secretThreadText, TAMPERED_LINE } from './thread.ts'

// The match depends on case: “displaced” inside a longer message finds its text, but “Displaced”
// falls through to the general one, as does an empty message.
test.each([
  ['Error invoking remote method: not this login, displaced', 'This device set its key aside'],
  ['Error: bound to another login', 'Secret chats belong to the account'],
  ['KEYSTORE locked', 'This phone’s secure storage'],
  ['Displaced', 'Secret chats can’t open their keys'],
  ['', 'Secret chats can’t open their keys'],
])('the vault’s error "%s"', (message, text) => expect(secretHostErrorText(message)).toContain(text))

// Plain objects inherit “constructor” and “__proto__”, so a lookup on one would return something
// that isn't a text.
test.each(['ok', 'constructor', '__proto__'])('a word from the server that has no text: %s', (word) => {
  expect(secretRefusalText(word)).toBe('That didn’t work. Try again.')
  expect(secretNoticeText({ kind: word }, () => false)).toBeUndefined()
  expect(secretThreadText('computer').row(word)).toBe(TAMPERED_LINE)
})

test('a notice names another device by a label that can’t reorder the sentence', () => {
  const added = (sdId: string) => secretNoticeText({ kind: 'device-added', sdId, label: 'حاسوب' }, (id) => id === 'me')
  expect(added('me')).toBe('This device can now read your secret chats.')
  // U+2068 and U+2069 open and close the isolated label.
  expect(added('other')).toMatch(/^\u2068حاسوب\u2069 can now read/)
})

test.each([
  [{ state: 'changed' }, 'They started', 'accept'],
  [{ state: 'changed', linked: false }, 'did not vouch', 'accept'],
  [{ state: 'ok', verified: true, vouched: true }, 'You compared', 'unverify'],
  [{ state: 'ok', vouched: true }, 'Their keys changed', 'verify'],
  [{ state: 'tampered', forked: true }, 'two different versions', undefined],
  [{ state: 'tampered' }, 'an honest server', 'repin'],
] as const)('a contact %o', (contact, words, kind) => {
  const { detail, action } = secretContactText(contact)
  // A forked contact offers no action, hence the `?.` and the expected undefined.
  expect([detail, action?.kind]).toEqual([expect.stringContaining(words), kind])
})

test('a waiting device is named by its own platform, and by its label if it has one', () => {
  expect(secretWaitingText('computer', { platform: 'android' }).body).toMatch(/^A new phone wants/)
  expect(secretWaitingText('phone', { platform: 'desktop', label: 'Office' }).body).toMatch(
    /^A new computer \(Office\) wants/,
  )
})

// Times round down: 61 minutes is 1 hour, and one minute short of 48 hours is still 47 hours.
test.each([
  [59, 'now'],
  [61 * 60, 'in 1 hour'],
  [48 * 3600 - 60, 'in 47 hours'],
  [48 * 3600, 'in 2 days'],
])('a reset in %i s', (seconds, when) => {
  // With `now` at 0, `landsAt` is simply the remaining time in milliseconds.
  expect(secretPendingResetBanner(seconds * 1000, 0).message).toContain(`Takes effect ${when}.`)
})
