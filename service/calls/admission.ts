// Who may be in which room. A room is a voice channel's, a group's or another domain's, or else belongs to whoever
// used its id first.
import { DAY_MS } from '../../shared/days.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { accessOf } from '../communities/access.ts'
import { type Channel, channels } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import type { Admission, Domain, RoomAsk } from '../core/domain.ts'
import { groups } from '../groups/records.ts'
import { evictFromRoom, isInCall, usersInRoom } from '../rooms/members.ts'
import { groupIndex } from '../store/indexes.ts'
import { dropOldest, storedTable } from '../store/table.ts'

const GUEST_LIST_KEPT_MS = 7 * DAY_MS
const EVICTION_GRACE_MS = 1000

/** By room: who was let in by name. Stored, so that a call outlives a restart of the service. */
const guestLists = storedTable<{ userIds: string[]; changedAt: number }>('call-guests')
const groupsByRoom = groupIndex(groups, ({ roomId }) => roomId)
const channelsByRoom = groupIndex(channels, ({ roomId }) => roomId ?? '')

export const groupOfRoom = (ctx: Context, roomId: string) => groupsByRoom(ctx, roomId)[0]
const channelOfRoom = (ctx: Context, roomId: string) => channelsByRoom(ctx, roomId)[0]

/** Of a room that another domain keeps, such as an event's. */
const keptGuests = (ctx: Context, roomId: string) =>
  ctx.domains.flatMap(({ rooms }) => rooms?.guestsOf?.(ctx, roomId) ?? [])[0]

/** A room that no client named: nobody can make it theirs, and it never becomes a new group's. */
export const isLastingRoom = (ctx: Context, roomId: string): boolean =>
  Boolean(groupOfRoom(ctx, roomId) ?? channelOfRoom(ctx, roomId) ?? keptGuests(ctx, roomId))

function holdsIn(ctx: Context, userId: string, channel: Channel, right: number): boolean {
  const mask = accessOf(ctx, channel.communityId, userId)?.maskIn(channel) ?? 0
  return hasPerm(mask, PERM.VIEW) && hasPerm(mask, right)
}

/** Does nothing for a channel's room. A group's members aren't listed: they lose the room with the group. */
export function admitTo(ctx: Context, roomId: string, userIds: readonly string[]): void {
  if (channelOfRoom(ctx, roomId)) return
  if (keptGuests(ctx, roomId)) {
    for (const userId of userIds) keptGuests(ctx, roomId)?.invite?.(userId)
    return
  }
  const memberIds = groupOfRoom(ctx, roomId)?.memberIds ?? []
  const guests = new Set([...(guestLists(ctx).get(roomId)?.userIds ?? []), ...userIds])
  const now = ctx.clock.now()
  dismissGuests(ctx, roomId) // so that the rows stay in the order of their last change
  dropOldest(guestLists(ctx), ({ changedAt }) => now - changedAt > GUEST_LIST_KEPT_MS)
  guestLists(ctx).set(roomId, { userIds: [...guests].filter((userId) => !memberIds.includes(userId)), changedAt: now })
}

const dismissGuests = (ctx: Context, roomId: string): void => guestLists(ctx).delete(roomId)

export function isAdmitted(ctx: Context, userId: string, roomId: string, occupied = true): boolean {
  const channel = channelOfRoom(ctx, roomId)
  if (channel) return holdsIn(ctx, userId, channel, occupied ? PERM.JOIN_CALL : PERM.START_CALL)
  const kept = keptGuests(ctx, roomId)
  if (kept) return kept.has(userId)
  const lists = [groupOfRoom(ctx, roomId)?.memberIds, guestLists(ctx).get(roomId)?.userIds]
  return lists.some((userIds) => userIds?.includes(userId))
}

/** Like `isAdmitted`, but a room that nobody has used becomes this person's. */
export function mayEnter(ctx: Context, userId: string, roomId: string, occupied = true): boolean {
  if (!isLastingRoom(ctx, roomId) && !guestLists(ctx).has(roomId)) admitTo(ctx, roomId, [userId])
  return isAdmitted(ctx, userId, roomId, occupied)
}

/** Like `isAdmitted`, but switching voice off ends no call: whoever is talking stays until they hang up. */
function mayStay(ctx: Context, userId: string, roomId: string): boolean {
  const channel = channelOfRoom(ctx, roomId)
  if (!channel) return isAdmitted(ctx, userId, roomId)
  return hasPerm(accessOf(ctx, channel.communityId, userId)?.authorityIn(channel), PERM.VIEW | PERM.JOIN_CALL)
}

/** A cut of the link ends no call either. */
export const mayReturn = (ctx: Context, userId: string, roomId: string): boolean =>
  isInCall(ctx, roomId, userId) && mayStay(ctx, userId, roomId)

/** Call it when someone may have lost a room. Their client gets a moment to leave by itself, without an error. */
export function evictIfBarred(ctx: Context, userId: string, roomId: string | undefined): void {
  if (!roomId || !usersInRoom(ctx, roomId).includes(userId)) return
  ctx.clock.after(EVICTION_GRACE_MS, () => !mayStay(ctx, userId, roomId) && evictFromRoom(ctx, roomId, userId))
}

function admission(ctx: Context, { roomId, userId, presentIds }: RoomAsk): Admission {
  const channel = channelOfRoom(ctx, roomId)
  const starts = presentIds.every((id) => id === userId) && mayEnter(ctx, userId, roomId, false)
  const joins = presentIds.length > 0 && mayEnter(ctx, userId, roomId)
  if (!starts && !joins && !mayReturn(ctx, userId, roomId)) return { ok: false }
  const mayControl = () => {
    const now = channelOfRoom(ctx, roomId)
    return now !== undefined && holdsIn(ctx, userId, now, PERM.REMOTE_CONTROL)
  }
  return channel ? { ok: true, mayControl } : { ok: true }
}

export const callRooms: Domain = {
  features: { remoteControlPerm: true },
  rooms: {
    admitToUnclaimed: admission,
    // A group's guests are let in for one call.
    onLeft(ctx, roomId) {
      if (groupOfRoom(ctx, roomId) && usersInRoom(ctx, roomId).length === 0) dismissGuests(ctx, roomId)
    },
  },
}
