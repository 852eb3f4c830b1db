/*
 * Drives both roles through createRemoteControl, with a fake mesh, a played main process and a
 * clock moved by hand. The fake mesh writes what peers are told into said and input into frames,
 * while toasts has its own list. The become helpers reach a role through the same public calls and
 * mesh handlers that the tests use, so a test starts from a state that the code itself produced.
 * Most checks then compare what was sent with what the state shows.
 */
import { expect, test, vi } from 'vitest'
import { CH } from '../../../../bridge/channels.ts'
import type { ControlInputFrame } from '../../../../shared/frames/control.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { playMain } from '../../../test-bridge.ts'
import { NOT_ALLOWED, PERMISSION_LOST, TURNED_OFF } from './policy.ts'
import { createRemoteControl } from './remote-control.ts'

function setUp() {
  const main = playMain()
  // Echoes what it is asked, so the gate opens and closes as told unless a test serves another
  // answer.
  main.serve(CH.input.setControl, (enabled) => enabled)
  const clock = manualClock()
  const [said, toasts]: [string[], string[]] = [[], []]
  const frames: ControlInputFrame[] = []
  const say = (word: string) => (peerId: string) => void said.push(`${word} ${peerId}`)
  const mesh = {
    // The push returns the new length, so one expression both records the request and reports it
    // as sent. For 'cut-off' it records nothing and returns false.
    sendControlRequest: (peerId: string) => peerId !== 'cut-off' && said.push(`request ${peerId}`) > 0,
    sendControlGrant: say('grant'),
    sendControlDeny: say('deny'),
    sendControlRevoke: say('revoke'),
    sendControlInput: (_: string, frame: ControlInputFrame) => frames.push(frame) > 0,
    // Only 'slow' has a closed channel; 'cut-off' passes here and fails at sending.
    isControlChannelOpen: (peerId: string) => peerId !== 'slow',
    // Upper case shows the source of a name: 'ADA' was looked up here, 'Ada' came with the
    // message.
    getPeerName: (peerId: string) => peerId.toUpperCase(),
  }
  const control = createRemoteControl({ mesh: () => mesh, toast: (text) => toasts.push(text), clock })
  const on = control.meshHandlers
  // The wait comes first because grant ignores a click in the first 500 ms after the request.
  const allow = () => {
    clock.advance(500)
    control.grant()
  }
  const become = {
    pending: () => control.requestControl('ada'),
    controlling() {
      become.pending()
      on.onControlGrant('ada', 'Ada')
    },
    asked() {
      // Without a share the request would be denied at once and never wait.
      control.setScreenSharing(true)
      on.onControlRequest('ada')
    },
    controlled() {
      become.asked()
      allow()
    },
  }
  // Looks at the last call only. With no call at all the comparison is with undefined, so the gate
  // counts as closed.
  const gateOpen = () => main.calls(CH.input.setControl).at(-1)?.[0] === true
  return { main, clock, control, on, become, allow, said, toasts, frames, gateOpen, state: control.state.get }
}

const IDLE = { controllingPeer: null, pendingRequestTo: null, controlledBy: null, incomingRequest: null }

test('only the peer who was asked can grant or deny', () => {
  const { control, on, said, toasts, state } = setUp()
  // Fails at the closed channel, so it leaves a toast but no entry in said.
  control.requestControl('slow')
  // The second round also shows that a denied person may ask the same peer again straight away.
  for (const reason of [undefined, 'not-allowed']) {
    control.requestControl('ada')
    // Eve was never asked, so neither of her answers may touch the request to Ada.
    on.onControlGrant('eve', 'Eve')
    on.onControlDeny('eve', 'Eve')
    expect(state()).toMatchObject({ pendingRequestTo: 'ada', controllingPeer: null, canRequest: false })
    on.onControlDeny('ada', 'Ada', reason)
  }
  expect(said).toEqual(['request ada', 'request ada'])
  expect(toasts.filter((text) => text !== 'Control requested…')).toEqual([
    'Still connecting to this peer — try again in a moment.',
    'Ada denied your control request',
    NOT_ALLOWED,
  ])
})

