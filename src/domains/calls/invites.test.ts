import { expect, onTestFinished, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { followSleep } from '../../ground/state/sleep.ts'
import { playMain } from '../../test-bridge.ts'
import { createCallInvites } from './invites.ts'

const RECONNECTED: ServerFrame = { type: 'auth-ok', self: { id: 'me', username: 'Me#1', displayName: 'Me' } }

function setUp() {
  const main = playMain()
  onTestFinished(followSleep())
  const clock = manualClock()
  const sent: ClientFrame[] = []
  const send = (frame: ClientFrame) => sent.push(frame) > 0
  const { state, actions, handle } = createCallInvites(() => ({ send, selfIdRef: { current: 'me' } }), clock)
  const takeSent = () =>
    sent.splice(0).map((frame) => (frame.type === 'call-decline' && frame.busy ? 'only silent here' : frame.type))

  return {
    ...actions,
    clock,
    takeSent,
    hear: handle,
    reconnect: () => handle(RECONNECTED),
    /** Returns whether the person hears of it. */
    ringFrom(userId: string) {
      handle({ type: 'call-invite-in', from: { userId, displayName: userId }, roomId: 'r', kind: 'voice' })
      return state.get().incomingCall !== null
    },
    decline(userId: string) {
      actions.clearIncomingCall()
      actions.declineCall(userId, 'r', 'declined')
      takeSent()
    },
    sleep(ms: number) {
      const from = clock.now()
      clock.shiftTimeOfDay(ms)
      main.push(CH.system.sleep, { from, to: clock.now() })
    },
  }
}

type Invites = ReturnType<typeof setUp>

test.each<[string, string[], (s: Invites) => void]>([
  ['may have been lost', ['call-invite'], (s) => s.clock.shiftTimeOfDay(3_600_000)],
  ['was withdrawn', [], (s) => s.cancelCall('ilvo', 'r')],
  ['is of yesterday', [], (s) => s.sleep(9 * 3_600_000)],
])('after a reconnect, a ring that %s leads to %j', (_, frames, meanwhile) => {
  const s = setUp()
  s.inviteToCall('ilvo', 'r')
  meanwhile(s)
  s.takeSent()
  s.reconnect()
  expect(s.takeSent()).toEqual(frames)
})

test('a friend who rings again after two refusals isn’t heard for half a minute', () => {
  const s = setUp()
  for (const round of [1, 2]) {
    expect([round, s.ringFrom('eve')]).toEqual([round, true])
    s.decline('eve')
  }
  s.clock.advance(29_999)
  expect([s.ringFrom('eve'), s.takeSent()]).toEqual([false, ['only silent here', 'call-log']])
  expect(s.ringFrom('ilvo')).toBe(true)
  s.clearIncomingCall()
  s.clock.advance(1)
  expect(s.ringFrom('eve')).toBe(true)
})

test.each<[string, (s: Invites) => void]>([
  ['rings them', (s) => s.inviteToCall('eve', 'r')],
  ['asks them to call back', (s) => s.requestCallback('eve')],
  [
    'talks to them on another device',
    (s) => s.hear({ type: 'dm-call-state', withUserId: 'eve', roomId: 'r', participantIds: ['me'] }),
  ],
  [
    'writes to them, as in “Call me now”',
    (s) => s.hear({ type: 'dm', message: { id: 'm', fromUserId: 'me', toUserId: 'eve', body: 'Call me', ts: 1 } }),
  ],
])('a friend who was refused twice is heard again once the person %s', (_, wantsThem) => {
  const s = setUp()
  for (const _ of [1, 2]) s.decline('eve')
  expect(s.ringFrom('eve')).toBe(false)
  wantsThem(s)
  expect(s.ringFrom('eve')).toBe(true)
})
