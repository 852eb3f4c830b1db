/*
 * Ties a picture loader to a component. The memo makes a store for each item, the effect runs a
 * loader that writes to it, and the component reads the store back. A new client, item or mode
 * stops the old loader and starts another.
 */
import { useEffect, useMemo, useRef } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { useLatest } from '../../../ground/state/latest.ts'
import { createStore, useStore } from '../../../ground/state/store.ts'
import { useMediaClient } from '../client.ts'
import type { Picture } from './picture.ts'
import { NOT_LOADED, PictureLoader, type PictureMode } from './picture-loader.ts'
import { canRequestPicture } from './request.ts'

/** Without a media client the picture stays a placeholder. */
export function usePicture(picture: Picture, mode: PictureMode) {
  const media = useMediaClient()
  const latest = useLatest(picture)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another item must not show the last one's bytes
  const view = useMemo(() => createStore(NOT_LOADED), [picture.attachment.mediaId, picture.senderId])
  const loader = useRef<PictureLoader>(null)

  useEffect(() => {
    if (!media) return
    // The loader reads the picture through `latest`, so a message id that arrives later reaches it
    // without a restart.
    const started = new PictureLoader({ media, picture: () => latest.current, view, clock: systemClock }, mode)
    loader.current = started
    return () => started.stop()
  }, [media, view, mode, latest])

  return {
    ...useStore(view),
    media,
    canRequest: canRequestPicture(media, picture),
    // Before the effect has run, or without a client, there is no loader and the tap does nothing.
    act: () => loader.current?.act(),
    saveCopy: async (name: string) => loader.current?.saveCopy(name) ?? false,
  }
}
