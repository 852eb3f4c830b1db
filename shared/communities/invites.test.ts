/*
 * Pins how codes are read from typed text and message bodies, and how a refusal is worded at the
 * edges of each time unit.
 */
import { expect, test } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '../days.ts'
import { inviteRejectText } from './invite-refusals.ts'
import { extractInviteCode, extractInviteCodes } from './invites.ts'

// The path match drops the query; the dash and the space are stripped; a long code is cut.
test.each([
  [' https://chat.example/invite/ab12?x=1 ', 'AB12'],
  ['ab-c d', 'ABCD'],
  ['A'.repeat(20), 'A'.repeat(16)],
  ['—', ''],
])('the code in %j', (text, code) => expect(extractInviteCode(text)).toBe(code))

// App links are read first, so A precedes W although W's web link opens the body. An unescaped dot
// would let chatXexample match.
test.each([
  ['https://chat.example:8443/invite/w palvorin://invite/a PALVORIN://invite/W', ['A', 'W']],
  ['https://chatXexample:8443/invite/a https://chat.example/invite/b', []],
  [[...'abcd'].map((code) => `palvorin://invite/${code}`).join(' '), ['A', 'B', 'C']],
])('the codes in %j', (body, codes) => expect(extractInviteCodes(body, 'https://chat.example:8443/x?y')).toEqual(codes))

// `now` is 0, so `until` is also the time left.
test.each([
  ['locked-out', 0, 'You can rejoin in 1 minute'],
  ['locked-out', 1.5 * MINUTE_MS, 'You can rejoin in 2 minutes'],
  ['locked-out', 59.5 * MINUTE_MS, 'You can rejoin in 1 hour'],
  ['locked-out', 23.5 * HOUR_MS, 'You can rejoin in 1 day'],
  ['locked-out', 25 * HOUR_MS, 'You can rejoin in 2 days'],
  ['locked-out', undefined, "You can't rejoin this community yet"],
  ['toString', undefined, 'Invalid invite'],
])('%s until %s reads %j', (reason, until, text) => expect(inviteRejectText(reason, until, 0)).toBe(text))
