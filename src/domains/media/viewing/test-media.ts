/*
 * Builds the descriptors, PNG bytes and media client that tests of the viewing code run on.
 * `playedMedia` returns the client along with the maps and listeners behind it: a test fills
 * `stored`, `outcomes` or `progress`, then notifies the matching listeners, as changing a map
 * alone tells nobody. `fetched` records the media id of every load made through the default client
 * methods.
 */
import type { AttachmentDescriptor, MediaRequestState } from '../../../../shared/frames/index.ts'
import type { MediaClient } from '../client.ts'
import type { FileLoad, Load } from '../prepared.ts'
import { idleMediaClient } from '../test-client.ts'
import { createListeners } from '../transport/listeners.ts'
import { blobSource } from '../transport/sources.ts'

export const described = (mediaId: string, fields: Partial<AttachmentDescriptor> = {}): AttachmentDescriptor => ({
  mediaId,
  kind: 'image',
  mime: 'image/png',
  name: `${mediaId}.png`,
  bytes: 1,
  sha256: '',
  ...fields,
})

/** The start of a PNG, which is all that is read before the browser gets it. */
export function pngStart(width: number, height: number, moves = false): Blob {
  // Eight bytes of signature and 25 of the header chunk, whose length, 13, stands at offset 8.
  // What isn't set stays zero. With the eight bytes of the next chunk's length and type the blob
  // has 41 bytes.
  const header = new DataView(new ArrayBuffer(33))
  header.setUint32(0, 0x89504e47)
  header.setUint32(8, 13)
  header.setUint32(16, width)
  header.setUint32(20, height)
  return new Blob([header, `\0\0\0\0${moves ? 'acTL' : 'IDAT'}`])
}

/** A media client whose store and server a test plays. An item that isn't stored loads as `outcomes` says, or never. */
export function playedMedia(changes: Partial<MediaClient> = {}) {
  const stored = new Map<string, Blob>()
  const outcomes = new Map<string, Load>()
  const progress = new Map<string, number>()
  const fetched: string[] = []
  const keys = createListeners<[readonly string[] | null]>('keys')
  const pushes = createListeners<[string, MediaRequestState]>('pushes')
  const local = createListeners<[string]>('local')
  const reconnects = createListeners('reconnects')
  const unsent = createListeners<[readonly string[]]>('unsent')
  const files = createListeners('files')

  async function load({ mediaId }: AttachmentDescriptor): Promise<Load & FileLoad> {
    fetched.push(mediaId)
    // A stored item wins over its outcome. An item with neither gets a promise that never settles,
    // which keeps the view in its loading state.
    return stored.has(mediaId) ? { outcome: 'ready' } : (outcomes.get(mediaId) ?? new Promise(() => {}))
  }

  const client: MediaClient = {
    ...idleMediaClient(),
    canRequest: true,
    hasLocal: async (mediaId) => stored.has(mediaId),
    hasLocalFile: async (mediaId) => stored.has(mediaId),
    async readLocal(mediaId) {
      const blob = stored.get(mediaId)
      return blob ? { mime: blob.type, bytes: new Uint8Array(await blob.arrayBuffer()) } : null
    },
    fileSource: (mediaId) => blobSource(stored.get(mediaId) ?? new Blob()),
    shouldAutoDownload: () => true,
    // Giving a file an outcome also makes it download unasked. A test that wants an outcome
    // without that must override this method.
    shouldAutoDownloadFile: ({ mediaId }) => outcomes.has(mediaId),
    ensureLocal: load,
    ensureLocalFile: load,
    fileProgress: (mediaId) => progress.get(mediaId) ?? null,
    onFileProgress: files.subscribe,
    onKeysArrived: keys.subscribe,
    onRequestState: pushes.subscribe,
    onReconnect: reconnects.subscribe,
    onUnsent: unsent.subscribe,
    onLocalReady: local.subscribe,
    ...changes,
  }
  return { client, stored, outcomes, progress, fetched, keys, pushes, local, reconnects, unsent, files }
}
