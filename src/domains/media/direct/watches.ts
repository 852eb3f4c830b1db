/*
 * Counts the viewers of each item and asks the server for the items' status in batches. Asks
 * gather in one set per conversation, so a repeated id is sent once, and a single timer of 0 ms
 * sends them in pages of `MEDIA_KEY_PAGE` ids at most.
 */
import type { Clock } from '../../../../shared/clock.ts'
import { MEDIA_KEY_PAGE } from '../../../../shared/limits.ts'
import type { Send } from '../../../ground/gateway/slice.ts'

/** The items on the screen. All that are asked for in one turn share their requests. */
export function createWatches(send: Send, clock: Clock) {
  const watched = new Map<string, { count: number; conversationRef: string }>()
  const pendingAsks = new Map<string, Set<string>>()
  let cancelFlush: (() => void) | undefined

  function dropAsks() {
    cancelFlush?.()
    cancelFlush = undefined
    pendingAsks.clear()
  }

  function flush() {
    for (const [conversationRef, asked] of pendingAsks) {
      for (const left = [...asked]; left.length > 0; ) {
        send({ type: 'media-direct-status-req', conversationRef, mediaIds: left.splice(0, MEDIA_KEY_PAGE) })
      }
    }
    // Also clears `cancelFlush`; while that is set, `ask` starts no new timer.
    dropAsks()
  }

  function ask(mediaId: string, conversationRef: string) {
    pendingAsks.set(conversationRef, (pendingAsks.get(conversationRef) ?? new Set<string>()).add(mediaId))
    cancelFlush ??= clock.after(0, flush)
  }

  return {
    dropAsks,
    has: (mediaId: string) => watched.has(mediaId),
    add(mediaId: string, conversationRef: string, hasAnswer: boolean) {
      const watch = watched.get(mediaId) ?? { count: 0, conversationRef }
      if (watch.count === 0 || !hasAnswer) ask(mediaId, conversationRef)
      watched.set(mediaId, Object.assign(watch, { count: watch.count + 1, conversationRef }))
      // All viewers of an item share this one counter object, so each returned function must run
      // just once.
      return () => void (--watch.count === 0 && watched.delete(mediaId))
    },
    askAgain() {
      for (const [mediaId, { conversationRef }] of watched) ask(mediaId, conversationRef)
    },
  }
}
