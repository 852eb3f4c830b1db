import { act, renderHook, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { createBridge } from '../../bridge/api.ts'
import { createCallState } from '../domains/calls/index.ts'
import { ConfirmProvider } from '../ground/ui/feedback/index.ts'
import { playDomains } from './test-domains.tsx'
import { useCallWiring } from './use-call-wiring.ts'

function setUp(peerCount = 0) {
  const actions = { leave: vi.fn(), acceptCall: vi.fn(), declineIncoming: vi.fn() }
  const state = createCallState()
  state.update((call) => ({ ...call, peerCount }))
  const session = { state, ...actions }
  const { domains } = playDomains({
    calls: { incomingCall: { roomId: 'r1', from: { userId: 'ilvo', displayName: 'Ilvo' }, kind: 'voice' } },
  })
  const hook = renderHook(() => useCallWiring(session, null, domains), { wrapper: ConfirmProvider })
  return { ...hook, ...actions }
}

test('leaving asks first only while others are in the call', async () => {
  const alone = setUp()
  await alone.result.current()
  expect(alone.leave).toHaveBeenCalledOnce()

  const together = setUp(1)
  act(() => void together.result.current())
  expect(together.leave).not.toHaveBeenCalled()
  await userEvent.click(screen.getByRole('button', { name: 'Leave' }))
  expect(together.leave).toHaveBeenCalledOnce()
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
