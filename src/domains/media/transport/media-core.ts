/*
 * Assembles a media client, free of React, from uploads, picture loads, file loads, local copies
 * and direct transfers. Callers hand in a getter for the options, and the methods call it when
 * they run, so replaced options reach closures that were made earlier. The store and the clock are
 * fixed at creation instead. Picture and file loads work from one shared context, and the notice
 * of an arrival goes to both.
 */
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import {
  type AutoDownloadCategory,
  autoDownloadAllowed,
  DEFAULT_AUTO_DOWNLOAD_POLICY,
  streamedAutoDownloadKind,
} from '../../../../shared/media/auto-download.ts'
import { mediaOriginFor } from '../../../../shared/media/store-names.ts'
import type { MediaClient } from '../client.ts'
import { directNameOf, forgetDirectNames } from './direct-names.ts'
import { createFileLoads, createPictureLoads, type LoadContext } from './loads.ts'
import { localCopies, requireStore } from './local-copies.ts'
import type { DirectItem, DirectView, DirectViews, MediaFace, MediaRequests } from './ports.ts'
import { discardOwnCopies, type MediaStore } from './store.ts'

export interface MediaCoreOptions {
  media: MediaFace
  direct?: DirectViews
  selfId: string | null
  isFriend(userId: string): boolean
  autoDownload: boolean
}

type Latest = () => MediaCoreOptions

/**
 * One object serves every call without a view, so callers must not change it.
 */
const NO_VIEW: DirectView = { progress: null }
const nothingToEnd = () => {}

/**
 * A listener stays with the slice that was current when it subscribed. Options replaced later
 * don't move it.
 */
const passedOn = (latest: Latest): MediaRequests & DirectViews => ({
  onKeysArrived: (listener) => latest().media.onKeysArrived(listener),
  requestUsage: () => latest().media.requestUsage(),
  removeServerCopy: (mediaId) => latest().media.removeServerCopy(mediaId),
  onUsage: (listener) => latest().media.onUsage(listener),
  requestMedia: (...item) => latest().media.requestMedia(...item),
  onRequestState: (listener) => latest().media.onRequestState(listener),
  onReconnect: (listener) => latest().media.onReconnect(listener),
  onUnsent: (listener) => latest().media.onUnsent(listener),
  // Without `direct` the caller still gets a function to call when it stops watching.
  watchDirect: (...item) => latest().direct?.watchDirect(...item) ?? nothingToEnd,
  wantDirect: (...item) => latest().direct?.wantDirect(...item),
  directView: (mediaId) => latest().direct?.directView(mediaId) ?? NO_VIEW,
  onDirect: (listener) => latest().direct?.onDirect(listener) ?? nothingToEnd,
})

function autoDownloads(latest: Latest) {
  function allowed(category: AutoDownloadCategory, senderId: string) {
    const { autoDownload: enabled, selfId, isFriend } = latest()
    const policy = DEFAULT_AUTO_DOWNLOAD_POLICY
    // The network is given as a constant, so the answer doesn't depend on the actual connection.
    return autoDownloadAllowed({ enabled, policy, network: 'wifi', category, selfId, senderId, isFriend })
  }
  return {
    shouldAutoDownload: (senderId: string) => allowed('photo', senderId),
    // The item's kind and size first select a category, and the same rule as for photos then
    // decides on that category.
    shouldAutoDownloadFile: (item: Pick<DirectItem, 'kind' | 'bytes'>, senderId: string) =>
      allowed(streamedAutoDownloadKind(item, senderId, latest().selfId), senderId),
  }
}

const uploader =
  (latest: Latest, store: MediaStore | undefined): MediaClient['uploadPrepared'] =>
  async (ref, items, retention, watch) => {
    // Comes before the store is required, so a message without attachments succeeds even where
    // there is no store.
    if (items.length === 0) return { ok: true, media: { attachments: [], keys: {} } }
    try {
      // `watch` is spread first, so it can't replace `media` or `store`. The slice read here
      // serves the whole upload, even if the options change meanwhile.
      const send = { ...watch, media: latest().media, store: requireStore(store) }
      // Loaded at the first upload. A failed load lands in the same catch as a failed upload.
      const { uploadPrepared } = await import('./upload.ts')
      // Without `await` here, a rejection would pass the catch by and reach the caller instead of
      // becoming `ok: false`.
      return await uploadPrepared(send, ref, items, retention)
    } catch (error) {
      console.warn('[media] upload unavailable:', errorText(error))
      return { ok: false }
    }
  }

/** The media client without React. It reads its options afresh at every call. */
export function createMediaCore(latest: Latest, store: MediaStore | undefined, clock: Clock = systemClock) {
  const context: LoadContext = {
    media: () => latest().media,
    store,
    originOf: (senderId) => mediaOriginFor(senderId, latest().selfId),
    clock,
  }
  const pictures = createPictureLoads(context)
  const files = createFileLoads(context)
  const automatic = autoDownloads(latest)

  const client: Omit<MediaClient, 'directOn' | 'canRequest'> = {
    ...passedOn(latest),
    ...localCopies(context),
    ...automatic,
    uploadPrepared: uploader(latest, store),
    // Does nothing without a store, and the caller doesn't wait for the deletions.
    discardUploaded: (attachments) => void (store && discardOwnCopies(store, attachments)),
    ensureLocal: pictures.ensureLocal,
    onLocalReady: pictures.ready.subscribe,
    ensureLocalFile: files.ensureLocalFile,
    fileProgress: files.fileProgress,
    onFileProgress: files.changed.subscribe,
    cancelFile: files.cancelFile,
    directName: directNameOf,
    forgetDirectNames,
    reset() {
      pictures.reset()
      files.reset()
    },
  }

  return {
    client,
    /** A Direct-only item has arrived. */
    onReceived(mediaId: string) {
      // The id alone doesn't tell a picture from a file, so listeners of both kinds are told.
      pictures.ready.notify(mediaId)
      files.changed.notify()
    },
    /** Whether a Direct-only item is taken without a tap. A file never is. */
    acceptsDirect(item: DirectItem): boolean {
      // Images follow the photo rule. Of the other kinds, just the three listed reach the rule for
      // streamed items, and the rest are refused before it is asked.
      if (item.kind === 'image') return automatic.shouldAutoDownload(item.senderId)
      return (
        ['video', 'voice', 'videonote'].includes(item.kind) && automatic.shouldAutoDownloadFile(item, item.senderId)
      )
    },
  }
}
