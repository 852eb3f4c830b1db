// Which devices have a Direct-only item, which should get it, and what each of them is told.
import type { MediaDirectState } from '../../shared/frames/index.ts'
import { MOBILE_DIRECT_RECEIVE_MAX_BYTES } from '../../shared/limits.ts'
import { MEDIA_DIRECT } from '../../shared/media/retention.ts'
import type { Context } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, transientTable } from '../store/table.ts'
import { type Reached, reach, readersAt, seatInThread } from './access.ts'
import type { Item } from './items.ts'

/** One device and one item. "tap": it takes the item only when its person asks. "gone": it had the item once. */
type Stake = Frozen<{
  mediaId: string
  sessionId: string
  /**
   * Kept in the row because a stake marked "gone" outlives its login, and `deliveryOf` still has
   * to know whose device it was.
   */
  userId: string
  /**
   * A stake begins as "holds" on the sending device and as "tap" or "offered" elsewhere. Asking
   * makes it "requested", delivery "holds", and declining puts it back to "tap".
   */
  stage: 'tap' | 'offered' | 'requested' | 'holds' | 'gone'
}>

export interface Session {
  roomId: string
  mediaId: string
  /**
   * Both are connections, not just logins: `done` and `farewell` compare them by identity.
   */
  holder: Caller
  receiver: Caller
}

/**
 * The waits after the first, second and third failure. After the fourth there is none, and the
 * device has to ask again.
 */
export const RETRY_DELAYS_MS = [2000, 10_000, 60_000]

export const stakeKey = (mediaId: string, sessionId: string): string => `${mediaId}/${sessionId}`

/**
 * Stored, so who has or wants an item survives a restart, while sessions and failures are lost
 * with their connections.
 */
export const stakes = storedTable<Stake>('direct-stakes')
export const stakesIn = groupIndex(stakes, ({ mediaId }) => mediaId)
export const stakesOf = groupIndex(stakes, ({ sessionId }) => sessionId)
/** By room. */
export const sessions = transientTable<Session>()
/** By the key of the receiver's stake, since its connection began. */
export const failures = transientTable<{ count: number; retryAt: number }>()

export const setStage = (
  ctx: Context,
  mediaId: string,
  { sessionId, userId }: Pick<Caller, 'sessionId' | 'userId'>,
  stage: Stake['stage'],
): void => stakes(ctx).set(stakeKey(mediaId, sessionId), { mediaId, sessionId, userId, stage })

export const receivesOf = (ctx: Context, sessionId: string): Session[] =>
  [...sessions(ctx).values()].filter(({ receiver }) => receiver.sessionId === sessionId)

/**
 * Includes holders that aren't connected, but not those who may no longer read the conversation.
 */
export const holdersOf = (ctx: Context, { mediaId, threadKey }: Item): Stake[] =>
  stakesIn(ctx, mediaId).filter(({ stage, userId }) => stage === 'holds' && seatInThread(ctx, userId, threadKey))

/**
 * Refusals pass through unchanged, and an item of another tier looks like one that isn't allowed.
 */
export function reachDirect(ctx: Context, userId: string, mediaId: string): ReturnType<typeof reach> {
  const reached = reach(ctx, userId, mediaId)
  return typeof reached === 'string' || reached.item.tier === MEDIA_DIRECT ? reached : 'not-allowed'
}

export function stateOf(ctx: Context, { sessionId, platform }: Caller, item: Item): MediaDirectState {
  const key = stakeKey(item.mediaId, sessionId)
  const stage = stakes(ctx).get(key)?.stage
  // The order of these checks matters: a device that holds the item reports that even when no one
  // else could serve it, and a running session counts before the size limit.
  if (stage === 'holds') return 'delivered'
  if (receivesOf(ctx, sessionId).some(({ mediaId }) => mediaId === item.mediaId)) return 'sending'
  // An offline holder still counts, so the item is "unservable" only when no holder is left, not
  // while one is away.
  if (holdersOf(ctx, item).length === 0) return 'unservable'
  if (platform !== 'desktop' && item.bytes > MOBILE_DIRECT_RECEIVE_MAX_BYTES) return 'phone-too-large'
  if (stage !== 'offered' && stage !== 'requested') return 'tap'
  // Failures one to three leave it "waiting" for the next attempt; the fourth makes the count 4,
  // above the three delays, and gives "retry".
  return (failures(ctx).get(key)?.count ?? 0) > RETRY_DELAYS_MS.length ? 'retry' : 'waiting'
}

function deliveryOf(ctx: Context, { item, seat }: Reached) {
  // "gone" counts as well, since the item did arrive once. One device is enough for its user to
  // count as served.
  const served = stakesIn(ctx, item.mediaId).filter(({ stage }) => stage === 'holds' || stage === 'gone')
  return readersAt(ctx, seat)
    .filter((userId) => userId !== item.senderId)
    .map((userId) => ({ userId, delivered: served.some((stake) => stake.userId === userId) }))
}

/** Only the sender learns who has the item. */
export function tellState(ctx: Context, caller: Caller, mediaId: string): void {
  const reached = reachDirect(ctx, caller.userId, mediaId)
  if (typeof reached === 'string') {
    caller.send({ type: 'media-direct-state', mediaId, state: reached })
    return
  }
  const delivery = caller.userId === reached.item.senderId ? deliveryOf(ctx, reached) : undefined
  caller.send({ type: 'media-direct-state', mediaId, state: stateOf(ctx, caller, reached.item), delivery })
}
