import { useEffect, useState } from 'react'
import type { AudioApp, ScreenSource } from '../../../../bridge/records.ts'

export interface Offers {
  /** Null while loading, and empty after a failure. */
  sources: readonly ScreenSource[] | null
  error: string | null
  soundAvailable: boolean
  apps: readonly AudioApp[]
}

/** What this computer has to share, read once. */
export function useOffers(): Offers {
  const [offers, setOffers] = useState<Offers>({ sources: null, error: null, soundAvailable: false, apps: [] })
  useEffect(() => {
    const bridge = window.palvorin
    const learn = (changes: Partial<Offers>) => setOffers((held) => ({ ...held, ...changes }))

    async function loadSources() {
      try {
        learn({ sources: (await bridge?.getScreenSources()) ?? [] })
      } catch (error) {
        learn({ sources: [], error: (error instanceof Error && error.message) || 'Failed to list sources' })
      }
    }

    async function loadSounds() {
      if (!(await bridge?.audioCaptureAvailable())) return
      learn({ soundAvailable: true })
      learn({ apps: (await bridge?.listAudioApps()) ?? [] })
    }

    void loadSources()
    loadSounds().catch((error) => console.warn('[media] could not list the sounds to share', error))
  }, [])
  return offers
}
