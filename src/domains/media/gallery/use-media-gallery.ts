/*
 * Builds gallery pages for one conversation, starts them from an effect once the component has
 * mounted, and returns their state as the store changes.
 */
import { useEffect, useMemo } from 'react'
import { useStore } from '../../../ground/state/store.ts'
import { useMediaSyncApi } from '../sync/index.ts'
import { createGalleryPages, type MediaGallery } from './pages.ts'

export function useMediaGallery(conversationRef: string): MediaGallery {
  const requestMediaHistory = useMediaSyncApi((media) => media.requestMediaHistory)
  // The effect below depends on this identity, so it starts again only for another conversation or
  // request function.
  const pages = useMemo(
    () => createGalleryPages((oldest) => requestMediaHistory(conversationRef, oldest?.ts, oldest?.messageId)),
    [requestMediaHistory, conversationRef],
  )
  useEffect(() => pages.start(), [pages])
  return useStore(pages.gallery)
}
