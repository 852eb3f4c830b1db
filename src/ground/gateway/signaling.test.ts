/*
 * Runs SignalingClient on a test network and clock, where the tests play the relay by accepting,
 * dropping or feeding sockets. The expected times follow from the client's own constants: a ping
 * every 6000 ms, 15,000 ms of tolerated silence, a 25,000 ms connect limit and a 1500 ms retry
 * delay. A growing socket count shows a reconnect.
 */
import { expect, test, vi } from 'vitest'
import { REPLACED_CODE } from '../../../shared/frames/room.ts'
import { SignalingClient } from './signaling.ts'
import { testNetwork } from './test-network.ts'

function connecting() {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const network = testNetwork()
  const hooks = { onOpen: vi.fn(), onMessage: vi.fn(), onClose: vi.fn() }
  const client = Object.assign(new SignalingClient('ws://relay', network), hooks)
  client.connect()
  return { ...network, ...hooks, client }
}

test('silence ends a socket only once the relay has shown that it answers pings', () => {
  const { latest, clock, sockets, untilNextSocket, onClose, client } = connecting()
  latest().accept()
  clock.advance(120_000)
  expect(sockets).toHaveLength(1)
  latest().receive({ type: 'pong' })
  // Checks run 6000, 12,000 and 18,000 ms after the pong, and only the last finds more than 15,000
  // ms of silence.
  expect(untilNextSocket()).toBe(18_000)
  latest().accept()
  // Opens nothing, since the last connect is less than 3000 ms old; the late drop of the abandoned
  // socket is ignored too.
  client.reconnectNow()
  sockets[0]?.drop()
  expect([sockets.length, onClose.mock.calls.length]).toEqual([2, 1])
})

test('only a socket that is replaced says that its member will be back', () => {
  const { latest, clock, sockets, client } = connecting()
  latest().accept()
  latest().receive({ type: 'pong' })
  const close = vi.spyOn(latest(), 'close')
  clock.advance(18_000)
  expect([sockets.length, close.mock.calls]).toEqual([2, [[REPLACED_CODE]]])
  const last = vi.spyOn(latest(), 'close')
  // Clears shouldReconnect before the socket is abandoned, hence no code.
  client.close()
  expect(last.mock.calls).toEqual([[undefined]])
})

test.each([20_000, -600_000])('a time of day set by %j ms neither drops a healthy socket nor hides a silence', (ms) => {
  const { latest, clock, sockets } = connecting()
  latest().accept()
  latest().receive({ type: 'pong' })
  clock.shiftTimeOfDay(ms)
  clock.advance(12_000)
  expect(sockets).toHaveLength(1)
  clock.advance(6000)
  expect(sockets).toHaveLength(2)
})

test('a connect that hangs is given up, after a short grace if the machine slept', () => {
  const { clock, untilNextSocket, onClose, client } = connecting()
  expect(client.send({ type: 'restarting' })).toBe(false)
  // The 25,000 ms limit plus the 1500 ms retry delay.
  expect(untilNextSocket()).toBe(26_500)
  clock.jump(30_000)
  // The jump overshoots the limit, so 3000 ms of grace and the 1500 ms delay remain.
  expect(untilNextSocket()).toBe(4500)
  expect(onClose).toHaveBeenCalledTimes(2)
})

test('junk, pongs and a failing owner leave the socket alone', () => {
  const { latest, onMessage } = connecting()
  // Throws on each call, which the client has to catch.
  onMessage.mockImplementation(() => JSON.parse(''))
  latest().accept()
  for (const frame of ['{', { type: 'pong' }, { type: 'peers' }, { type: 'peer-left', id: 'a' }])
    latest().receive(frame)
  expect([onMessage.mock.calls, latest().state()]).toEqual([[[{ type: 'peer-left', id: 'a' }]], 'open'])
})

test('a closed client reports nothing and stays closed', () => {
  const { client, latest, clock, onOpen, onClose } = connecting()
  client.close()
  latest().accept()
  latest().drop()
  expect([onOpen.mock.calls, onClose.mock.calls, clock.pendingTimers()]).toEqual([[], [], 0])
})

test('a flush waits for bytes that are stuck, but not past its bound', async () => {
  const { client, latest, clock } = connecting()
  Object.assign(latest(), { unsentBytes: () => 5 }).accept()
  const from = clock.now()
  const flushed = client.flush().then(() => clock.now() - from)
  for (let step = 0; step < 60; step++) {
    clock.advance(20)
    // A turn of the real timer lets flush resume and set its next 20 ms pause before the clock
    // moves on.
    await new Promise((resolve) => setTimeout(resolve))
  }
  expect(await flushed).toBe(1000)
})
