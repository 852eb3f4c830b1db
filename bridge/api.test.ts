/*
 * Runs the bridge against an in-memory wire and checks what crosses in each direction. The setup
 * records outgoing messages in one array and plays pushes through an event emitter, so a test
 * calls a method or emits a push and then compares plain values. Each test builds its own setup,
 * so no message or subscription carries over.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createBridge } from './api.ts'
import type { Outcome } from './channel.ts'
import { CH, DEFINITIONS } from './channels.ts'

function setUp(outcome: Outcome = { ok: true, value: 'answer' }) {
  const pushes = new EventEmitter()
  const crossed: unknown[][] = []
  const bridge = createBridge({
    send: (...message) => crossed.push(message),
    async invoke(...message) {
      crossed.push(message)
      return outcome
    },
    on: (channel, listener) => pushes.on(channel, listener),
    removeListener: (channel, listener) => pushes.off(channel, listener),
  })
  // The first value takes the place of the runtime's event object, so a test would notice if it
  // leaked to a subscriber.
  const push = (channel: string, ...values: unknown[]) => pushes.emit(channel, { sender: 'the runtime' }, ...values)
  return { bridge, crossed, push, subscribed: () => pushes.eventNames() }
}

const callUntyped = (method: (...args: never[]) => unknown, ...args: unknown[]) => Reflect.apply(method, null, args)

test('every channel but the port has exactly one method, and no two share a name', () => {
  const { bridge, crossed, subscribed } = setUp()
  const methods = Object.values(bridge).flatMap((entry) => (typeof entry === 'function' ? entry : Object.values(entry)))
  // Nothing is awaited here: a request calls `invoke`, which records the message, before it first
  // pauses.
  for (const method of methods) callUntyped(method, () => {})

  const used = [...crossed.map(([channel]) => channel), ...subscribed(), CH.popout.port]
  expect(methods).toHaveLength(199)
  expect(new Set(used).size).toBe(200)
  expect(used.sort()).toEqual(DEFINITIONS.map(({ name }) => name).sort())
})

test('a method passes only its own arguments, and answers what the handler answered', async () => {
  const { bridge, crossed } = setUp()
  callUntyped(bridge.closeWindow, { type: 'click' })
  bridge.notifications.dismiss('dm:1')
  callUntyped(bridge.setScreenAwake, 1)
  bridge.setScreenAwake(true)

  expect(await callUntyped(bridge.auth.getToken, 'wss://a', 'more')).toBe('answer')
  // `dismiss` may send two arguments, but given one it sends one, without a filler.
  // `setScreenAwake(1)` sends false, since only `true` itself counts.
  expect(crossed).toEqual([
    ['win:close'],
    ['notify:dismiss', 'dm:1'],
    ['system:set-screen-awake', false],
    ['system:set-screen-awake', true],
    ['auth:get-token', 'wss://a'],
  ])
})

test("a handler's failure rejects with its own text", async () => {
  const { bridge } = setUp({ ok: false, error: 'screen share live' })
  await expect(bridge.secret.protect(true)).rejects.toEqual(new Error('screen share live'))
})

test('a subscriber gets the values without the event, until it alone unsubscribes', () => {
  const { bridge, push } = setUp()
  const heard = vi.fn()
  const stop = bridge.onScreenLocked(heard)
  bridge.onScreenLocked(heard)
  push(CH.system.screenLocked, true)
  stop()
  stop()
  push(CH.system.screenLocked, false)
  // Both subscriptions hear `true`. The first `stop` removes one listener and the second finds
  // nothing to remove, so `false` is heard once.
  expect(heard.mock.calls).toEqual([[true], [true], [false]])
})

test('holds, wakes and sound reach their callbacks in a fixed shape', () => {
  const { bridge, push } = setUp()
  const heard = vi.fn()
  bridge.keybinds.onHold(heard)
  bridge.onWoke(heard)
  bridge.onAudioPcm(heard)
  push(CH.keybinds.hold, { vk: 65, down: true })
  push(CH.system.woke, 'stray')
  push(CH.audio.pcm, 1, 'pcm', 48_000, 2, 'stray')
  // The absent `synthetic` arrives as false, and both stray values are dropped.
  expect(heard.mock.calls).toEqual([[65, true, false], [], [1, 'pcm', 48_000, 2]])
})
