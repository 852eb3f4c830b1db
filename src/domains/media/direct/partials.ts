import { systemClock } from '../../../../shared/clock.ts'
import { createMemory } from '../sync/memory.ts'
import { type MediaStore, tidily } from '../transport/store.ts'

const MAX_KEPT_ENTRIES = 500

export type Partials = ReturnType<typeof createPartials>

/** The interrupted receives that the store keeps. None is resumed or removed while its last bytes are being written. */
export function createPartials(store: MediaStore) {
  const fractions = createMemory<number>(systemClock, MAX_KEPT_ENTRIES)
  const keeping = new Map<string, Promise<unknown>>()
  const whenKept = async (mediaId: string) => void (await keeping.get(mediaId))

  return {
    fractions,
    whenKept,
    noteKeeping(mediaId: string, step: Promise<unknown>) {
      const ended: Promise<unknown> = tidily(step).then(() => keeping.get(mediaId) === ended && keeping.delete(mediaId))
      keeping.set(mediaId, ended)
    },
    discard(mediaId: string) {
      fractions.delete(mediaId)
      void tidily(whenKept(mediaId).then(() => store.partialDiscard(mediaId)))
    },
    clear() {
      fractions.clear()
      void tidily(Promise.all(keeping.values()).then(() => store.partialClear()))
    },
  }
}
