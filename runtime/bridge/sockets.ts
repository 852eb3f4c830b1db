// Each document has one WebSocket to the main process, under a path that only its window's pages are told.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { decode, encode } from './codec.ts'
import type { FromPage, ToPage } from './messages.ts'

const MAX_MESSAGE_BYTES = 2 ** 30

export interface PageDocument {
  tell(message: ToPage): void
  /** Settles once everything that the document sent has been handled. */
  gone: Promise<void>
}

type Listener = (message: FromPage, from: PageDocument) => void

const listeners = new Map<string | undefined, Listener>()
let port: Promise<number> | undefined

async function listen(): Promise<number> {
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    maxPayload: MAX_MESSAGE_BYTES,
    verifyClient: ({ req }: { req: IncomingMessage }) => listeners.has(req.url),
  })
  server.on('connection', (socket, { url }) => {
    const from: PageDocument = {
      tell: (message) => socket.send(encode(message)),
      gone: new Promise((resolve) => socket.on('close', () => setImmediate(resolve))),
    }
    // One task for each message, in order, so that a handler that throws doesn't break the socket.
    socket.on('message', (wire: Buffer) => setImmediate(() => listeners.get(url)?.(decode(wire), from)))
    socket.on('error', () => socket.terminate())
  })
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

export function listenToDocuments(listener: Listener) {
  const path = `/${randomUUID()}`
  listeners.set(path, listener)
  port ??= listen()
  return { address: port.then((port) => `ws://127.0.0.1:${port}${path}`), stop: () => void listeners.delete(path) }
}
