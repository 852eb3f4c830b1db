// A bare client on a real socket: the other person in a test, or an attacker.
import { once } from 'node:events'
import { WebSocket } from 'ws'
import type { ClientFrame, HelloFrame, ServerFrame } from '../../shared/frames/index.ts'
import { REPLACED_CODE } from '../../shared/frames/room.ts'
import { JOIN_TOKEN } from '../../shared/server.ts'

export interface TestClient<Incoming extends { type: string } = ServerFrame> {
  send(frame: ClientFrame): void
  /** Unchecked by the types: texts and bytes are sent as they are, anything else as JSON. */
  sendRaw(data: unknown): void
  /** What arrived since the last call, up to the answer to everything sent so far. Fails on a closed socket. */
  take(): Promise<Incoming[]>
  /** The frames of one type out of `take`. */
  takeOnly<Type extends Incoming['type']>(type: Type): Promise<Extract<Incoming, { type: Type }>[]>
  closed: Promise<unknown>
  close(): Promise<unknown>
  /** As a client that returns on another socket. */
  replace(): Promise<unknown>
}

export const helloWith = (sessionToken?: string, fields: Partial<HelloFrame> = {}): HelloFrame => ({
  type: 'hello',
  token: JOIN_TOKEN,
  appVersion: '1.0.0',
  platform: 'desktop',
  rotateTokens: true,
  sessionToken,
  ...fields,
})

export async function openClient<Incoming extends { type: string } = ServerFrame>(
  url: string,
): Promise<TestClient<Incoming>> {
  const socket = new WebSocket(url)
  const inbox: Incoming[] = []
  const closed = new Promise((resolve) => socket.once('close', resolve))
  socket.on('message', (data) => {
    const frame: Incoming = JSON.parse(String(data))
    if (frame.type === 'pong') socket.emit('answered')
    else inbox.push(frame)
  })
  // An error is followed by the close, which is what callers see.
  socket.on('error', () => {})
  await once(socket, 'open')

  const sendRaw = (data: unknown) =>
    socket.send(typeof data === 'string' || data instanceof Uint8Array ? data : JSON.stringify(data))

  // Frames are handled in order, so the pong marks the end of all earlier answers.
  async function take() {
    sendRaw({ type: 'ping' })
    const answered = new Promise((resolve) => socket.once('answered', () => resolve(true)))
    if (!(await Promise.race([answered, closed.then(() => false)]))) throw new Error('the socket closed')
    return inbox.splice(0)
  }

  return {
    send: sendRaw,
    sendRaw,
    take,
    takeOnly: async <Type extends Incoming['type']>(type: Type) =>
      (await take()).filter((frame): frame is Extract<Incoming, { type: Type }> => frame.type === type),
    closed,
    close() {
      socket.close()
      return closed
    },
    replace() {
      socket.close(REPLACED_CODE)
      return closed
    },
  }
}
