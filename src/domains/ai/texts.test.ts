/*
 * Checks the pure text helpers for the edges that matter: which inputs yield a shell command, how
 * the time left is rounded, and how a reach row reacts to a refusal.
 */
import { expect, test } from 'vitest'
import { HOUR_MS } from '../../../shared/days.ts'
import { aiReachCompare, aiReachRowView } from './reach-texts.ts'
import { aiExpiryText, aiMcpAddCommand } from './token-texts.ts'

const URL = 'https://chat.example:8443/mcp'

test('the command is offered only for a secret and an address that a shell leaves alone', () => {
  expect(aiMcpAddCommand(URL, 'a-B_9.~+/=', 'local')).toBe(
    `claude mcp add --transport http --scope local palvorin ${URL} --header "Authorization: Bearer a-B_9.~+/="`,
  )
  // Each fragment is tried in the secret and in the address, since both end up in the command and
  // have separate patterns.
  for (const evil of ['$(id)', '`id`', ';id', '&id', '"', ' x', '\n', '%PATH%', '!!']) {
    expect([aiMcpAddCommand(URL, `a${evil}`, 'user'), aiMcpAddCommand(URL + evil, 'a', 'user')]).toEqual([null, null])
  }
})

// Part hours and part days round up: 25 hours is 25 / 24, so it reads 2 days.
test.each([
  [0, 'Expired'],
  [1, 'Expires in 1 hour'],
  [1.5, 'Expires in 2 hours'],
  [24, 'Expires in 1 day'],
  [25, 'Expires in 2 days'],
])('%d hours left read "%s"', (hours, text) => expect(aiExpiryText(hours * HOUR_MS, 0)).toBe(text))

test('only a final refusal withdraws Ask, and an unknown status comes last', () => {
  const refusal = { outcome: 'refused', message: 'No.' }
  expect(aiReachRowView('ask', refusal)).toEqual({ text: 'No.', refused: true, canAsk: true })
  expect(aiReachRowView('ask', { ...refusal, final: true }).canAsk).toBe(false)
  expect(aiReachRowView('asked', refusal)).toMatchObject({ text: 'Asked · waiting for an answer', refused: false })
  // The names are equal, so rank alone decides. The rows start in worst-to-best order, and sorting
  // must exactly reverse them.
  const rows = ['new', 'declined', 'can_message'].map((status) => ({ name: 'A', status }))
  expect(rows.toSorted(aiReachCompare)).toEqual(rows.toReversed())
})
