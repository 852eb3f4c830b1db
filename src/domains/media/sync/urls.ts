import type { MediaUrlResult } from '../transport/ports.ts'
import type { MediaLink } from './link.ts'
import { createMemory } from './memory.ts'
import { createWaiters } from './waiters.ts'

const LATE_URL_CACHE_MAX = 64
const LATE_URL_MIN_REMAINING_MS = 30_000
const ASKED_IDS_MAX = 4 * LATE_URL_CACHE_MAX

const RETRY: MediaUrlResult = { ok: false, reason: 'retry' }

/** The addresses and keys of downloads. */
export function createDownloadUrls({ send, whenLive, clock }: MediaLink) {
  const waiters = createWaiters(clock, RETRY)
  const asked = createMemory<true>(clock, ASKED_IDS_MAX)
  /** Answers that came when nobody waited any more, as after a reconnection. */
  const late = createMemory<MediaUrlResult>(clock, LATE_URL_CACHE_MAX)

  async function requestUrl(mediaId: string): Promise<MediaUrlResult> {
    const kept = late.get(mediaId)
    late.delete(mediaId)
    if (kept?.ok && kept.expiresAt - clock.now() >= LATE_URL_MIN_REMAINING_MS) return kept
    if (!(await whenLive())) return RETRY
    const answer = waiters.waitAlone(mediaId)
    asked.put(mediaId, true)
    send({ type: 'media-fetch', mediaId })
    return answer
  }

  return {
    requestUrl,
    /** For work in the background, which must not take the answer from a view that waits for it. */
    joinOrRequestUrl: (mediaId: string) => (waiters.has(mediaId) ? waiters.wait(mediaId) : requestUrl(mediaId)),
    deliver(mediaId: string, result: MediaUrlResult) {
      if (waiters.has(mediaId)) waiters.settle(mediaId, result)
      else if (result.ok && asked.get(mediaId)) late.put(mediaId, result)
    },
    reset() {
      waiters.giveUpAll()
      asked.clear()
      late.clear()
    },
  }
}
