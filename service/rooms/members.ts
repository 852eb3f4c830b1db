// Who is in which room. Nothing of it outlives the service: after a restart everybody joins again.
import type { RoomMember, RoomServerFrame } from '../../shared/frames/room.ts'
import { UPDATE_RECONNECT_HOLD_MS } from '../../shared/limits.ts'
import type { Context } from '../core/context.ts'
import type { Peer } from '../core/peers.ts'
import { dropOldest, transientTable } from '../store/table.ts'

export interface Member {
  record: RoomMember & { userId: string }
  roomId: string
  sessionId: string
  /** Null after the socket was cut, while the member may still come back. */
  socket: Peer | null
  mayControl(): boolean
  /** When the member said that it is about to restart. */
  restartingAt?: number
}

/** By the id in the record. */
export const members = transientTable<Member>()

export const membersOf = (ctx: Context, roomId: string): Member[] =>
  [...members(ctx).values()].filter((member) => member.roomId === roomId)

export const memberAt = (ctx: Context, socket: Peer): Member | undefined =>
  [...members(ctx).values()].find((member) => member.socket === socket)

export const usersInRoom = (ctx: Context, roomId: string): string[] => [
  ...new Set(membersOf(ctx, roomId).map(({ record }) => record.userId)),
]

/** When someone was cut off or restarted, until they are back. */
const cuts = transientTable<number>()
const cutKey = (roomId: string, userId: string) => `${roomId}|${userId}`

export const forgetCut = (ctx: Context, { roomId, record }: Member): boolean =>
  cuts(ctx).delete(cutKey(roomId, record.userId))

export function noteCut(ctx: Context, member: Member): void {
  const now = ctx.clock.monotonic()
  forgetCut(ctx, member) // so that the rows stay in the order of their times
  dropOldest(cuts(ctx), (cutAt) => now - cutAt > UPDATE_RECONNECT_HOLD_MS)
  cuts(ctx).set(cutKey(member.roomId, member.record.userId), now)
}

/** Whoever was cut off is taken to be in the call for as long as they may come back to it. */
export function isInCall(ctx: Context, roomId: string, userId: string): boolean {
  const cutAt = cuts(ctx).get(cutKey(roomId, userId)) ?? Number.NEGATIVE_INFINITY
  return usersInRoom(ctx, roomId).includes(userId) || ctx.clock.monotonic() - cutAt < UPDATE_RECONNECT_HOLD_MS
}

export function tellRoom(ctx: Context, roomId: string, frame: RoomServerFrame, except?: Member): void {
  for (const member of membersOf(ctx, roomId)) if (member !== except) member.socket?.send(frame)
}

/** The others keep the member's tile, and expect it back under a new id. */
export function expectBack(ctx: Context, { record, roomId, socket }: Member): void {
  members(ctx).delete(record.id)
  tellRoom(ctx, roomId, { type: 'peer-reconnecting', id: record.id })
  socket?.close()
}

export function removeMember(ctx: Context, member: Member): void {
  const { record, roomId } = member
  if (!members(ctx).delete(record.id)) return
  tellRoom(ctx, roomId, { type: 'peer-left', id: record.id })
  reportIfGone(ctx, member)
}

/** Tells the rooms' keepers, unless that person is in the room by another socket. */
export function reportIfGone(ctx: Context, { record, roomId }: Member): void {
  if (usersInRoom(ctx, roomId).includes(record.userId)) return
  for (const { rooms } of ctx.domains) rooms?.onLeft?.(ctx, roomId, record.userId)
}

export function evict(ctx: Context, member: Member, reason: string): void {
  removeMember(ctx, member)
  member.socket?.send({ type: 'rejected', reason })
  member.socket?.close()
}

/** For someone who has lost the right to be there. Without `userId`, everybody goes. */
export function evictFromRoom(ctx: Context, roomId: string, userId?: string): void {
  for (const member of membersOf(ctx, roomId)) {
    if (userId === undefined || member.record.userId === userId) evict(ctx, member, 'forbidden')
  }
}
