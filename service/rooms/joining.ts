// How a socket enters a room, and what the others are told when it ends.
import { MAX_PEERS_PER_ROOM, type RoomJoin } from '../../shared/frames/room.ts'
import { UPDATE_RECONNECT_HOLD_MS } from '../../shared/limits.ts'
import { accountOf } from '../accounts/accounts.ts'
import { hasExpired, type Login, logins } from '../accounts/logins.ts'
import { attemptLimit } from '../core/attempts.ts'
import { type Context, newId } from '../core/context.ts'
import type { Admission } from '../core/domain.ts'
import type { Peer } from '../core/peers.ts'
import {
  expectBack,
  forgetCut,
  type Member,
  memberAt,
  members,
  membersOf,
  noteCut,
  removeMember,
  reportIfGone,
  tellRoom,
  usersInRoom,
} from './members.ts'

/** The name is taken from the account. */
export type Join = Omit<RoomJoin, 'name'>

const LINGER_MS = 10_000 // a short cut of the link must not look like a leave
const RESTART_ANNOUNCED_MS = 10_000 // a socket that is open for longer didn't restart after all

/** A client that reconnects without pause joins 40 times a minute. */
const joins = attemptLimit(120)

function admissionTo(ctx: Context, roomId: string, userId: string, sessionId: string): Admission {
  const ask = { roomId, userId, sessionId, presentIds: usersInRoom(ctx, roomId) }
  for (const question of ['admit', 'admitToUnclaimed'] as const) {
    for (const { rooms } of ctx.domains) {
      const admission = rooms?.[question]?.(ctx, ask)
      if (admission) return admission
    }
  }
  return { ok: false }
}

function socketEnded(ctx: Context, member: Member, wasClean: boolean) {
  if (!members(ctx).has(member.record.id)) return
  member.socket = null
  const { restartingAt = Number.NEGATIVE_INFINITY } = member
  const restarts = ctx.clock.now() - restartingAt < RESTART_ANNOUNCED_MS
  if (restarts || !wasClean) noteCut(ctx, member)
  if (restarts) {
    expectBack(ctx, member)
    ctx.clock.after(UPDATE_RECONNECT_HOLD_MS, () => reportIfGone(ctx, member))
  } else if (wasClean) removeMember(ctx, member)
  else ctx.clock.after(LINGER_MS, () => removeMember(ctx, member))
}

/** Returns the reason of a refusal. */
function enter(ctx: Context, socket: Peer, { id: sessionId, userId }: Login, join: Join): string | undefined {
  const { room: roomId, clientId, protocol } = join
  const admission = admissionTo(ctx, roomId, userId, sessionId)
  if (!admission.ok) return admission.reason ?? 'forbidden'
  const { capacity = MAX_PEERS_PER_ROOM, mayControl = () => true } = admission

  const present = membersOf(ctx, roomId)
  const former = present.find(({ record }) => record.userId === userId && record.clientId === clientId)
  const others = present.filter((other) => other !== former)
  if (others.filter((other) => other.socket).length >= capacity) return 'full'

  const record = { id: newId(ctx, 'p'), name: accountOf(ctx, userId).displayName, protocol, clientId, userId }
  const member: Member = { record, roomId, sessionId, socket, mayControl }
  // The joiner first: an offer that overtakes the roster would be answered by a connection that is then thrown away.
  socket.send({ type: 'peers', self: record.id, peers: others.map((other) => other.record) })
  if (former) expectBack(ctx, former)
  tellRoom(ctx, roomId, { type: 'peer-joined', peer: record })
  members(ctx).set(record.id, member)
  forgetCut(ctx, member)
  socket.onEnd = (wasClean) => socketEnded(ctx, member, wasClean)
  return undefined
}

function tryJoin(ctx: Context, socket: Peer, join: Join): string | undefined {
  const { joinToken } = ctx.settings
  if (joinToken && join.token !== joinToken) return 'unauthorized'
  if (!join.sessionId) return 'unauthorized'
  const login = logins(ctx).get(join.sessionId)
  if (!login) return 'session-revoked'
  if (hasExpired(ctx, login)) return 'session-expired'
  if (!joins.allows(ctx, login.id)) return 'rate-limited'
  return enter(ctx, socket, login, join)
}

/** One socket is in one room at most, and a gateway connection in none. */
export function answerJoin(ctx: Context, socket: Peer, join: Join): void {
  if (socket.caller || memberAt(ctx, socket)) return
  const reason = tryJoin(ctx, socket, join)
  if (reason) socket.send({ type: 'rejected', reason })
}
