// An event's call. Its room opens at the first join, admits only those who joined or were rung, and isn't used again once it is empty.
import { DAY_MS } from '../../shared/days.ts'
import { MAX_PEERS_PER_ROOM } from '../../shared/frames/room.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { canJoinEvent } from '../../shared/time/events.ts'
import { accessOf, holdsAny, presentIn } from '../communities/access.ts'
import type { Action } from '../communities/actors.ts'
import { type Context, newId } from '../core/context.ts'
import type { RoomKeeper } from '../core/domain.ts'
import { sendTo } from '../core/peers.ts'
import { evictFromRoom, isInCall, usersInRoom } from '../rooms/members.ts'
import { groupIndex } from '../store/indexes.ts'
import { dropOldest, storedTable, updateRow } from '../store/table.ts'
import { canSee, eventFor, eventRecord, events, runningCalls } from './records.ts'

/**
 * Time between a join and the check whether that person has reached the room.
 */
const SEAT_HELD_MS = 30_000
const ROOM_KEPT_MS = 7 * DAY_MS
const EVICTION_GRACE_MS = 1000 // lets the client leave by itself, without an error

interface Room {
  id: string
  communityId: string
  eventId: string
  guestIds: readonly string[]
  openedAt: number
}

/** A room outlives its call: whoever was cut off can come back to it, and is told from there that the call has moved. */
const rooms = storedTable<Room>('event-rooms')
const roomsIn = groupIndex(rooms, (room) => room.communityId)

function announce(ctx: Context, eventId: string) {
  const event = events(ctx).get(eventId)
  if (!event) return
  const { communityId } = event
  for (const access of presentIn(ctx, communityId).filter((each) => canSee(ctx, each, event))) {
    sendTo(ctx, access.userId, { type: 'community-event-upsert', communityId, event: eventRecord(ctx, access, event) })
  }
}

/**
 * Undefined once the event has no call or its call runs in another room, so people in an old room
 * can't touch the seats of the new one.
 */
function callIn(ctx: Context, { id, eventId }: Room) {
  const call = runningCalls(ctx).get(eventId)
  return call?.roomId === id ? call : undefined
}

function unseat(ctx: Context, room: Room, userId: string) {
  const call = callIn(ctx, room)
  // Deleting gives false for someone without a seat, so a second call for the same person stops
  // here and doesn't announce the end again.
  if (!call?.seated.delete(userId) || call.seated.size > 0) return
  // Must come before the announcement, which reads the running calls to fill in `live`.
  runningCalls(ctx).delete(room.eventId)
  announce(ctx, room.eventId)
}

function seat(ctx: Context, room: Room, userId: string) {
  callIn(ctx, room)?.seated.add(userId)
  // Whoever is in the room by then keeps the seat until they leave. If the only person who joined
  // doesn't turn up, this ends the call after 30 seconds.
  ctx.clock.after(SEAT_HELD_MS, () => usersInRoom(ctx, room.id).includes(userId) || unseat(ctx, room, userId))
}

/**
 * Starts the call but doesn't store the room: the row is first written by addGuest, which the
 * caller has to run next. The call is set before the announcement so that members receive the
 * event as live.
 */
function openRoom(ctx: Context, communityId: string, eventId: string): Room {
  const openedAt = ctx.clock.now()
  const room = { id: newId(ctx, 'event-'), communityId, eventId, guestIds: [], openedAt }
  dropOldest(rooms(ctx), (old) => openedAt - old.openedAt > ROOM_KEPT_MS)
  runningCalls(ctx).set(eventId, { roomId: room.id, seated: new Set() })
  announce(ctx, eventId)
  return room
}

function addGuest(ctx: Context, room: Room, userId: string) {
  // The set keeps someone who joins twice from being listed twice.
  rooms(ctx).set(room.id, { ...room, guestIds: [...new Set([...room.guestIds, userId])] })
}

