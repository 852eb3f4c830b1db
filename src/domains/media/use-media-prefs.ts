/*
 * Gives components the stored media preferences with a setter for each, and starts the clean-up of
 * old media when the component mounts.
 */
import { useEffect, useMemo } from 'react'
import { DAY_MS } from '../../../shared/days.ts'
import { loadMediaPrefs, type MediaRetentionPick, saveMediaPrefs, useStored } from '../../ground/prefs/index.ts'

export type MediaPrefsApi = ReturnType<typeof useMediaPrefs>

export function useMediaPrefs() {
  const [prefs, change] = useStored(loadMediaPrefs, saveMediaPrefs)

  // Once for each start: a changed limit deletes nothing while the person is still choosing.
  useEffect(() => {
    // Read from storage rather than from `prefs`, so the effect needs no dependency that would run
    // it again. At 0 days nothing is cleaned up, and without `window.palvorin` the whole chain is
    // skipped.
    const days = loadMediaPrefs().autoCleanupDays
    if (days > 0) window.palvorin?.media.cleanup(days * DAY_MS).catch((e) => console.warn('[media] clean-up failed', e))
  }, [])

  return useMemo(
    () => ({
      prefs,
      setAutoDownload: (autoDownloadFromFriends: boolean) => change({ autoDownloadFromFriends }),
      setAutoCleanupDays: (autoCleanupDays: number) => change({ autoCleanupDays }),
      setDefaultRetention: (defaultRetention: MediaRetentionPick) => change({ defaultRetention }),
    }),
    [prefs, change],
  )
}
