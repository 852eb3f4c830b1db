/*
 * Plays the early socket against a stubbed `WebSocket` and bridge, and reports which sockets were
 * handed over, closed or never made.
 */
import { expect, test, vi } from 'vitest'

const HERE = 'ws://127.0.0.1:1'

/** What became of the sockets when the program connected to `url`, before or after the address was known. */
async function connected(url: string, when: 'before' | 'after') {
  const sockets: PlayedSocket[] = []
  class PlayedSocket {
    /**
     * `takeEarlySocket` compares `readyState` with this constant, so the stub needs it.
     */
    static OPEN = 1
    readyState = 1
    closed = false
    constructor() {
      sockets.push(this)
    }
    close() {
      this.closed = true
    }
  }
  // The module remembers its socket and that the program has connected, so each run needs a fresh
  // copy.
  vi.resetModules()
  vi.stubGlobal('WebSocket', PlayedSocket)
  vi.stubGlobal('palvorin', { getSignalingUrl: async () => HERE })
  const { openEarlySocket, takeEarlySocket } = await import('./early-socket.ts')
  const opening = openEarlySocket()
  if (when === 'after') await opening
  // In the "before" case the address is still awaited here, so no socket is made afterwards.
  const taken = takeEarlySocket(url)
  await opening
  return { taken: taken !== undefined, left: sockets.map(({ closed }) => closed), next: takeEarlySocket(url) }
}

test('the socket opened ahead serves the first connection to its address, and no other is left open', async () => {
  expect(await connected(HERE, 'after')).toEqual({ taken: true, left: [false], next: undefined })
  expect(await connected('ws://127.0.0.1:2', 'after')).toEqual({ taken: false, left: [true], next: undefined })
  expect(await connected(HERE, 'before')).toEqual({ taken: false, left: [], next: undefined })
})
