// A Direct-only item never reaches the service, which only brings a holder and a receiver together in a room.
import type { ClientFrameOf, ServerFrameOf } from '../../shared/frames/index.ts'
import { loginsOf } from '../accounts/logins.ts'
import type { Seat } from '../chat/kinds.ts'
import { id, listOf, oneOf } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callerAt } from '../core/peers.ts'
import { closeFileRoom, openFileRoom } from '../rooms/file-rooms.ts'
import { updateRow } from '../store/table.ts'
import { readersAt } from './access.ts'
import {
  failures,
  holdersOf,
  RETRY_DELAYS_MS,
  reachDirect,
  receivesOf,
  type Session,
  sessions,
  setStage,
  stakeKey,
  stakes,
  stakesIn,
  stakesOf,
  stateOf,
  tellState,
} from './direct-records.ts'
import { factsOf, type Item, items } from './items.ts'

type Ending = Pick<ServerFrameOf<'media-session-end'>, 'reason' | 'retryInMs'>

const MAX_RECEIVES = 2
/**
 * Ids beyond this number are ignored and get no answer.
 */
const MAX_IDS_PER_ASK = 200

/** A file is never taken without a request. */
const firstStage = ({ kind }: Item) => (kind === 'file' ? 'tap' : 'offered')

function tellEveryone(ctx: Context, mediaId: string) {
  for (const caller of stakesIn(ctx, mediaId).flatMap(({ sessionId }) => callerAt(ctx, sessionId) ?? []))
    tellState(ctx, caller, mediaId)
}

function startSession(ctx: Context, receiver: Caller, item: Item, requested: boolean) {
  const { mediaId } = item
  const { count = 0, retryAt = 0 } = failures(ctx).get(stakeKey(mediaId, receiver.sessionId)) ?? {}
  // Only holders that are connected now can take part.
  const holders = holdersOf(ctx, item).flatMap(({ sessionId }) => callerAt(ctx, sessionId) ?? [])
  // With two holders, counts 0, 1 and 2 pick the first, the second and the first again. With none,
  // the remainder is NaN and the lookup gives undefined, which the next line handles.
  const holder = holders[count % holders.length] // after a failure, the next one
  if (!holder || retryAt > ctx.clock.now()) return

  // The room and its record exist before either device hears of them, so that a quick join or
  // report finds them.
  const roomId = openFileRoom(ctx, holder.sessionId, receiver.sessionId)
  sessions(ctx).set(roomId, { roomId, mediaId, holder, receiver })
  const session = {
    type: 'media-session',
    roomId,
    ...factsOf(item),
    toOwn: holder.userId === receiver.userId,
    requested,
  } as const
  holder.send({ ...session, role: 'send' })
  receiver.send({ ...session, role: 'receive' })
}

/** Without a reason the receiver has ended it, and isn't told. */
function endSession(ctx: Context, { roomId, mediaId, holder, receiver }: Session, ending: Ending = {}) {
  sessions(ctx).delete(roomId)
  closeFileRoom(ctx, roomId)
  const frame = {
    type: 'media-session-end',
    roomId,
    mediaId,
    ...ending,
    holderOwn: holder.userId === receiver.userId,
  } as const
  holder.send(frame)
  if (ending.reason) receiver.send(frame)
}

function serve(ctx: Context, receiver: Caller) {
  for (const { mediaId, stage } of stakesOf(ctx, receiver.sessionId)) {
    // The stake of a deleted item is dropped when its device is next served.
    if (items(ctx).get(mediaId)?.deletedAt !== undefined) stakes(ctx).delete(stakeKey(mediaId, receiver.sessionId))
    // Counted anew for each stake, because `startSession` below may just have used up a place.
    if ((stage !== 'offered' && stage !== 'requested') || receivesOf(ctx, receiver.sessionId).length >= MAX_RECEIVES)
      continue
    const reached = reachDirect(ctx, receiver.userId, mediaId)
    // Only "waiting" may start: this leaves out items already on their way, without a holder, too
    // large for a phone or out of retries.
    if (typeof reached === 'string' || stateOf(ctx, receiver, reached.item) !== 'waiting') continue
    startSession(ctx, receiver, reached.item, stage === 'requested')
  }
}

/** Ends the sessions that have lost their item or their right, and starts every one that can run now. */
function matchDevices(ctx: Context) {
  // Void sessions are ended first, so that the places they free can be filled in the same pass.
  for (const session of sessions(ctx).values()) {
    const isVoid = [session.holder, session.receiver].some(
      ({ userId }) => typeof reachDirect(ctx, userId, session.mediaId) === 'string',
    )
    if (isVoid) endSession(ctx, session, { reason: 'gone' })
  }
  for (const { caller } of ctx.peers) if (caller) serve(ctx, caller)
}

/** For an item whose message was just stored. */
export function offerDirect(ctx: Context, seat: Seat, item: Item): void {
  // Covers every login of every reader, connected or not; one that is offline is served when it
  // next connects. The sender's other devices are offered the item too.
  for (const { id: sessionId, userId } of readersAt(ctx, seat).flatMap((each) => loginsOf(ctx, each))) {
    setStage(ctx, item.mediaId, { sessionId, userId }, sessionId === item.senderSessionId ? 'holds' : firstStage(item))
  }
  // Waits until all stakes are set, because the sender's "holds" is what makes a session possible.
  matchDevices(ctx)
}

