// The items that this device has offered to serve, from the offer to the frame that says they are uploaded.
import { MAX_TIMER_MS } from '../../../../shared/clock.ts'
import type { WantedItem } from '../../../../shared/frames/index.ts'
import { WAITER_TIMEOUT_MS } from '../../../ground/chat/timing.ts'
import { createMemory } from '../sync/memory.ts'
import { type HolderDeps, type ReserveDone, type ReserveGrant, serve } from './serve.ts'

const RESERVE_DEFER_RETRY_MS = 30_000
const RESERVE_MEMORY_MS = 5 * 60_000
const MEMORY_MAX = 256

/**
 * With just an item it is an offer. `grant` makes it an upload to do, `running` marks the upload
 * in progress, and `done` is the frame that still has to be sent.
 */
interface ReserveHold {
  item: WantedItem
  grant?: ReserveGrant
  running?: boolean
  done?: ReserveDone
  stopExpiry?(): void
  stopRetry?(): void
}

/** `onRoom` is called when a hold has ended by itself. */
export function createHolds(deps: HolderDeps, onRoom: () => void) {
  const { send, clock } = deps
  const holds = new Map<string, ReserveHold>()
  const memory = <Value>() => createMemory<Value>(clock, MEMORY_MAX, RESERVE_MEMORY_MS)
  // These three outlive the holds: `verified` saves a second look at the copy, while `offered` and
  // `finished` let a late or repeated grant bring a hold back.
  const verified = memory<true>()
  const offered = memory<WantedItem>()
  const finished = memory<{ item: WantedItem; done: ReserveDone }>()

  // Compares the object, not just the id: after an await, the same id may belong to a newer hold.
  const isHeld = (hold: ReserveHold) => holds.get(hold.item.mediaId) === hold

  // Ends a hold without calling `onRoom`, for callers that fill the room themselves or want it
  // left empty.
  function release(hold: ReserveHold) {
    hold.stopExpiry?.()
    hold.stopRetry?.()
    holds.delete(hold.item.mediaId)
  }

  function end(hold: ReserveHold) {
    release(hold)
    onRoom()
  }

  function keep(hold: ReserveHold, forMs: number) {
    holds.set(hold.item.mediaId, hold)
    hold.stopExpiry?.()
    // Does nothing during an upload, so a running hold isn't ended under it. `run` therefore has
    // to set a new timer or end the hold afterwards.
    hold.stopExpiry = clock.after(Math.min(forMs, MAX_TIMER_MS), () => hold.running || end(hold))
  }

  const keepForGrant = (hold: ReserveHold, grant: ReserveGrant) =>
    keep(hold, Math.max(grant.expiresAt - clock.now(), WAITER_TIMEOUT_MS))

  /** Without a connection the hold keeps its frame for the next one. */
  async function deliver(hold: ReserveHold, done: ReserveDone) {
    // The wait can outlast the hold, and a newer grant can have cleared or replaced `done`; in
    // both cases this frame must not go out.
    if (!(await deps.whenLive()) || !isHeld(hold) || hold.done !== done) return
    send(done)
    finished.put(done.mediaId, { item: hold.item, done })
    end(hold)
  }

  function answerNo(hold: ReserveHold) {
    const { mediaId } = hold.item
    // Forgotten, so that a late grant can't revive the item and the next request looks at the copy
    // again.
    verified.delete(mediaId)
    offered.delete(mediaId)
    send({ type: 'media-have', mediaIds: [mediaId], has: false })
    end(hold)
  }

  async function run(hold: ReserveHold, grant: ReserveGrant) {
    hold.running = true
    hold.stopRetry?.()
    const outcome = await serve(deps, hold.item, grant, () => !isHeld(hold))
    hold.running = false
    if (!isHeld(hold)) return
    // A finished upload stays valid when its grant is repeated, as it is bound to the reserve id.
    // A deferred one is retried at once for any newer grant, even with the same id, since that may
    // bring another url or expiry.
    const isOutdated = outcome === 'defer' ? hold.grant !== grant : hold.grant?.reserveId !== grant.reserveId
    if (isOutdated) return proceed(hold)
    if (outcome === 'no') return answerNo(hold)
    if (outcome === 'defer') return defer(hold, grant)
    hold.done = outcome
    keepForGrant(hold, hold.grant ?? grant) // its timer may have run out during the upload
    proceed(hold)
  }

  // With a grant of 50 seconds, a failure at 0 is retried at 30. An expired grant ends the hold
  // without an answer, as the copy may still be there.
  function defer(hold: ReserveHold, { expiresAt }: ReserveGrant) {
    if (expiresAt <= clock.now()) end(hold)
    else hold.stopRetry = clock.after(RESERVE_DEFER_RETRY_MS, () => proceed(hold))
  }

  function proceed(hold: ReserveHold): void {
    // A finished frame goes first, so a new connection sends it without another upload. A grant
    // that arrives during an upload waits for `run` to pick it up.
    if (hold.done) void deliver(hold, hold.done)
    else if (hold.grant && !hold.running) void run(hold, hold.grant)
  }

  /** For a grant that is repeated after the upload, or that comes after the offer has timed out. */
  function revived({ mediaId, reserveId }: ReserveGrant): ReserveHold | undefined {
    const served = finished.get(mediaId)
    // A new hold that already has its `done`, so the old frame is sent again. Another reserve id
    // needs a fresh upload and falls through to the offered item.
    if (served?.done.reserveId === reserveId) return { ...served }
    const item = offered.get(mediaId)
    return item && { item }
  }

  return {
    verified,
    count: () => holds.size,
    has: (mediaId: string) => holds.has(mediaId),
    offer(item: WantedItem) {
      keep({ item }, WAITER_TIMEOUT_MS)
      offered.put(item.mediaId, item)
      send({ type: 'media-reserve-request', mediaId: item.mediaId })
    },
    /** Returns the item when it was offered and not yet granted. */
    withdraw(mediaId: string, forGood: boolean): WantedItem | undefined {
      const hold = holds.get(mediaId)
      if (!hold || hold.grant) return undefined
      // Not `end`: the holder first decides whether the item goes back into its queue.
      release(hold)
      if (forGood) offered.delete(mediaId)
      return hold.item
    },
    onGrant(grant: ReserveGrant) {
      const hold = holds.get(grant.mediaId) ?? revived(grant)
      if (!hold) return
      // An upload for another reserve is of no use to this one, so it has to be done again.
      if (hold.done?.reserveId !== grant.reserveId) hold.done = undefined
      hold.grant = grant
      keepForGrant(hold, grant)
      proceed(hold)
    },
    onAuthOk() {
      // Granted holds send their frame or go on uploading. Mere offers are dropped, because the
      // server asks again for what it still wants.
      for (const hold of [...holds.values()]) (hold.grant ? proceed : release)(hold)
    },
    reset() {
      // Uploads that are still running find their hold gone and drop their outcome.
      for (const hold of [...holds.values()]) release(hold)
      for (const kept of [verified, offered, finished]) kept.clear()
    },
  }
}
