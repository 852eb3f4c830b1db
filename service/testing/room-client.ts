// A bare member of a room, on a real socket.
import { randomUUID } from 'node:crypto'
import type { RoomClientFrame, RoomJoin, RoomServerFrame } from '../../shared/frames/room.ts'
import { JOIN_TOKEN } from '../../shared/server.ts'
import { openClient } from './client.ts'

/**
 * Only `room` has to be given. `send` replaces the client's own in the result and is typed for
 * room frames.
 */
export async function openRoomClient(url: string, join: Pick<RoomJoin, 'room'> & Partial<RoomJoin>) {
  const client = await openClient<RoomServerFrame>(url)
  const send: (frame: RoomClientFrame) => void = client.sendRaw
  // `join` is spread last, so a test can override each default here, such as the token or the
  // protocol.
  send({ type: 'join', name: 'Someone', token: JOIN_TOKEN, clientId: randomUUID(), protocol: 5, ...join })
  const [answer] = await client.take()
  // An answer of another type doesn't throw: `id` is then empty, and the caller reads `answer` to
  // see what came.
  return { ...client, send, answer, id: answer?.type === 'peers' ? answer.self : '' }
}
