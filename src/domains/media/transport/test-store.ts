/*
 * Keeps media in two maps so that a test needs no disk. Bytes reach `items` through one `write`,
 * or through begin, append and finish, where the hash is checked at the end. The maps are returned
 * too, so a test can fill or inspect them directly.
 */
import type { Bytes } from '../../../../bridge/records.ts'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { asBytes, type MediaStore } from './store.ts'

const notPlayed = () => Promise.reject(new Error('not played'))

/** The media store in memory. `items` are by "<mediaId>.<ext>". */
export function memoryStore() {
  const items = new Map<string, Uint8Array>()
  const writes = new Map<string, { sha256: string; chunks: Bytes[] }>()
  const store: MediaStore = {
    write: async (mediaId, ext, bytes) => void items.set(`${mediaId}.${ext}`, asBytes(bytes)),
    has: async (mediaId, ext) => items.has(`${mediaId}.${ext}`),
    delete: async (mediaId, ext) => void items.delete(`${mediaId}.${ext}`),
    // The item's own key doubles as the write's id, so a second begin for the same item replaces
    // the first and its chunks.
    async writeBegin(mediaId, ext, _origin, _bytes, sha256) {
      writes.set(`${mediaId}.${ext}`, { sha256, chunks: [] })
      return `${mediaId}.${ext}`
    },
    writeAppend: async (id, chunk) => void writes.get(id)?.chunks.push(chunk),
    async writeFinish(id) {
      // An unknown id leaves `sha256` undefined, which no hash equals, so finishing it fails as a
      // mismatch.
      const { sha256, chunks = [] } = writes.get(id) ?? {}
      const bytes = Uint8Array.from(chunks.flatMap((chunk) => [...asBytes(chunk)]))
      if ((await sha256Hex(bytes)) !== sha256) throw new Error('media hash mismatch')
      writes.delete(id)
      items.set(id, bytes)
    },
    writeAbort: async (id) => void writes.delete(id),
    read: notPlayed,
    readRange: notPlayed,
    readQuarantined: notPlayed,
    writeResume: notPlayed,
    writeKeep: notPlayed,
    partialDiscard: notPlayed,
    partialClear: notPlayed,
    unsent: notPlayed,
    export: notPlayed,
    stats: notPlayed,
    clear: notPlayed,
    cleanup: notPlayed,
  }
  return { store, items, writes }
}
