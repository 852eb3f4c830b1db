// A room in which two devices meet to pass a file. It admits those two logins, and nobody once it is closed.
import { type Context, newId } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { transientTable } from '../store/table.ts'

const PREFIX = 'file-'

const guests = transientTable<readonly string[]>()

export function openFileRoom(ctx: Context, ...sessionIds: [string, string]): string {
  const roomId = newId(ctx, PREFIX)
  guests(ctx).set(roomId, sessionIds)
  return roomId
}

/** Whoever is inside leaves by themselves: their last words may still be on the way. */
export const closeFileRoom = (ctx: Context, roomId: string): void => void guests(ctx).delete(roomId)

export const fileRooms: Domain = {
  rooms: {
    guestsOf: (_, roomId) => (roomId.startsWith(PREFIX) ? { has: () => false } : undefined),
    admit(ctx, { roomId, sessionId }) {
      if (!roomId.startsWith(PREFIX)) return undefined
      return guests(ctx).get(roomId)?.includes(sessionId)
        ? { ok: true, capacity: 2, mayControl: () => false }
        : { ok: false }
    },
  },
}
