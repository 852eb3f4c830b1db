/*
 * Ties a `StreamedItem` to a component: the memo keeps one item for each client, sender and media
 * id, the effect starts and stops it, and its store feeds the result.
 */
import { useEffect, useMemo } from 'react'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { useLatest } from '../../../ground/state/latest.ts'
import { useStore } from '../../../ground/state/store.ts'
import { useMediaClient } from '../client.ts'
import { StreamedItem } from './streamed.ts'

export type StreamedAttachment = ReturnType<typeof useStreamedAttachment>

export function useStreamedAttachment(attachment: AttachmentDescriptor, senderId: string) {
  const media = useMediaClient()
  const latest = useLatest(attachment)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another media id is another item
  const item = useMemo(
    () => new StreamedItem(media, () => latest.current, senderId),
    [media, senderId, attachment.mediaId],
  )
  useEffect(() => item.start(), [item])
  const { state, pct } = useStore(item.view)
  const { download, isStored, saveCopy } = item
  // Running progress outranks the item's own state: an 'idle' item at 40 percent, downloaded by
  // another view, shows as 'downloading'.
  return { media, shown: pct === null ? state : ('downloading' as const), pct: pct ?? 0, download, isStored, saveCopy }
}
