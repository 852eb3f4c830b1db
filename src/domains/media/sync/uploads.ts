/*
 * Asks the server for leave to upload, through a promise chain that starts a request only when the
 * one before has ended. The answer comes separately, through `onGrant` or `onRefused`, and settles
 * the waiter with the same request id. `reset` gives up the request that waits and moves the
 * generation on, so those still queued end without being sent.
 */
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { MediaFace, UploadGrantResult } from '../transport/ports.ts'
import { createGeneration } from './generation.ts'
import type { MediaLink } from './link.ts'
import { createWaiters } from './waiters.ts'

const NO_REPLY: UploadGrantResult = { ok: false, reason: 'no-reply' }

/**
 * One request at a time, since not every server repeats the `requestId`. Where it does, a late answer is dropped: it
 * lists the devices of another conversation.
 */
export function createUploadGrants({ send, whenLive, clock }: MediaLink, holdsKey: () => boolean) {
  const waiters = createWaiters(clock, NO_REPLY)
  const signIn = createGeneration()
  let chain: Promise<unknown> = Promise.resolve()

  const ask: MediaFace['requestUpload'] = async (conversationRef, items, retention) => {
    if (!(await whenLive())) return { ok: false, reason: 'offline' }
    const requestId = crypto.randomUUID()
    const answer = waiters.wait(requestId)
    const wishes = { ...(retention && { retention }), ...(holdsKey() && { epochs: true }) }
    send({ type: 'media-upload-request', requestId, conversationRef, items, ...wishes })
    return answer
  }

  const requestUpload: MediaFace['requestUpload'] = (...request) => {
    const hasEnded = signIn.watch()
    // Checked when the request's turn comes, not when it is made, because a reset may happen while
    // it is queued.
    const run = () => (hasEnded() ? NO_REPLY : ask(...request))
    // `run` stands for both outcomes, so a request that rejects does not block those behind it.
    const result = chain.then(run, run)
    chain = result
    return result
  }

  function settle(requestId: string | undefined, result: UploadGrantResult) {
    // Without an id the answer goes to whoever waits, which the chain keeps to one request. An id
    // that has timed out matches no waiter, and nothing happens.
    for (const key of requestId === undefined ? waiters.keys() : [requestId]) waiters.settle(key, result)
  }

  return {
    requestUpload,
    onGrant: ({ type, requestId, items, ...keys }: ServerFrameOf<'media-upload-grant'>) =>
      settle(requestId, { ok: true, grants: items, ...keys }),
    onRefused: ({ type, requestId, ...refusal }: ServerFrameOf<'media-upload-refused'>) =>
      settle(requestId, { ok: false, reason: 'refused', refusal }),
    reset() {
      signIn.next()
      waiters.giveUpAll()
      // Requests of the next sign-in start at once and do not queue behind the old ones.
      chain = Promise.resolve()
    },
  }
}
