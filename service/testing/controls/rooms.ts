import type { RoomMember } from '../../../shared/frames/room.ts'
import type { Context } from '../../core/context.ts'
import { members, membersOf } from '../../rooms/members.ts'

export const roomControls = (ctx: Context) => ({
  /** Those whose socket is open. */
  roomMembers: (roomId: string): RoomMember[] =>
    membersOf(ctx, roomId).flatMap(({ record, socket }) => (socket ? [{ ...record }] : [])),
  /** Forgets the room and cuts its sockets without a word, as a relay that restarts does. */
  loseRoom(roomId: string) {
    for (const { record, socket } of membersOf(ctx, roomId)) {
      members(ctx).delete(record.id)
      socket?.close()
      for (const { rooms } of ctx.domains) rooms?.onLeft?.(ctx, roomId, record.userId)
    }
  },
})
