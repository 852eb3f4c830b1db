import { expect, test } from 'vitest'
import { FORWARD_OUT_HINT, forwardOutPeerText } from '../../domains/secret/index.ts'
import { forwardOutRefusal } from './forward-out.ts'

const controller = (allowed: boolean, peerAllowsOut?: boolean) => ({
  state: { byPeer: { kit: { peerAllowsOut } } },
  forwardOutAllowed: () => allowed,
})

test.each([
  ['an ordinary chat', 'dm:kit', null, null],
  ['no controller', 'sdm:kit', null, FORWARD_OUT_HINT],
  ['both allow', 'sdm:kit', controller(true, true), null],
  ['only the peer allows', 'sdm:kit', controller(false, true), FORWARD_OUT_HINT],
  ['the peer has not said', 'sdm:kit', controller(false), forwardOutPeerText('Kit')],
  ['a peer without a name', 'sdm:stranger', controller(false), FORWARD_OUT_HINT],
])('%s', (_, ref, secret, refusal) => {
  expect(forwardOutRefusal(ref, secret, (id) => (id === 'kit' ? 'Kit' : undefined))).toBe(refusal)
})