export const joinEvent: Action<{ eventId: string }> = (ctx, actor, { eventId }) => {
  const event = eventFor(ctx, actor, eventId)
  if (!event) return 'noEvent'
  if (!canJoinEvent(event, ctx.clock.now())) return 'callClosed'
  const { userId } = actor
  const call = runningCalls(ctx).get(eventId)
  // Someone who already has a seat may join again even when all are taken, for example after
  // losing the connection.
  if (call && !call.seated.has(userId) && call.seated.size >= MAX_PEERS_PER_ROOM) return 'callFull'
  // Without a running call no room is found and a new one opens. A room left over from an earlier
  // call isn't looked up by its event, so it isn't used again.
  const room = rooms(ctx).get(call?.roomId ?? '') ?? openRoom(ctx, event.communityId, eventId)
  addGuest(ctx, room, userId)
  seat(ctx, room, userId)
  actor.reply({ type: 'community-event-room', communityId: event.communityId, eventId, roomId: room.id })
}

/** A call goes on when its event is cancelled. With `authority`, also when voice is switched off. */
function mayBeGuest(ctx: Context, room: Room, userId: string, by: 'mask' | 'authority' = 'mask'): boolean {
  // Read afresh on each check, so a ban or a changed role counts from the next one on.
  const access = accessOf(ctx, room.communityId, userId)
  const event = events(ctx).get(room.eventId)
  if (!access || !hasPerm(access[by], PERM.JOIN_CALL)) return false
  return !event || canSee(ctx, access, event)
}

/**
 * Takes both a place on the guest list and the right to be there now. Someone already in the call
 * is judged by `authority`, a newcomer by the stricter `mask`.
 */
function isAdmitted(ctx: Context, roomId: string, userId: string): boolean {
  const room = rooms(ctx).get(roomId)
  if (!room?.guestIds.includes(userId)) return false
  return mayBeGuest(ctx, room, userId, isInCall(ctx, roomId, userId) ? 'authority' : 'mask')
}

/** Whoever is talking when voice is switched off stays. Also strikes the others off the guests: once the event is cancelled, nothing else would keep them out. */
export function evictBarred(ctx: Context, communityId: string): void {
  // Loops over a copy, because updating a row changes the table behind this index.
  for (const room of [...roomsIn(ctx, communityId)]) {
    const guestIds = room.guestIds.filter((id) => mayBeGuest(ctx, room, id, 'authority'))
    if (guestIds.length < room.guestIds.length) updateRow(rooms(ctx), room.id, { guestIds })
    for (const userId of usersInRoom(ctx, room.id).filter((id) => !guestIds.includes(id))) {
      // Asks again after the grace period, so someone who has been admitted anew by then isn't
      // thrown out.
      ctx.clock.after(EVICTION_GRACE_MS, () => isAdmitted(ctx, room.id, userId) || evictFromRoom(ctx, room.id, userId))
    }
  }
}

/**
 * For a room that isn't an event's, admit and guestsOf return undefined, which differs from a
 * refusal. A known room refuses with ok set to false.
 */
export const eventRooms: RoomKeeper = {
  admit(ctx, { roomId, userId }) {
    const room = rooms(ctx).get(roomId)
    if (!room) return undefined
    if (!isAdmitted(ctx, roomId, userId)) return { ok: false }
    // Entering renews the hold on the seat. In a room whose call is over it takes no seat, so
    // coming back to it doesn't make the event live again.
    seat(ctx, room, userId)
    // A function and not a fixed value, so that a role changed during the call is taken into
    // account.
    const mayControl = () => {
      const access = accessOf(ctx, room.communityId, userId)
      return access !== undefined && holdsAny(access, PERM.REMOTE_CONTROL)
    }
    return { ok: true, mayControl }
  },
  guestsOf(ctx, roomId) {
    const room = rooms(ctx).get(roomId)
    if (!room) return undefined
    return {
      has: (userId) => isAdmitted(ctx, roomId, userId),
      invite(userId) {
        // Ringing someone can't give them more than they have: without the right to join, or sight
        // of the event, they aren't added.
        if (mayBeGuest(ctx, room, userId)) addGuest(ctx, room, userId)
      },
    }
  },
  onLeft(ctx, roomId, userId) {
    const room = rooms(ctx).get(roomId)
    // Frees the seat at once, and ends the call if it was the last one. The room's row stays, so
    // its guests can come back.
    if (room) unseat(ctx, room, userId)
  },
}
