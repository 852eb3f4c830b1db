import { expect, test } from 'vitest'
import { SECRET_FORWARDING } from '../../domains/secret/index.ts'
import { forwardOutRefusal } from './forward-out.ts'

const { hint, theyDont } = SECRET_FORWARDING

const controller = (allowed: boolean, peerAllowsOut?: boolean) => ({
  state: { byPeer: { kit: { peerAllowsOut } } },
  forwardOutAllowed: () => allowed,
})

test.each([
  ['an ordinary chat', 'dm:kit', null, null],
  ['no controller', 'sdm:kit', null, hint],
  ['both allow', 'sdm:kit', controller(true, true), null],
  ['only the peer allows', 'sdm:kit', controller(false, true), hint],
  ['the peer has not said', 'sdm:kit', controller(false), theyDont('Kit')],
  ['a peer without a name', 'sdm:stranger', controller(false), hint],
])('%s', (_, ref, secret, refusal) => {
  expect(forwardOutRefusal(ref, secret, (id) => (id === 'kit' ? 'Kit' : undefined))).toBe(refusal)
})
