import type { Clock } from '../../../shared/clock.ts'
import { patched, withKey, without } from '../state/records.ts'
import type { Store } from '../state/store.ts'
import type { Threads } from './threads.ts'
import { pageRequestBlocks } from './timing.ts'

/** Which page a history request asks for; none means the newest. */
export type PageCursor = { before: number; beforeId: string } | { aroundId: string }

export interface Paging {
  /** Asks for the newest page. */
  requestHistory(key: string): void
  /** Does nothing while an older page is awaited, or when there is none. */
  loadOlderHistory(key: string): void
  /** Carries a jumped window on towards the present. Does nothing while a window is awaited. */
  loadNewerHistory(key: string): void
  /** Asks for a window of history around a message. */
  jumpToMessage(key: string, messageId: string): void
  cancelJump(key: string): void
  returnToPresent(key: string): void
  /** Tells the thread to scroll to a message; the thread then calls `clearJumpTarget`. */
  landOnMessage(key: string, messageId: string): void
  clearJumpTarget(key: string): void
}

/** How a reader moves through history. What is asked for is noted, so that only awaited pages are merged. */
export function createPaging(
  threads: Store<Threads>,
  clock: Clock,
  requestPage: (key: string, cursor?: PageCursor) => void,
): Paging {
  const note = (changes: Partial<Threads>) => threads.set(patched(threads.get(), changes))
  const cancelJump = (key: string) => note({ jumps: without(threads.get().jumps, key) })

  return {
    requestHistory: (key) => requestPage(key),
    loadOlderHistory(key) {
      const { messages, hasMore, olderRequests } = threads.get()
      const oldest = messages[key]?.[0]
      if (!oldest || !hasMore[key] || pageRequestBlocks(olderRequests[key], clock.monotonic())) return
      note({ olderRequests: withKey(olderRequests, key, { before: oldest.ts, at: clock.monotonic() }) })
      requestPage(key, { before: oldest.ts, beforeId: oldest.id })
    },
    // The server has no page "after": the one around the newest message held does as well.
    loadNewerHistory(key) {
      const { messages, hasMoreNewer, jumps } = threads.get()
      const newest = messages[key]?.at(-1)
      if (!newest || !hasMoreNewer[key] || pageRequestBlocks(jumps[key], clock.monotonic())) return
      note({ jumps: withKey(jumps, key, { id: newest.id, at: clock.monotonic(), onward: true }) })
      requestPage(key, { aroundId: newest.id })
    },
    jumpToMessage(key, messageId) {
      note({ jumps: withKey(threads.get().jumps, key, { id: messageId, at: clock.monotonic() }) })
      requestPage(key, { aroundId: messageId })
    },
    cancelJump,
    returnToPresent(key) {
      cancelJump(key)
      requestPage(key)
    },
    landOnMessage: (key, messageId) => note({ jumpTarget: withKey(threads.get().jumpTarget, key, messageId) }),
    clearJumpTarget: (key) => note({ jumpTarget: without(threads.get().jumpTarget, key) }),
  }
}
