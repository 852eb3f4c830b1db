import { act, renderHook, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { createBridge } from '../../bridge/api.ts'
import { communityOf } from '../../shared/communities/test-records.ts'
import { ConfirmProvider } from '../ground/ui/feedback/index.ts'
import { playDomains } from './test-domains.tsx'
import { type CallWiringSession, useCallWiring } from './use-call-wiring.ts'

const yard = communityOf('yard', { name: 'The yard', channels: [{ id: 'v1', name: 'dock', kind: 'voice' }] })

function setUp(changes: Partial<CallWiringSession> = {}) {
  const actions = { leave: vi.fn(), acceptCall: vi.fn(), declineIncoming: vi.fn() }
  const session = { participants: new Map(), voiceChannel: null, ...actions, ...changes }
  const { domains, play } = playDomains({
    calls: { incomingCall: { roomId: 'r1', from: { userId: 'ilvo', displayName: 'Ilvo' }, kind: 'voice' } },
    communities: { communities: { yard } },
  })
  const hook = renderHook(() => useCallWiring(session, null, domains), { wrapper: ConfirmProvider })
  return { ...hook, ...actions, play }
}

test('leaving asks first only while others are in the call', async () => {
  const alone = setUp()
  await alone.result.current()
  expect(alone.leave).toHaveBeenCalledOnce()

  const together = setUp({ participants: new Map([['p1', { name: 'Ilvo' }]]) })
  act(() => void together.result.current())
  expect(together.leave).not.toHaveBeenCalled()
  await userEvent.click(screen.getByRole('button', { name: 'Leave' }))
  expect(together.leave).toHaveBeenCalledOnce()
})

test('a call is left when its voice channel is deleted', () => {
  const { leave, play } = setUp({ voiceChannel: { communityId: 'yard', channelId: 'v1' } })
  expect(leave).not.toHaveBeenCalled()
  play({ communities: { communities: { yard: { ...yard, channels: [] } } } })
  expect(leave).toHaveBeenCalledOnce()
})

test('a call link answers only the call that is ringing', () => {
  let push = (_event: unknown, _link: object) => {}
  window.palvorin = createBridge({
    invoke: vi.fn(),
    send() {},
    removeListener() {},
    on: (_channel, listener) => {
      push = listener
    },
  })
  const { acceptCall, declineIncoming } = setUp()
  push(null, { action: 'accept', roomId: 'other', fromUserId: 'ilvo' })
  push(null, { action: 'decline', roomId: 'r1', fromUserId: 'noor' })
  push(null, { action: 'accept-video', roomId: 'r1', fromUserId: 'ilvo' })
  expect([acceptCall.mock.calls, declineIncoming.mock.calls]).toEqual([[[true]], []])
})
