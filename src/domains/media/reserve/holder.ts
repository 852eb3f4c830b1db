// When someone asks for a picture that has expired on the server, the devices that still hold it serve it again.
import type { ServerFrameOf, WantedItem } from '../../../../shared/frames/index.ts'
import { createHolds } from './holds.ts'
import { type HolderDeps, lookUp, mayServe } from './serve.ts'

const MEDIA_RESERVE_MAX_CONCURRENT = 2
const RESERVE_BUSY_RETRY_MS = 5000
const RESERVE_BUSY_RETRIES = 3

export function createReserveHolder(deps: HolderDeps) {
  // `pump` is hoisted, so it can be passed before `queue` exists; `createHolds` doesn't call it
  // while it is being set up.
  const holds = createHolds(deps, pump)
  /** Waiting for a free hold, oldest first. */
  const queue = new Map<string, WantedItem>()
  const busyCounts = new Map<string, number>()
  let stopBusyTimer: (() => void) | undefined

  // Must run whenever a hold may have become free, or queued items stay where they are. A late
  // grant can bring back a hold beyond the limit, hence `>=`.
  function pump() {
    for (const [mediaId, item] of queue) {
      if (holds.count() >= MEDIA_RESERVE_MAX_CONCURRENT) return
      queue.delete(mediaId)
      // A grant may have revived the hold while its item was queued; then no second offer goes
      // out.
      if (!holds.has(mediaId)) holds.offer(item)
    }
  }

  async function onWanted(items: readonly WantedItem[]) {
    const isStale = deps.keys.watchConnection()
    const missing: string[] = []
    for (const item of items) {
      const { mediaId } = item
      if (holds.has(mediaId) || queue.has(mediaId)) continue
      const isServable = mayServe(deps, item)
      const mustLook = isServable && !holds.verified.get(mediaId)
      // True, false or "defer". A deferred item is neither queued nor reported, so the server
      // isn't told that a copy is gone when it just couldn't be read.
      const found = mustLook ? await lookUp(deps, item) : isServable
      // Drops the rest of the batch along with the refusals gathered so far.
      if (isStale()) return
      if (found === false) missing.push(mediaId)
      if (found === true) {
        if (mustLook) holds.verified.put(mediaId, true)
        queue.set(mediaId, item)
        // Inside the loop, so that the first picture is offered while later ones are still being
        // looked up.
        pump()
      }
    }
    if (missing.length > 0) deps.send({ type: 'media-have', mediaIds: missing, has: false })
  }

  function onRefused(mediaId: string, isBusy: boolean) {
    const item = holds.withdraw(mediaId, !isBusy)
    if (!item) return
    const refusals = (busyCounts.get(mediaId) ?? 0) + 1
    // With three retries, refusals 1 to 3 put the item back in the queue and the fourth drops it.
    // Its hold is free by now, so another item may take it.
    if (!isBusy || refusals > RESERVE_BUSY_RETRIES) return pump()
    busyCounts.set(mediaId, refusals)
    queue.set(mediaId, item)
    // One timer serves all items refused as busy: one that joins during the wait goes out with the
    // first.
    stopBusyTimer ??= deps.clock.after(RESERVE_BUSY_RETRY_MS, () => {
      stopBusyTimer = undefined
      pump()
    })
  }

  /** The server repeats to each new connection what it still wants. */
  function forgetWanted() {
    queue.clear()
    busyCounts.clear()
    stopBusyTimer?.()
    stopBusyTimer = undefined
  }

  return {
    handle(frame: ServerFrameOf<'media-wanted' | 'media-reserve-grant' | 'media-reserve-refused'>) {
      if (frame.type === 'media-wanted') void onWanted(frame.items)
      else if (frame.type === 'media-reserve-grant') holds.onGrant(frame)
      else onRefused(frame.mediaId, frame.reason === 'busy')
    },
    onAuthOk() {
      forgetWanted()
      holds.onAuthOk()
    },
    reset() {
      forgetWanted()
      holds.reset()
    },
  }
}
