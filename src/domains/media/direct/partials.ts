import { systemClock } from '../../../../shared/clock.ts'
import { createMemory } from '../sync/memory.ts'
import { type MediaStore, tidily } from '../transport/store.ts'

const MAX_KEPT_ENTRIES = 500

export type Partials = ReturnType<typeof createPartials>

/**
 * The interrupted receives that the store keeps. While the last bytes of an item are being written, to keep or to file
 * it, it is neither received again nor removed.
 */
export function createPartials(store: MediaStore) {
  const fractions = createMemory<number>(systemClock, MAX_KEPT_ENTRIES)
  const settling = new Map<string, Promise<unknown>>()
  const whenSettled = async (mediaId: string) => void (await settling.get(mediaId))

  return {
    fractions,
    whenSettled,
    noteSettling(mediaId: string, step: Promise<unknown>) {
      const ended: Promise<unknown> = tidily(step).then(
        () => settling.get(mediaId) === ended && settling.delete(mediaId),
      )
      settling.set(mediaId, ended)
    },
    discard(mediaId: string) {
      fractions.delete(mediaId)
      void tidily(whenSettled(mediaId).then(() => store.partialDiscard(mediaId)))
    },
    clear() {
      fractions.clear()
      void tidily(Promise.all(settling.values()).then(() => store.partialClear()))
    },
  }
}
