import type { Clock } from '../../../shared/clock.ts'
import { requestStillPending } from '../../ground/chat/timing.ts'

/** How long a request for a roster, or for all of a community's overrides, counts as pending. */
const ROSTER_REQUEST_WINDOW_MS = 3000
/** How long a peek counts as pending, and how long screens wait for its answer. */
export const PEEK_TIMEOUT_MS = 8000

/** Keeps several screens that need the same answer from each asking for it. */
function createPendingAsks(clock: Clock, windowMs: number) {
  const askedAt = new Map<string, number>()
  return {
    isPending: (key: string) => requestStillPending(askedAt.get(key), clock.monotonic(), windowMs),
    isUnanswered: (key: string) => askedAt.has(key),
    note: (key: string) => void askedAt.set(key, clock.monotonic()),
    forget: (key: string) => void askedAt.delete(key),
    clear: () => askedAt.clear(),
  }
}

export function createAsks(clock: Clock) {
  const rosters = createPendingAsks(clock, ROSTER_REQUEST_WINDOW_MS)
  const overrides = createPendingAsks(clock, ROSTER_REQUEST_WINDOW_MS)
  const peeks = createPendingAsks(clock, PEEK_TIMEOUT_MS)
  /** The communities whose roster was loaded before the last reconnect. */
  const staleRosters = new Set<string>()
  /** The channels whose overrides were. */
  const staleOverrides = new Set<string>()

  return {
    rosters,
    overrides,
    peeks,
    staleRosters,
    staleOverrides,
    /** Whether this connection has listed the communities. */
    isListed: false,
    forgetCommunity(communityId: string) {
      rosters.forget(communityId)
      overrides.forget(communityId)
      staleRosters.delete(communityId)
    },
    clear() {
      for (const held of [rosters, overrides, peeks, staleRosters, staleOverrides]) held.clear()
      this.isListed = false
    },
  }
}

export type Asks = ReturnType<typeof createAsks>
