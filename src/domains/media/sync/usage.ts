/*
 * Asks for the list of stored items and removes items from it, with the same `media-usage` frame
 * answering both. Waiters are kept under the id to be removed, or under `NO_REMOVAL` for a plain
 * request. An arriving usage settles those whose item is gone and then goes to the listeners,
 * asked for or not.
 */
import type { ClientFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { createListeners } from '../transport/listeners.ts'
import type { MediaUsage } from '../transport/ports.ts'
import type { MediaLink } from './link.ts'
import { createWaiters } from './waiters.ts'

/** No item has this id, so every usage answers those who wait under it. */
const NO_REMOVAL = ''

/** What the person keeps on the server. */
export function createServerUsage({ send, whenLive, clock }: MediaLink) {
  const waiters = createWaiters<MediaUsage | null>(clock, null)
  const listeners = createListeners<[MediaUsage]>('[media] usage listener failed:')

  async function askUsage(removing: string, frame: ClientFrame) {
    if (!(await whenLive())) return null
    // Several callers may wait under one key. Each sends its own frame, but the first fitting
    // usage answers them all.
    const answer = waiters.wait(removing)
    send(frame)
    return answer
  }

  return {
    actions: {
      requestUsage: () => askUsage(NO_REMOVAL, { type: 'media-usage-req' }),
      removeServerCopy: (mediaId: string) => askUsage(mediaId, { type: 'media-remove-server-copy', mediaId }),
      onUsage: listeners.subscribe,
    },
    onUsage({ type, ...usage }: ServerFrameOf<'media-usage'>) {
      // If the usage lists only `a`, a removal of `b` is answered and one of `a` waits on, unless
      // `removed` names `a`.
      const isGone = (id: string) => usage.removed === id || !usage.items.some(({ mediaId }) => mediaId === id)
      for (const removing of waiters.keys().filter(isGone)) waiters.settle(removing, usage)
      listeners.notify(usage)
    },
    reset: waiters.giveUpAll,
  }
}