test('a request that the room could not take is not shown as made', () => {
  const { control, toasts, state } = setUp()
  // The channel is open, so this reaches the send itself, whose failure must leave no pending role
  // behind.
  control.requestControl('cut-off')
  expect(toasts).toEqual(['Still connecting to this peer — try again in a moment.'])
  expect(state()).toMatchObject({ pendingRequestTo: null, canRequest: true })
})

test('a request is denied without a controllable share, and never replaces the one on screen', () => {
  const { on, become, allow, said, state } = setUp()
  // Nothing is shared yet, so Ada is denied. That is no refusal by the person, so her next request
  // is accepted.
  on.onControlRequest('ada')
  become.asked()
  on.onControlRequest('eve')
  allow()
  // Eve was first denied because Ada's request was waiting, and now because Ada is in control.
  on.onControlRequest('eve')
  expect(said).toEqual(['deny ada', 'deny eve', 'grant ada', 'deny eve'])
  expect(state().controlledBy).toEqual({ peerId: 'ada', name: 'ADA' })
})

test('a request ends with the share that it was made for', () => {
  const { control, become, allow, said, state } = setUp()
  become.asked()
  control.setScreenSharing(false)
  // Sharing again must not bring the old request back, so the click that follows finds nothing to
  // grant.
  control.setScreenSharing(true)
  allow()
  expect(said).toEqual(['deny ada'])
  expect(state()).toMatchObject(IDLE)
})

test('a click that was meant for something else allows nothing, and whoever is refused can’t ask again at once', () => {
  const { control, clock, on, become, said, state } = setUp()
  become.asked()
  // One millisecond short of the 500 needed, so the click is ignored and the request stays.
  clock.advance(499)
  control.grant()
  expect(state().incomingRequest?.peerId).toBe('ada')

  // This is the person's own refusal, which holds for 3000 ms.
  control.deny()
  clock.advance(2999)
  // At 2999 ms Ada is turned away without a question, which gives the second 'deny ada'.
  on.onControlRequest('ada')
  expect(state()).toMatchObject(IDLE)
  // The refusal holds for Ada alone, so Eve's question is shown.
  on.onControlRequest('eve')
  expect(state().incomingRequest?.peerId).toBe('eve')
  control.deny()
  // Makes it exactly 3000 ms since Ada was refused, the first moment at which she may ask again.
  clock.advance(1)
  on.onControlRequest('ada')
  expect(state().incomingRequest?.peerId).toBe('ada')
  expect(said).toEqual(['deny ada', 'deny ada', 'deny eve'])
})

// Whichever grant comes first wins. If Ada's does, Eve's waiting request is denied; if Eve already
// has control, Ada's late grant is answered with a revoke.
test.each([
  { granted: false, last: 'deny eve', roles: { controllingPeer: 'ada', controlledBy: null } },
  { granted: true, last: 'revoke ada', roles: { controllingPeer: null, controlledBy: { peerId: 'eve' } } },
])('nobody is controller and presenter at once: $last', ({ granted, last, roles }) => {
  const { control, on, become, allow, said, state } = setUp()
  become.pending()
  control.setScreenSharing(true)
  on.onControlRequest('eve')
  if (granted) allow()
  on.onControlGrant('ada', 'Ada')
  expect(said.at(-1)).toBe(last)
  expect(state()).toMatchObject(roles)
})

// The toast depends on the cause, control turned off or permission lost. Denying a request that
// only waited shows none, hence the undefined.
test.each([
  ['controlling', false, 'revoke ada', PERMISSION_LOST],
  ['pending', true, 'revoke ada', TURNED_OFF],
  ['controlled', true, 'revoke ada', TURNED_OFF],
  ['asked', true, 'deny ada', undefined],
] as const)('the policy ends "%s"', (role, controlOff, word, toast) => {
  const { control, become, said, toasts, state, gateOpen } = setUp()
  become[role]()
  // Drops the toasts from reaching the role, so the first one left is the policy's.
  toasts.length = 0
  control.setPolicy(false, controlOff)
  expect([said.at(-1), toasts[0], gateOpen()]).toEqual([word, toast, false])
  expect(state()).toMatchObject(IDLE)
})

