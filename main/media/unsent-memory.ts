import type { Clock } from '../../shared/clock.ts'

const RECENTLY_UNSENT_MS = 15 * 60_000
const RECENTLY_UNSENT_MAX = 2000
const UNSENT_THIS_RUN_MAX = 5000

export type UnsentMemory = ReturnType<typeof createUnsentMemory>

function keepNewest(memory: Map<string, number> | Set<string>, max: number) {
  const [oldest] = memory.keys()
  if (oldest !== undefined && memory.size > max) memory.delete(oldest)
}

/** The items whose message was unsent, so that a late write can't bring one back. */
export function createUnsentMemory(clock: Clock) {
  const recentlyUnsent = new Map<string, number>()
  const unsentThisRun = new Set<string>()

  const wasRecentlyUnsent = (mediaId: string) =>
    clock.now() - (recentlyUnsent.get(mediaId) ?? Number.NEGATIVE_INFINITY) < RECENTLY_UNSENT_MS

  return {
    noteUnsent(mediaId: string): void {
      recentlyUnsent.delete(mediaId)
      keepNewest(recentlyUnsent.set(mediaId, clock.now()), RECENTLY_UNSENT_MAX)
      keepNewest(unsentThisRun.add(mediaId), UNSENT_THIS_RUN_MAX)
    },
    wasRecentlyUnsent,
    /** For streamed writes, which can last much longer. */
    wasUnsentThisRun: (mediaId: string): boolean => unsentThisRun.has(mediaId) || wasRecentlyUnsent(mediaId),
  }
}
