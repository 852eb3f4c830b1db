// The HTTP server and its WebSockets; no other part of the service touches a socket.

import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { REPLACED_CODE } from '../../shared/frames/room.ts'
import { parseJson } from '../../shared/json.ts'
import { MAX_FRAME_BYTES } from '../../shared/limits.ts'
import { parseUrl } from '../../shared/server.ts'
import type { Link, Wire } from './gateway.ts'
import { type Reply, type Request, refusal } from './http.ts'

/** What the server calls for each new socket and each request. */
export interface Front {
  /** Null refuses the socket before it opens. */
  accept(): ((wire: Wire) => Link) | null
  /** Null cuts the connection without an answer. */
  respond(request: Request): Promise<Reply | null>
}

export interface Listener {
  port: number
  close(): Promise<void>
}

const HOST = '127.0.0.1'
const CLOSED_ABNORMALLY = 1006
const CUTS = [CLOSED_ABNORMALLY, REPLACED_CODE]
const MAX_BODY_BYTES = 2 * 2 ** 20 // a crash report with its log fits many times
const PING_MS = 60_000
const MAX_UNREAD_BYTES = 64 * 2 ** 20 // a client that only asks and never reads must not fill our memory

/** Any other host name is a web page that pointed its own name at this machine to read the mailbox. */
function loopbackUrl({ headers, url }: IncomingMessage): URL | null {
  const parsed = parseUrl(`http://${headers.host}${url}`)
  return parsed?.hostname === HOST || parsed?.hostname === 'localhost' ? parsed : null
}

async function readBody(incoming: IncomingMessage): Promise<string | null> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of incoming) {
    bytes += chunk.length
    if (bytes <= MAX_BODY_BYTES) chunks.push(chunk)
  }
  return bytes <= MAX_BODY_BYTES ? Buffer.concat(chunks).toString() : null
}

async function replyTo(front: Front, incoming: IncomingMessage): Promise<Reply | null> {
  const url = loopbackUrl(incoming)
  if (!url) return refusal(403, 'forbidden')
  const { method = '', headers } = incoming
  if (method === 'PUT') return front.respond({ method, url, headers, body: undefined, upload: incoming })
  const text = await readBody(incoming)
  if (text === null) return refusal(413, 'too-large')
  const isForm = headers['content-type']?.startsWith('application/x-www-form-urlencoded')
  const body = isForm ? Object.fromEntries(new URLSearchParams(text)) : parseJson(text)
  return front.respond({ method, url, headers, body })
}

async function write(response: ServerResponse, reply: Reply | null) {
  if (!reply) return void response.destroy()
  // Without keep-alive no client holds a dead connection when the service comes back on the same port.
  const always = { connection: 'close', 'cache-control': 'no-store', 'x-content-type-options': 'nosniff' }
  response.writeHead(reply.status, { ...always, 'content-length': Buffer.byteLength(reply.body), ...reply.headers })
  if (reply.stream) await pipeline(reply.stream, response)
  else response.end(reply.body)
}

function attach(socket: WebSocket, connect: (wire: Wire) => Link) {
  const link = connect({
    send: (text) => (socket.bufferedAmount > MAX_UNREAD_BYTES ? socket.terminate() : socket.send(text)),
    close: () => socket.terminate(),
  })
  socket.on('message', (data, isBinary) => {
    if (!isBinary) link.receive(String(data))
  })
  socket.on('close', (code) => link.close(!CUTS.includes(code)))
  socket.on('error', () => link.close())
}

/** Ends every socket that has left the last ping unanswered. A computer that fell asleep says nothing more. */
function createPings() {
  const unanswered = new WeakSet<WebSocket>()
  return (socket: WebSocket) => {
    if (unanswered.has(socket)) return socket.terminate()
    unanswered.add(socket)
    socket.once('pong', () => unanswered.delete(socket))
    socket.ping()
  }
}

export async function listen(front: Front, port: number, pingMs = PING_MS): Promise<Listener> {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES })
  const ping = createPings()
  const pings = setInterval(() => sockets.clients.forEach(ping), pingMs)
  const server = createServer((incoming, response) => {
    replyTo(front, incoming)
      .then((reply) => write(response, reply))
      .catch(() => response.destroy())
  })
  server.on('upgrade', (incoming, stream, head) => {
    const connect = loopbackUrl(incoming) && front.accept()
    if (connect) sockets.handleUpgrade(incoming, stream, head, (socket) => attach(socket, connect))
    else stream.destroy()
  })

  await once(server.listen(port, HOST), 'listening')
  const address = server.address()
  if (address === null || typeof address === 'string') throw new Error('the server has no port')

  return {
    port: address.port,
    async close() {
      clearInterval(pings)
      const closed = [server, ...sockets.clients].map((each) => new Promise((done) => each.once('close', done)))
      server.close()
      server.closeAllConnections()
      for (const socket of sockets.clients) socket.terminate()
      await Promise.all(closed)
    },
  }
}
