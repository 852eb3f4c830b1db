import { vi } from 'vitest'
import type { ChatMessage, ClientFrame, FriendRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { messagesAt, timesOf } from '../../ground/chat/test-messages.ts'
import { withActions } from '../../ground/state/source.ts'
import { createDmSync } from './dm-sync.ts'

export const ADA: FriendRecord = { userId: 'ada', username: 'Ada#0001', displayName: 'Ada', status: 'online' }

export const testOptions = () => ({
  send: vi.fn((_frame: ClientFrame) => true),
  selfIdRef: { current: 'me' },
  friendsRef: { current: [ADA] },
  isLive: () => true,
  lastInboundAt: () => null,
  forgetSend: vi.fn(),
  isFocused: vi.fn(() => true),
  onDirectMessage: vi.fn(),
  onReadElsewhere: vi.fn(),
})

/** A connected slice whose one friend is Ada; the test plays the server. */
export function testDms() {
  const clock = manualClock()
  const options = testOptions()
  const sync = createDmSync(() => options, { clock, random: () => 0.5 })
  const connect = (jumpToMessage = true) =>
    sync.handle({
      type: 'auth-ok',
      self: { id: 'me', username: 'Me#0001', displayName: 'Me' },
      features: { jumpToMessage },
    })
  connect()
  clock.advance(1)

  return {
    ...sync,
    ...sync.actions,
    api: withActions(sync.state, sync.actions),
    clock,
    options,
    connect,
    get: sync.state.get,
    times: () => timesOf(sync.state.get().dms.ada),
    /** The frames sent since the last call. */
    takeSent: () => options.send.mock.calls.splice(0).flat(),
    receive: (message: ChatMessage) => sync.handle({ type: 'dm', message }),
    page: (times: number[], rest: Partial<ServerFrameOf<'dm-history'>> = {}) =>
      sync.handle({ type: 'dm-history', withUserId: 'ada', messages: messagesAt(times), hasMore: true, ...rest }),
    write(body = 'hi') {
      sync.actions.sendDm('ada', body)
      return sync.state.get().pendingDms.ada?.at(-1)?.nonce
    },
  }
}
