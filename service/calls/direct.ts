// Calls between two friends: who is in one, what is left of it in their thread, and its growing into a group.
import type { CallLogEntry } from '../../shared/frames/index.ts'
import { setListed } from '../chat/sides.ts'
import { id, oneOf, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { seatBetween } from '../dms/dms.ts'
import { areFriends, related } from '../friends/relations.ts'
import { groupForCall } from '../groups/members.ts'
import { usersInRoom } from '../rooms/members.ts'
import { transientTable } from '../store/table.ts'
import { admitTo, groupOfRoom, isAdmitted, isLastingRoom, mayEnter } from './admission.ts'
import { recordCall } from './history.ts'
import { ringsElsewhere, settleRing } from './rings.ts'

interface Presence {
  withUserId: string
  roomId: string
}

/** By login: each device is in one friend's call at most. It lasts as long as the connection that joined. */
const presences = transientTable<Presence & { caller: Caller }>()

const presencesOf = (ctx: Context, userId: string, withUserId: string) =>
  [...presences(ctx).values()].filter((each) => each.caller.userId === userId && each.withUserId === withUserId)

/** The room that both are in, else the friend's latest, else the viewer's own. */
function stateFor(ctx: Context, viewerId: string, withUserId: string) {
  const [theirs, own] = [presencesOf(ctx, withUserId, viewerId), presencesOf(ctx, viewerId, withUserId)]
  const shared = theirs.findLast((each) => own.some(({ roomId }) => roomId === each.roomId))
  const roomId = (shared ?? theirs.at(-1) ?? own.at(-1))?.roomId ?? ''
  const userIds = [...theirs, ...own].flatMap((each) => (each.roomId === roomId ? each.caller.userId : []))
  return { type: 'dm-call-state' as const, withUserId, roomId, participantIds: [...new Set(userIds)] }
}

function announce(ctx: Context, userId: string, otherId: string) {
  sendTo(ctx, userId, stateFor(ctx, userId, otherId))
  sendTo(ctx, otherId, stateFor(ctx, otherId, userId))
}

function join(ctx: Context, caller: Caller, { withUserId, roomId }: Presence) {
  const { userId } = caller
  if (!areFriends(ctx, userId, withUserId) || !mayEnter(ctx, userId, roomId)) return
  settleRing(ctx, caller, withUserId, roomId)
  if (!isAdmitted(ctx, withUserId, roomId)) return
  if (presences(ctx).get(caller.sessionId)?.withUserId !== withUserId) leaveFrom(ctx, caller.sessionId)
  presences(ctx).delete(caller.sessionId) // so that the rows stay in the order of the joins
  presences(ctx).set(caller.sessionId, { withUserId, roomId, caller })
  announce(ctx, userId, withUserId)
  if (groupOfRoom(ctx, roomId)) promote(ctx, caller, { roomId }) // whoever is rung back takes it for a friend's call
}

function leaveFrom(ctx: Context, sessionId: string) {
  const left = presences(ctx).get(sessionId)
  if (!left) return
  presences(ctx).delete(sessionId)
  const { caller, withUserId, roomId } = left
  const isThereStill = presencesOf(ctx, caller.userId, withUserId).some((other) => other.roomId === roomId)
  if (!isThereStill) announce(ctx, caller.userId, withUserId)
}

/** Another device of theirs has answered, which one that is busy or asleep doesn't know. */
const hasAnswered = (ctx: Context, userId: string, { withUserId, roomId, direction }: CallLogEntry) =>
  direction === 'incoming' && presencesOf(ctx, userId, withUserId).some((each) => each.roomId === roomId)

function log(ctx: Context, caller: Caller, report: CallLogEntry) {
  const { userId } = caller
  const { withUserId, roomId, outcome } = report
  if (ringsElsewhere(ctx, caller, withUserId, roomId)) return
  if (outcome === 'missed' && hasAnswered(ctx, userId, report)) return
  const bothAdmitted = [userId, withUserId].every((each) => isAdmitted(ctx, each, roomId))
  const event = areFriends(ctx, userId, withUserId) && bothAdmitted && recordCall(ctx, userId, report)
  if (!event) return
  for (const seat of [seatBetween(userId, withUserId), seatBetween(withUserId, userId)]) {
    setListed(ctx, seat, true)
    sendTo(ctx, seat.userId, { type: 'call-event', event })
  }
}

/** The group has those who are really in the room, and takes the room over. */
function promote(ctx: Context, caller: Caller, { roomId }: { roomId: string }) {
  const group = groupOfRoom(ctx, roomId)
  if (group?.memberIds.includes(caller.userId)) return caller.send({ type: 'call-promoted', roomId, groupId: group.id })
  const people = usersInRoom(ctx, roomId)
  if (isLastingRoom(ctx, roomId) || people.length < 3 || !people.includes(caller.userId)) return
  const groupId = groupForCall(ctx, caller.userId, people, roomId).id
  admitTo(ctx, roomId, []) // takes the members off the guest list
  for (const userId of people) sendTo(ctx, userId, { type: 'call-promoted', roomId, groupId })
}

const REPORT = {
  withUserId: id,
  roomId: id,
  direction: oneOf('outgoing', 'incoming'),
  kind: oneOf('voice', 'video'),
  outcome: oneOf('answered', 'missed', 'declined'),
  durationSec: time,
}

export const directCalls: Domain = {
  frames: [
    on('dm-call-join', { withUserId: id, roomId: id }, join),
    on('dm-call-leave', { withUserId: id }, (ctx, { sessionId }, { withUserId }) => {
      if (presences(ctx).get(sessionId)?.withUserId === withUserId) leaveFrom(ctx, sessionId)
    }),
    on('call-log', REPORT, log),
    on('call-promote', { roomId: id }, promote),
  ],
  greet(ctx, { userId, send }) {
    const states = related(ctx, userId, 'friend').map((friendId) => stateFor(ctx, userId, friendId))
    for (const state of states) if (state.participantIds.length > 0) send(state)
  },
  farewell(ctx, caller) {
    // The login may have a newer connection, which has joined again.
    if (presences(ctx).get(caller.sessionId)?.caller === caller) leaveFrom(ctx, caller.sessionId)
  },
}
