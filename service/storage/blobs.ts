// Uploaded bytes by key: files beside the journal, or in memory for a service without a folder.
// Keys become file names, so a key is never taken from a client unchecked.
import { randomUUID } from 'node:crypto'
import {
  createReadStream,
  createWriteStream,
  linkSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Context } from '../core/context.ts'
import type { Bytes } from '../core/http.ts'

interface Blobs {
  keys(): string[]
  sizeOf(key: string): number | undefined
  /** `end` is not included. */
  read(key: string, start: number, end: number): Bytes
  /** Replaces the object in one step, if `isWanted` agrees once all bytes are there. */
  write(key: string, bytes: Bytes, isWanted: () => boolean): Promise<boolean>
  copy(key: string, toKey: string): void
  remove(key: string): void
}

const PIECE_BYTES = 256 * 2 ** 10

/**
 * Keeps whole objects as buffers; they are gone when the process ends.
 */
function inMemory(): Blobs {
  const objects = new Map<string, Buffer>()
  return {
    keys: () => [...objects.keys()],
    sizeOf: (key) => objects.get(key)?.length,
    async *read(key, start, end) {
      // A missing key reads as empty.
      const range = objects.get(key)?.subarray(start, end) ?? Buffer.alloc(0)
      for (let at = 0; at < range.length; at += PIECE_BYTES) yield range.subarray(at, at + PIECE_BYTES)
    },
    async write(key, bytes, isWanted) {
      const pieces: Uint8Array[] = []
      for await (const piece of bytes) pieces.push(piece)
      // Asked only after the last byte, because the permission may end while the upload runs.
      if (!isWanted()) return false
      objects.set(key, Buffer.concat(pieces))
      return true
    },
    copy(key, toKey) {
      const object = objects.get(key)
      // Both keys share one buffer. `write` puts a new buffer under its key and leaves the old one
      // as it is, so the other key keeps its content.
      if (object) objects.set(toKey, object)
    },
    remove: (key) => void objects.delete(key),
  }
}

function onDisk(dataDir: string): Blobs {
  const [folder, staging] = [join(dataDir, 'storage'), join(dataDir, 'storage-staging')]
  // Whatever lies here was left by uploads that never finished.
  rmSync(staging, { recursive: true, force: true })
  for (const path of [folder, staging]) mkdirSync(path, { recursive: true, mode: 0o700 })
  const pathOf = (key: string) => join(folder, key)
  return {
    keys: () => readdirSync(folder),
    sizeOf: (key) => statSync(pathOf(key), { throwIfNoEntry: false })?.size,
    async *read(key, start, end) {
      // `createReadStream` includes its `end`, this interface doesn't: 0 to 10 must read bytes 0
      // to 9.
      yield* createReadStream(pathOf(key), { start, end: end - 1, highWaterMark: PIECE_BYTES })
    },
    async write(key, bytes, isWanted) {
      const staged = join(staging, randomUUID())
      try {
        // The data is flushed before the rename, so the final name doesn't point to bytes that
        // were never written out.
        await pipeline(bytes, createWriteStream(staged, { mode: 0o600, flush: true }))
        if (!isWanted()) return false
        // Both folders lie in `dataDir`, so this is a plain rename: a reader finds the old object
        // or the new one, never half of one.
        renameSync(staged, pathOf(key))
        return true
      } finally {
        // After a rename nothing is left to delete, which `force` tolerates; after a failure or a
        // withdrawn permission this clears the partial file.
        rmSync(staged, { force: true })
      }
    },
    // A hard link: no bytes are copied, and removing one name leaves the other readable.
    copy: (key, toKey) => linkSync(pathOf(key), pathOf(toKey)),
    remove: (key) => rmSync(pathOf(key), { force: true }),
  }
}

const opened = new WeakMap<Context, Blobs>()

export function blobs(ctx: Context): Blobs {
  const { dataDir } = ctx.settings
  // Opened once for each context and then reused. Opening the folder again would empty the staging
  // area under running uploads.
  const found = opened.get(ctx) ?? (dataDir ? onDisk(dataDir) : inMemory())
  opened.set(ctx, found)
  return found
}
