/*
 * Loads the sources and the sounds side by side, so that neither waits for the other or fails with
 * it. Both write into one state object.
 */
import { useEffect, useState } from 'react'
import type { AudioApp, ScreenSource } from '../../../../bridge/records.ts'

export interface Offers {
  /** Null while loading, and empty after a failure. */
  sources: readonly ScreenSource[] | null
  error: string | null
  /** Null until it is known. */
  soundAvailable: boolean | null
  apps: readonly AudioApp[]
}

/** What this computer has to share, read once. */
export function useOffers(): Offers {
  const [offers, setOffers] = useState<Offers>({ sources: null, error: null, soundAvailable: null, apps: [] })
  useEffect(() => {
    const bridge = window.palvorin
    // Merges into the state held at that moment, since the two loads finish in either order and
    // must not undo each other.
    const learn = (changes: Partial<Offers>) => setOffers((held) => ({ ...held, ...changes }))

    async function loadSources() {
      try {
        // Without a bridge this ends as an empty list with no error.
        learn({ sources: (await bridge?.getScreenSources()) ?? [] })
      } catch (error) {
        learn({ sources: [], error: (error instanceof Error && error.message) || 'Failed to list sources' })
      }
    }

    async function loadSounds() {
      try {
        const soundAvailable = (await bridge?.audioCaptureAvailable()) ?? false
        learn({ soundAvailable })
        if (soundAvailable) learn({ apps: (await bridge?.listAudioApps()) ?? [] })
      } catch (error) {
        console.warn('[media] could not list the sounds to share', error)
        // If only the listing of apps failed, `soundAvailable` is already true and stays so.
        // Otherwise it becomes false, which ends the loading state.
        setOffers((held) => ({ ...held, soundAvailable: held.soundAvailable ?? false }))
      }
    }

    void loadSources()
    void loadSounds()
  }, [])
  return offers
}
