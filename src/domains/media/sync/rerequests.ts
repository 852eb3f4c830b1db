/*
 * Sends two kinds of frame about stored items and holds back repeats of both. Callers who ask for
 * the same item share one frame and its answer, while a reported copy is not reported again as
 * long as its id is remembered. An incoming state first settles the waiters and then goes to the
 * listeners, even if nobody waited. `reset` has to run for each new connection, or marks and waits
 * from the old one would suppress frames that the new one needs.
 */
import type { MediaRequestState, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { createListeners } from '../transport/listeners.ts'
import type { MediaLink } from './link.ts'
import { createMemory } from './memory.ts'
import { createWaiters } from './waiters.ts'

const REPORTED_BAD_MAX = 64

/** Asking for an expired item, and reporting a copy that was served wrong. */
export function createRerequests({ send, whenLive, clock }: MediaLink) {
  const waiters = createWaiters<MediaRequestState>(clock, 'retry')
  const listeners = createListeners<[string, MediaRequestState]>('[media] request listener failed:')
  const reportedBad = createMemory<true>(clock, REPORTED_BAD_MAX)

  async function requestMedia(conversationRef: string, messageId: string, mediaId: string): Promise<MediaRequestState> {
    if (!(await whenLive())) return 'retry'
    // Must be read before `wait` adds this caller, after which it would be true for everyone. With
    // no `await` in between, only the first of several callers sends.
    const isAsked = waiters.has(mediaId)
    const answer = waiters.wait(mediaId)
    if (!isAsked) send({ type: 'media-rerequest', conversationRef, messageId, mediaId })
    return answer
  }

  function reportBadReserve(mediaId: string) {
    // Only the newest 64 ids are remembered, so a copy pushed out by later ones can be reported
    // again.
    if (reportedBad.get(mediaId)) return
    reportedBad.put(mediaId, true)
    send({ type: 'media-reserve-bad', mediaId })
  }

  return {
    actions: { requestMedia, reportBadReserve, onRequestState: listeners.subscribe },
    onState({ mediaId, state }: ServerFrameOf<'media-request-state'>) {
      waiters.settle(mediaId, state)
      listeners.notify(mediaId, state)
    },
    /** Neither frame outlives its connection. */
    reset() {
      waiters.giveUpAll()
      reportedBad.clear()
    },
  }
}
