/*
 * Loads full message texts into a cache and lets callers wait for them. `request` marks the entry,
 * waits for a live connection and sends; an answer, a refusal, a time-out, a deletion or a seeded
 * text then ends the fetch through `finish`. The cache holds what is known, while `running` holds
 * the timers and waiters of what is still under way, so each ending has to update both.
 */
import type { Clock } from '../../../shared/clock.ts'
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import {
  EMPTY_LONG_TEXT,
  evicted,
  failed,
  fullTextOf,
  needsRequest,
  received,
  requested,
  seeded,
} from '../../ground/chat/long-text.ts'
import type { GatewayChannel } from '../../ground/gateway/channel.ts'
import { createStore } from '../../ground/state/store.ts'

export type FetchLink = Pick<GatewayChannel, 'send' | 'awaitLive'>

/** There is one for each entry of the cache that is loading. */
interface Fetch {
  ref: string
  retries: number
  /**
   * They get null when the fetch ends without a text.
   */
  waiters: ((body: string | null) => void)[]
  /** Of the answer's time-out, or of a retry's delay. */
  cancelTimer?: () => void
}

const LIVE_WAIT_MS = 3000 // the request is never queued
const FETCH_TIMEOUT_MS = 15_000
const MAX_AUTO_RETRIES = 2
const RETRY_DELAY_MS = 1000

/** Fills the cache of full texts, with one request at a time for each message. */
export function createFetches(link: () => FetchLink, clock: Clock) {
  const cache = createStore(EMPTY_LONG_TEXT)
  const running = new Map<string, Fetch>()

  // Does nothing if no fetch is running. Code awaiting a waiter's promise resumes only after the
  // current code is done, so it sees the cache that the caller sets next.
  function finish(messageId: string, body: string | null) {
    const fetch = running.get(messageId)
    running.delete(messageId)
    fetch?.cancelTimer?.()
    for (const resolve of fetch?.waiters ?? []) resolve(body)
  }

  function fail(messageId: string) {
    finish(messageId, null)
    cache.set(failed(cache.get(), messageId))
  }

  function restartTimer(fetch: Fetch, ms: number, run: () => void) {
    fetch.cancelTimer?.()
    fetch.cancelTimer = clock.after(ms, run)
  }

  function ask(messageId: string, fetch: Fetch) {
    // Also covers a send that didn't go out, since its result isn't looked at: the fetch then
    // fails after 15 seconds.
    restartTimer(fetch, FETCH_TIMEOUT_MS, () => fail(messageId))
    link().send({ type: 'message-full-req', ref: fetch.ref, messageId })
  }

  async function askWhenLive(messageId: string, fetch: Fetch) {
    const isLive = await link().awaitLive(LIVE_WAIT_MS)
    // The fetch may have ended during the wait, and another may have begun for the same message.
    // Comparing the object and not just the id tells them apart.
    if (running.get(messageId) !== fetch) return
    if (isLive) ask(messageId, fetch)
    else fail(messageId)
  }

  function request(ref: string, messageId: string, editedAt?: number) {
    if (!needsRequest(cache.get(), messageId, editedAt)) return
    const fetch: Fetch = { ref, retries: 0, waiters: [] }
    // Must come before the function returns, since `fetchFull` looks the fetch up right afterwards
    // to add its waiter.
    running.set(messageId, fetch)
    cache.set(requested(cache.get(), ref, messageId, editedAt))
    void askWhenLive(messageId, fetch)
  }

  return {
    cache,
    request,

    fetchFull(ref: string, messageId: string, editedAt?: number): Promise<string | null> {
      request(ref, messageId, editedAt)
      const fetch = running.get(messageId)
      // Without a running fetch there is nothing to wait for, so the cache answers at once.
      if (!fetch) return Promise.resolve(fullTextOf(cache.get(), messageId, editedAt))
      return new Promise((resolve) => fetch.waiters.push(resolve))
    },

    seed(ref: string, messageId: string, editedAt: number, body: string) {
      const awaitedVersion = cache.get().entries[messageId]?.editedAt ?? 0
      // Waiters must not get a text older than the one they asked for. If version 200 is awaited,
      // a seed of 150 gives them null, and one of 200 or later gives them its body.
      finish(messageId, editedAt >= awaitedVersion ? body : null)
      cache.set(seeded(cache.get(), ref, messageId, editedAt, body))
    },

    onAnswer(answer: ServerFrameOf<'message-full'>) {
      finish(answer.messageId, answer.body)
      cache.set(received(cache.get(), answer))
    },

    onUnavailable({ messageId, reason, retryAfterMs = RETRY_DELAY_MS }: ServerFrameOf<'message-full-unavailable'>) {
      const fetch = running.get(messageId)
      if (!fetch) return
      // Allows two retries, so three requests in all: the third `retry` answer finds `retries` at
      // 2 and fails.
      if (reason !== 'retry' || fetch.retries >= MAX_AUTO_RETRIES) return fail(messageId)
      fetch.retries += 1
      // The delay takes the place of the time-out, and `ask` starts a full time-out again.
      restartTimer(fetch, retryAfterMs, () => ask(messageId, fetch))
    },

    onDeleted(messageId: string) {
      finish(messageId, null)
      cache.set(evicted(cache.get(), messageId))
    },

    reset() {
      // Settles the waiters with null, so that no promise stays pending after the reset.
      for (const messageId of [...running.keys()]) finish(messageId, null)
      cache.set(EMPTY_LONG_TEXT)
    },
  }
}