test.each<[string, (setting: ReturnType<typeof setUp>) => void]>([
  ['the share changes', ({ control }) => control.setScreenSharing(false)],
  ['the controller lets go', ({ on }) => on.onControlRevoke('ada')],
  ['the controller leaves', ({ control }) => control.pruneToPeers(new Set(['eve']))],
  ['the call ends', ({ control }) => control.reset()],
])('the gate closes, and the pause ends, when %s', (_, end) => {
  const setting = setUp()
  const { main, control, become, state, gateOpen } = setting
  become.controlled()
  // Losing the permission to ask must not end a session in which this person is the one
  // controlled.
  control.setPolicy(false, false)
  main.push(CH.input.controlPaused)
  expect([gateOpen(), state().controlPausedByHost]).toEqual([true, true])
  end(setting)
  // A second pause after the end shows that the listener is gone: were it still attached, the
  // state would be paused again.
  main.push(CH.input.controlPaused)
  expect(gateOpen()).toBe(false)
  expect(state()).toMatchObject({ ...IDLE, controlPausedByHost: false })
})

test.each([
  [false, 'Remote control is unavailable on this machine.'],
  [true, "Remote control isn't available for what you're sharing — share a screen, or another app's window."],
])('a gate that refuses takes the grant back', async (available, warning) => {
  const { main, become, said, toasts } = setUp()
  // Replaces the echo from setUp, so opening the gate is refused.
  main.serve(CH.input.setControl, () => false)
  main.serve(CH.input.available, () => available)
  become.controlled()
  // The refusal and the question of availability are both asynchronous, so the second toast comes
  // after become.controlled has returned.
  await vi.waitFor(() => expect(toasts).toEqual(['ADA is now controlling your screen', warning]))
  expect(said).toEqual(['grant ada', 'revoke ada'])
})

test("only the controller's sound frames reach the gate, and no press after its own release", () => {
  const { main, on, become } = setUp()
  become.controlled()
  const key = (down: boolean, n?: number) => ({ t: 'key', vk: 65, down, ext: false, n })
  // Eve isn't the controller, so her press is dropped before it is read.
  on.onControlInput('eve', key(true))
  // Null and the incomplete button can't be read. Release 2 passes, press 1 is older, the repeat
  // of 2 is not newer, press 3 passes, and the release without a number skips the order test. That
  // leaves false, true, false.
  for (const frame of [
    null,
    { t: 'btn', x: 0, y: 0 },
    key(false, 2),
    key(true, 1),
    key(false, 2),
    key(true, 3),
    key(false),
  ]) {
    on.onControlInput('ada', frame)
  }
  expect(main.calls(CH.input.key).map(([, down]) => down)).toEqual([false, true, false])
  expect(main.calls(CH.input.button)).toEqual([])
})

test('a release is repeated, but not once its key is pressed again', () => {
  const { control, clock, become, frames } = setUp()
  // Nobody is controlled, so nothing is sent, yet the frame uses up number 1 and the next one is
  // 2.
  expect(control.sendInput({ t: 'text', ch: 'a' })).toBe(false)
  become.controlling()
  control.sendInput({ t: 'btn', b: 0, down: false, x: 0, y: 0 })
  control.sendInput({ t: 'key', vk: 65, down: false, ext: false })
  // Makes 4 the newest number for this key, so the repeats of release 3 find themselves overtaken.
  control.sendInput({ t: 'key', vk: 65, down: true, ext: false })
  clock.advance(1000)
  // Button release 2 goes out at once and again after 40, 120 and 300 ms, as nothing newer
  // concerns that button.
  expect(frames.map(({ t, n }) => `${t} ${n}`)).toEqual(['btn 2', 'key 3', 'key 4', 'btn 2', 'btn 2', 'btn 2'])
})
