import { once } from 'node:events'
import type { ConnectOverCDPTransport } from 'playwright'
import { WebSocket } from 'ws'

/**
 * A debugging connection that leaves the page's network unwatched. Watching it copies every byte that crosses the
 * bridge into the test as text, which costs far more than the transfer that is measured.
 */
export async function unmirroredConnection(address: string): Promise<ConnectOverCDPTransport> {
  const { webSocketDebuggerUrl } = await (await fetch(`${address}/json/version`)).json()
  const socket = new WebSocket(webSocketDebuggerUrl)
  await once(socket, 'open')
  const transport: ConnectOverCDPTransport = {
    send(message) {
      const watchesNetwork = 'method' in message && message.method === 'Network.enable'
      socket.send(JSON.stringify(watchesNetwork ? { ...message, method: 'Network.disable', params: {} } : message))
    },
    close: () => socket.close(),
  }
  socket.on('message', (data) => transport.onmessage?.(JSON.parse(String(data))))
  socket.on('close', () => transport.onclose?.())
  return transport
}
