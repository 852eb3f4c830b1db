/*
 * Shows how much media this device stores, split into downloads and the person's own sent items,
 * with a button to clear each. `useStoreUsage` reads the tallies through `window.palvorin` on
 * mount, on Refresh and after a clear, and both rows draw from that one result. Items of unknown
 * origin are counted as downloads. Their number also decides whether clearing downloads needs a
 * question first.
 */
import { useCallback, useEffect, useState } from 'react'
import type { MediaOrigin, MediaTally } from '../../../../../bridge/records.ts'
import { formatBytes, notifyDirectPartialsCleared } from '../../../../domains/media/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../../ground/ui/feedback/index.ts'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { DOWNLOADED_LABEL, SENT_LABEL } from '../../entries/images.ts'

/** `unsorted` was saved before the store told the two origins apart, and is cleared with the downloads. */
type StoreUsage = Record<MediaOrigin | 'unsorted', MediaTally>

const images = (count: number) => `${count} ${count === 1 ? 'image' : 'images'}`

/**
 * Null means that there is no tally to show, which is different from a tally of zero, where the
 * row's own `empty` text is used. Four items of 1024 bytes each read "4 KB in 4 images on this
 * device."
 */
function usageHint(tally: MediaTally | null, empty: string): string {
  if (!tally) return 'Checking this device…'
  if (tally.count === 0) return empty
  return `${formatBytes(tally.bytes)} in ${images(tally.count)} on this device. Clearing takes files, videos and notes too.`
}

/**
 * Clearing `received` takes the unsorted items too, so the row has to count both. One received and
 * three unsorted items give a count of 4.
 */
const downloadsOf = ({ received, unsorted }: StoreUsage): MediaTally => ({
  count: received.count + unsorted.count,
  bytes: received.bytes + unsorted.bytes,
})

/**
 * Null means that no question is needed, and `clear` then goes straight ahead. Own items always
 * need one. Downloads need one only when unsorted items would go with them.
 */
function questionBefore(which: MediaOrigin, unsortedCount: number) {
  if (which === 'own') {
    const body =
      'They’re removed from this device only. Once the server’s copy is gone, nobody can download them again, from you or anyone else. “Direct only” items that haven’t arrived yet are lost.'
    return { title: 'Clear images you sent?', body }
  }
  const body = `This includes ${images(unsortedCount)} saved before this update, which may include ones you sent.`
  return unsortedCount > 0 ? { title: 'Clear downloaded images?', body } : null
}

/**
 * Returning null lets `.catch(logFailure)` turn a rejection into an ordinary empty result, so the
 * code after the await still runs.
 */
function logFailure(error: unknown) {
  console.warn('[media] the store failed', error)
  return null
}

function useStoreUsage() {
  const confirm = useConfirm()
  const [usage, setUsage] = useState<StoreUsage | null>(null)
  const [clearing, setClearing] = useState<MediaOrigin | null>(null)

  // If `window.palvorin` is absent, the whole chain gives undefined, and `?? null` brings that to
  // the same null as a failed read.
  const refresh = useCallback(
    async () => setUsage((await window.palvorin?.media.stats().catch(logFailure)) ?? null),
    [],
  )
  useEffect(() => void refresh(), [refresh])

  // `clearing` is set only after the question is accepted, and reset only after the new tallies
  // are in. The button therefore reads "Clearing…" until the numbers beside it are up to date.
  async function clear(which: MediaOrigin) {
    const question = questionBefore(which, usage?.unsorted.count ?? 0)
    if (question && !(await confirm({ ...question, confirmLabel: 'Clear' }))) return
    setClearing(which)
    await window.palvorin?.media.clear(which).catch(logFailure)
    if (which === 'received') notifyDirectPartialsCleared()
    await refresh() // after a failure, this shows what remains
    setClearing(null)
  }

  return { usage, clearing, refresh, clear }
}

export function StoredImagesRows() {
  const { usage, clearing, refresh, clear } = useStoreUsage()
  const downloads = usage && downloadsOf(usage)
  const own = usage?.own ?? null

  // `!tally?.count` covers both a missing tally and an empty one. A running clear blocks the
  // buttons of both rows, since they share one `clearing` value.
  const clearButton = (which: MediaOrigin, tally: MediaTally | null) => (
    <Button variant="ghost-danger" unavailable={clearing !== null || !tally?.count} onClick={() => clear(which)}>
      {clearing === which ? 'Clearing…' : 'Clear'}
    </Button>
  )

  return (
    <>
      <SettingsRow
        id="chatMedia.storage"
        label={DOWNLOADED_LABEL}
        hint={usageHint(downloads, 'Nothing downloaded on this device.')}
        control={
          <>
            <Button variant="ghost" onClick={refresh}>
              Refresh
            </Button>
            {clearButton('received', downloads)}
          </>
        }
      />
      <SettingsRow
        id="chatMedia.sent"
        label={SENT_LABEL}
        hint={usageHint(own, 'No copies of your own images on this device.')}
        control={clearButton('own', own)}
      />
    </>
  )
}
