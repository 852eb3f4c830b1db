/*
 * Runs a real listener that pings every 500 ms against two clients, to show that only the silent
 * one is cut.
 */
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { listen } from './listen.ts'

test('a socket that leaves a ping unanswered is cut off, and any other stays', async () => {
  const ended = vi.fn()
  const connect = () => ({ receive() {}, close: ended })
  const { port, close } = await listen({ accept: () => connect, respond: async () => null }, 0, 500)
  onTestFinished(close)
  const open = (autoPong: boolean) => new WebSocket(`ws://127.0.0.1:${port}`, { autoPong })
  const [awake, asleep] = [open(true), open(false)]
  await once(asleep, 'close')
  // The second round, after about a second, terminates the silent socket; its code 1006 makes
  // `wasClean` false.
  await expect.poll(() => ended.mock.calls).toEqual([[false]])
  expect(awake.readyState).toBe(WebSocket.OPEN)
})
