// This device's copies, named as the views know them: by media id, type and sender.
import { extForMime, FILE_STORE_EXT } from '../../../../shared/media/store-names.ts'
import type { LocalCopies } from '../client.ts'
import type { LoadContext } from './loads.ts'
import { asBytes, type MediaStore } from './store.ts'

export function requireStore(store: MediaStore | undefined): MediaStore {
  if (!store) throw new Error('media IPC unavailable')
  return store
}

export function localCopies({ store: given, originOf }: LoadContext): LocalCopies {
  const store = () => requireStore(given)
  return {
    hasLocal: async (mediaId, mime, senderId) => store().has(mediaId, extForMime(mime), originOf(senderId)),
    async readLocal(mediaId, mime, senderId) {
      const copy = await store().read(mediaId, extForMime(mime), originOf(senderId))
      return copy && { mime: copy.mime, bytes: asBytes(copy.bytes) }
    },
    writeLocal: async (mediaId, mime, senderId, bytes) =>
      store().write(mediaId, extForMime(mime), bytes, originOf(senderId)),
    deleteLocal: async (mediaId, mime) => store().delete(mediaId, extForMime(mime)),
    exportLocal: async (mediaId, mime, name) => store().export(mediaId, extForMime(mime), name),
    hasLocalFile: async (mediaId, senderId) => store().has(mediaId, FILE_STORE_EXT, originOf(senderId)),
    exportLocalFile: async (mediaId, name) => store().export(mediaId, FILE_STORE_EXT, name),
    fileSource: (mediaId, senderId, size) => ({
      size,
      async read(start, end) {
        const slice = await store().readRange(mediaId, FILE_STORE_EXT, originOf(senderId), start, end - start)
        if (slice?.byteLength !== end - start) throw new Error('stored file is short')
        return asBytes(slice)
      },
    }),
  }
}
