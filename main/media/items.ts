// The stored items: written whole, read, counted and removed.
import { open, readFile, writeFile } from 'node:fs/promises'
import type { MediaTally } from '../../bridge/records.ts'
import type { Clock } from '../../shared/clock.ts'
import { MAX_READ_RANGE_BYTES } from '../../shared/limits.ts'
import { chunkOf } from '../files/chunk.ts'
import { isFile, move, remove } from '../files/disk.ts'
import { OWNER_ONLY } from '../state-file.ts'
import { type Filing, unsentError } from './filing.ts'
import { type Folders, removeAll, tallyOf } from './folders.ts'
import { type ItemRef, isWhole, type PlacedItem, placedItemOf, requirePlacedItem, requireSize } from './names.ts'
import type { UnsentMemory } from './unsent-memory.ts'

export interface StoreParts {
  folders: Folders
  filing: Filing
  unsent: UnsentMemory
  clock: Clock
}

async function readPart(path: string, offset: number, length: number): Promise<Uint8Array> {
  const file = await open(path, 'r')
  try {
    const bytes = new Uint8Array(length)
    for (let filled = 0; filled < length; ) {
      const { bytesRead } = await file.read(bytes, filled, length - filled, offset + filled)
      if (bytesRead === 0) return bytes.slice(0, filled)
      filled += bytesRead
    }
    return bytes
  } finally {
    await file.close()
  }
}

export class Items {
  readonly #parts: StoreParts

  constructor(parts: StoreParts) {
    this.#parts = parts
  }

  /** Looks on both sides, and never in the quarantine. With an origin, an unsorted item is moved there. */
  async locate(item: ItemRef | PlacedItem | null): Promise<string | null> {
    if (!item) return null
    const { folders } = this.#parts
    const sorted = await this.#sorted(item)
    if (sorted) return sorted
    const unsorted = folders.pathOf('unsorted', item.name)
    if (!(await isFile(unsorted))) return null
    if (!('origin' in item)) return unsorted
    try {
      const path = await folders.placeFor(item.origin, item.name)
      await move(unsorted, path)
      return path
    } catch {
      // Another call may have moved it first.
      return (await this.#sorted(item)) ?? unsorted
    }
  }

  async write(mediaId: unknown, ext: unknown, content: unknown, origin: unknown): Promise<void> {
    const { filing, unsent } = this.#parts
    const item = requirePlacedItem(mediaId, ext, origin)
    if (unsent.wasRecentlyUnsent(item.mediaId)) throw unsentError()
    const bytes = chunkOf(content)
    requireSize(item, bytes.length)
    const part = await filing.stagingPath()
    try {
      await writeFile(part, bytes, { mode: OWNER_ONLY, flush: true })
      await filing.file(part, item, unsent.wasRecentlyUnsent)
    } finally {
      await remove(part)
    }
  }

  async read(mediaId: unknown, ext: unknown, origin: unknown): Promise<{ mime: string; bytes: Uint8Array } | null> {
    const item = placedItemOf(mediaId, ext, origin)
    const path = await this.locate(item)
    const bytes = path && (await readFile(path).catch(() => null))
    return item && bytes ? { mime: item.mime, bytes } : null
  }

  async readRange(item: PlacedItem | null, offset: unknown, length: unknown): Promise<Uint8Array | null> {
    const path = await this.locate(item)
    if (!path) return null
    const sound = isWhole(offset, 0, Number.MAX_SAFE_INTEGER) && isWhole(length, 1, MAX_READ_RANGE_BYTES)
    if (!sound) throw new Error('invalid range')
    return readPart(path, offset, length)
  }

  async delete({ name }: ItemRef): Promise<void> {
    for (const folder of ['own', 'received', 'unsorted'] as const)
      await remove(this.#parts.folders.pathOf(folder, name))
  }

  /** Kept partials count as received: clearing that side takes them too. */
  async usage() {
    const { filesIn } = this.#parts.folders
    const [received, own, unsorted] = await Promise.all([
      filesIn('received', 'partials'),
      filesIn('own'),
      filesIn('unsorted'),
    ])
    return { received: tallyOf(received), own: tallyOf(own), unsorted: tallyOf(unsorted) }
  }

  /** Removes the received items that are older than that. */
  async cleanup(olderThanMs: unknown): Promise<MediaTally> {
    const { folders, clock } = this.#parts
    const cutoff = typeof olderThanMs === 'number' && olderThanMs > 0 ? clock.now() - olderThanMs : 0
    if (cutoff <= 0) return tallyOf([])
    return removeAll((await folders.filesIn('received')).filter(({ modifiedAt }) => modifiedAt < cutoff))
  }

  async #sorted({ name }: ItemRef): Promise<string | null> {
    for (const folder of ['own', 'received'] as const) {
      const path = this.#parts.folders.pathOf(folder, name)
      if (await isFile(path)) return path
    }
    return null
  }
}
