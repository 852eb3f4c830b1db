// A ring lasts until it is answered, declined, cancelled, or its time is over.
import { RING_TIMEOUT_MS } from '../../shared/frames/calls.ts'
import type { CallKind, ServerFrameOf } from '../../shared/frames/index.ts'
import { accountOf } from '../accounts/accounts.ts'
import { flag, id, oneOf, optional } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { areFriends } from '../friends/relations.ts'
import { dropOldest, transientTable } from '../store/table.ts'
import { admitTo, isAdmitted, isLastingRoom, mayEnter } from './admission.ts'
import { dropCallbackRequest } from './callbacks.ts'
import { closeCallRow } from './history.ts'

/** A client declines by itself when the ring's time is over, and its clock may run a little ahead. */
const LAST_DECLINE_MS = RING_TIMEOUT_MS - 1000

/** By then a device that rang from the start has stopped by itself, and told of the missed call. */
const LATE_RING_END_MS = RING_TIMEOUT_MS + 3000

interface Target {
  toUserId: string
  roomId: string
}

type RingEnd = ServerFrameOf<'call-taken' | 'call-cancelled'>

interface Ring extends Target {
  from: Caller
  kind: CallKind
  startedAt: number
  /** The callee's logins that declined by themselves, such as one in another call. */
  busyAt: Set<string>
  cancelTimer(): void
}

const pending = transientTable<Ring>()

/** How the latest rings ended, oldest first, for devices whose link was down at that moment. */
const endings = transientTable<{ toUserId: string; endedAt: number; frame: RingEnd }>()

const keyOf = (fromUserId: string, { toUserId, roomId }: Target) => `${fromUserId}|${toUserId}|${roomId}`

/** Ends the ring and returns it, if it was pending. */
function takeRing(ctx: Context, fromUserId: string, target: Target): Ring | undefined {
  const ring = pending(ctx).get(keyOf(fromUserId, target))
  pending(ctx).delete(keyOf(fromUserId, target))
  ring?.cancelTimer()
  return ring
}

/** All of the callee's devices stop ringing. */
function silence(ctx: Context, { from, toUserId, roomId }: Ring, frame: RingEnd) {
  const endedAt = ctx.clock.monotonic()
  dropOldest(endings(ctx), (ending) => endedAt - ending.endedAt > LATE_RING_END_MS)
  endings(ctx).set(keyOf(from.userId, { toUserId, roomId }), { toUserId, endedAt, frame })
  sendTo(ctx, toUserId, frame)
}

function noAnswer(ctx: Context, fromUserId: string, { toUserId, roomId }: Target) {
  takeRing(ctx, fromUserId, { toUserId, roomId })
  sendTo(ctx, fromUserId, { type: 'call-no-answer', toUserId, roomId })
}

function ringIn(ctx: Context, { from, roomId, kind }: Ring) {
  const { userId } = from
  const { displayName, avatarAccent, avatarUrl } = accountOf(ctx, userId)
  return { type: 'call-invite-in' as const, from: { userId, displayName, avatarAccent, avatarUrl }, roomId, kind }
}

function invite(ctx: Context, from: Caller, { toUserId, roomId, kind }: Target & { kind: CallKind }) {
  const { userId } = from
  const target = { toUserId, roomId }
  const allowed = areFriends(ctx, userId, toUserId) && mayEnter(ctx, userId, roomId)
  if (allowed) admitTo(ctx, roomId, [toUserId])
  const rings = allowed && isAdmitted(ctx, toUserId, roomId) && callersOf(ctx, toUserId).length > 0
  from.send({ type: 'call-invite-reach', ...target, reach: rings ? 'live' : 'offline' })
  if (!rings) return

  takeRing(ctx, userId, target)
  const cancelTimer = ctx.clock.after(RING_TIMEOUT_MS, () => noAnswer(ctx, userId, target))
  const ring = { ...target, from, kind, startedAt: ctx.clock.monotonic(), busyAt: new Set<string>(), cancelTimer }
  pending(ctx).set(keyOf(userId, target), ring)
  endings(ctx).delete(keyOf(userId, target))
  if (isLastingRoom(ctx, roomId)) closeCallRow(ctx, userId, toUserId, roomId)
  dropCallbackRequest(ctx, userId, toUserId)
  sendTo(ctx, toUserId, ringIn(ctx, ring))
}

function cancel(ctx: Context, { userId }: Caller, { toUserId, roomId }: Target) {
  const ring = takeRing(ctx, userId, { toUserId, roomId })
  if (ring) silence(ctx, ring, { type: 'call-cancelled', fromUserId: userId, roomId })
}

/** One of the callee's devices has answered or declined: all stop ringing, also one that did so while it was offline. */
export function settleRing(ctx: Context, callee: Caller, fromUserId: string, roomId: string): Ring | undefined {
  const ring = takeRing(ctx, fromUserId, { toUserId: callee.userId, roomId })
  if (ring) silence(ctx, ring, { type: 'call-taken', roomId })
  return ring
}

const loginsBusyFor = (ctx: Context, { userId }: Caller, fromUserId: string, roomId: string) =>
  pending(ctx).get(keyOf(fromUserId, { toUserId: userId, roomId }))?.busyAt

/** Whether this device declined by itself, and another one still rings. */
export const ringsElsewhere = (ctx: Context, callee: Caller, fromUserId: string, roomId: string): boolean =>
  loginsBusyFor(ctx, callee, fromUserId, roomId)?.has(callee.sessionId) === true

type Decline = Target & { busy?: boolean }

function decline(ctx: Context, callee: Caller, { toUserId: callerId, roomId, busy }: Decline) {
  const busyAt = busy && loginsBusyFor(ctx, callee, callerId, roomId)
  if (busyAt) {
    busyAt.add(callee.sessionId)
    if (callersOf(ctx, callee.userId).some(({ sessionId }) => !busyAt.has(sessionId))) return
  }
  const ring = settleRing(ctx, callee, callerId, roomId)
  if (!ring) return
  if (ctx.clock.monotonic() - ring.startedAt >= LAST_DECLINE_MS) noAnswer(ctx, callerId, ring)
  else sendTo(ctx, callerId, { type: 'call-declined', byUserId: callee.userId, roomId })
}

const TARGET = { toUserId: id, roomId: id }

export const rings: Domain = {
  frames: [
    on('call-invite', { ...TARGET, kind: oneOf('voice', 'video') }, invite),
    on('call-cancel', TARGET, cancel),
    on('call-decline', { ...TARGET, busy: optional(flag) }, decline),
  ],
  // The link may have been down when the ring was sent, or when it ended.
  greet(ctx, { userId, send }) {
    for (const { toUserId, endedAt, frame } of endings(ctx).values()) {
      if (toUserId === userId && ctx.clock.monotonic() - endedAt < LATE_RING_END_MS) send(frame)
    }
    for (const ring of pending(ctx).values()) {
      if (ring.toUserId !== userId) continue
      send(ringIn(ctx, ring))
      // A device that has only now heard of it would go on for a whole minute.
      const cancelled = { type: 'call-cancelled', fromUserId: ring.from.userId, roomId: ring.roomId } as const
      ctx.clock.after(ring.startedAt + LATE_RING_END_MS - ctx.clock.monotonic(), () => send(cancelled))
    }
  },
  // A ring outlasts a dropped connection, but not its login.
  loginEnded(ctx, sessionId) {
    for (const ring of [...pending(ctx).values()]) {
      if (ring.from.sessionId === sessionId) cancel(ctx, ring.from, ring)
    }
  },
}