function answerStatus(ctx: Context, caller: Caller, { mediaIds }: { mediaIds: string[] }) {
  const asked = mediaIds.slice(0, MAX_IDS_PER_ASK)
  for (const mediaId of asked) {
    const reached = reachDirect(ctx, caller.userId, mediaId)
    // A login that began after the message has no stake and gets its first one here. An existing
    // stake keeps its stage.
    const isNew = typeof reached !== 'string' && !stakes(ctx).has(stakeKey(mediaId, caller.sessionId))
    if (isNew) setStage(ctx, mediaId, caller, firstStage(reached.item))
  }
  // Runs before the answers, so that a device whose session has just started reads "sending"
  // rather than "waiting".
  matchDevices(ctx)
  for (const mediaId of asked) tellState(ctx, caller, mediaId)
}

/** A device that asks doesn't have the item, whatever it said before. */
function want(ctx: Context, caller: Caller, { mediaId }: { mediaId: string }) {
  // Replaces even "holds", so the device also stops counting as a source for others.
  if (typeof reachDirect(ctx, caller.userId, mediaId) !== 'string') setStage(ctx, mediaId, caller, 'requested')
  // The retries start over, and a wait that is still running no longer holds the request back.
  failures(ctx).delete(stakeKey(mediaId, caller.sessionId))
  matchDevices(ctx)
  tellState(ctx, caller, mediaId)
}

function fail(ctx: Context, session: Session) {
  const key = stakeKey(session.mediaId, session.receiver.sessionId)
  const count = failures(ctx).get(key)?.count ?? 0
  // Counts 0, 1 and 2 give 2, 10 and 60 seconds; count 3 gives undefined, which means no further
  // attempt.
  const retryInMs = RETRY_DELAYS_MS[count]
  // Infinity blocks the item until the timer lifts it. Without that, the `matchDevices` call in
  // `done` would start a new session at once.
  const failure = { count: count + 1, retryAt: Infinity }
  failures(ctx).set(key, failure)
  endSession(ctx, session, { reason: 'failed', retryInMs })
  if (retryInMs === undefined) return
  // If `want` or `greet` has removed the failure meanwhile, the timer only causes one more
  // matching.
  ctx.clock.after(retryInMs, () => {
    failure.retryAt = 0
    matchDevices(ctx)
  })
}

function done(
  ctx: Context,
  caller: Caller,
  { roomId, outcome }: Pick<ClientFrameOf<'media-direct-done'>, 'roomId' | 'outcome'>,
) {
  const session = sessions(ctx).get(roomId)
  // Reports on a session that has ended, or from a connection that isn't part of it, have no
  // effect.
  if (!session || (caller !== session.holder && caller !== session.receiver)) return
  const { mediaId } = session
  // A pairing of role and outcome that neither branch names, such as a holder reporting
  // "delivered", counts as a failure.
  if (caller === session.holder && outcome === 'gone') {
    setStage(ctx, mediaId, caller, 'gone')
    endSession(ctx, session, { reason: 'gone' })
  } else if (caller === session.receiver && (outcome === 'delivered' || outcome === 'declined')) {
    // A declined item goes back to "tap", so it isn't offered again until the person asks.
    setStage(ctx, mediaId, caller, outcome === 'delivered' ? 'holds' : 'tap')
    endSession(ctx, session)
  } else fail(ctx, session)
  // Fills the place that the ended session has freed, before the states are sent.
  matchDevices(ctx)
  tellEveryone(ctx, mediaId)
}

export const directOnly: Domain = {
  features: { mediaDirect: true },
  frames: [
    on('media-direct-status-req', { mediaIds: listOf(id) }, answerStatus),
    on('media-direct-want', { mediaId: id }, want),
    on('media-direct-done', { roomId: id, outcome: oneOf('delivered', 'failed', 'gone', 'declined') }, done),
  ],
  greet(ctx, caller) {
    // The device's earlier connection may not have been noticed as dead yet.
    for (const session of sessions(ctx).values()) {
      // Compares logins, since the earlier connection is a different `Caller` of the same login.
      if ([session.holder, session.receiver].some(({ sessionId }) => sessionId === caller.sessionId))
        endSession(ctx, session, { reason: 'left' })
    }
    // A new connection gets its full number of retries again.
    for (const { mediaId } of stakesOf(ctx, caller.sessionId)) failures(ctx).delete(stakeKey(mediaId, caller.sessionId))
    matchDevices(ctx)
  },
  farewell(ctx, caller) {
    // Compares connections, not logins: when an old connection's end is noticed late, the sessions
    // of its successor must go on.
    const own = [...sessions(ctx).values()].filter(({ holder, receiver }) => caller === holder || caller === receiver)
    for (const session of own) endSession(ctx, session, { reason: 'left' })
    if (own.length > 0) matchDevices(ctx)
  },
  loginEnded(ctx, sessionId) {
    // Other stakes of the login are removed, since it can no longer receive anything.
    for (const { mediaId, stage } of stakesOf(ctx, sessionId)) {
      const key = stakeKey(mediaId, sessionId)
      // Its row stays, so that the sender still reads that the item arrived.
      if (stage === 'holds') updateRow(stakes(ctx), key, { stage: 'gone' })
      else if (stage !== 'gone') stakes(ctx).delete(key)
    }
  },
}
