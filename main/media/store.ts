// The hidden folder of decrypted attachments. The page names an item by media id and extension, never by a path.
import type { AnswerOf } from '../../bridge/channel.ts'
import type { CH } from '../../bridge/channels.ts'
import type { MediaTally } from '../../bridge/records.ts'
import type { Clock } from '../../shared/clock.ts'
import type { SavedCopies } from '../files/saved-copies.ts'
import { log } from '../log.ts'
import { pathlessErrorText } from '../pathless-error.ts'
import { createFiling } from './filing.ts'
import { foldersAt, removeAll } from './folders.ts'
import { Items, type StoreParts } from './items.ts'
import { ALLOWED_MEDIA_EXTS, isMediaId, placedItemOf, refOf } from './names.ts'
import { createQuarantine } from './quarantine.ts'
import { createUnsentMemory } from './unsent-memory.ts'
import { Writes } from './writes.ts'

/**
 * The list is cut to this length before its ids are checked, so entries that are no media id use
 * up places too. Each id that passes is tried with every allowed extension, which multiplies the
 * work of one call.
 */
const MAX_UNSENT_IDS = 64

type Channels = typeof CH.media

/** One function for each channel. It gets whatever the page passed. */
export type MediaHandlers = { [Key in keyof Channels]: (...args: unknown[]) => Promise<AnswerOf<Channels[Key]>> }

/**
 * `items`, `writes` and `quarantine` share one `parts`, so an id noted by `unsent` is at once
 * known to the streamed writes as well. `writes` is returned next to the handlers because they
 * don't reach all of it, `closeAll` for one.
 */
export function createMediaStore(root: string, copies: SavedCopies, clock: Clock) {
  const folders = foldersAt(root)
  const parts: StoreParts = { folders, filing: createFiling(folders), unsent: createUnsentMemory(clock), clock }
  const items = new Items(parts)
  const writes = new Writes(parts)
  const quarantine = createQuarantine(parts)

  async function deleteItem(mediaId: unknown, ext: unknown) {
    const item = refOf(mediaId, ext)
    if (!item) return
    await items.delete(item)
    // A partial is named by media id alone. Deleting the item under one extension therefore also
    // ends a resumable write of that id under another.
    await writes.dropPartial(item.mediaId)
  }

  async function unsent(given: unknown, keepQuarantine: unknown) {
    const mediaIds = Array.isArray(given) ? given.slice(0, MAX_UNSENT_IDS).filter(isMediaId) : []
    const now = clock.now()
    // All are noted before the first pause, so that no write of any of them gets through.
    mediaIds.forEach(parts.unsent.noteUnsent)
    // Writes still in the table are aborted before the loop below starts to hide and delete.
    await Promise.all(mediaIds.map((mediaId) => writes.abortItem(mediaId)))
    // The page gives ids without extensions, so every pair is tried: two ids and three extensions
    // would make six items.
    for (const item of mediaIds.flatMap((mediaId) => ALLOWED_MEDIA_EXTS.flatMap((ext) => refOf(mediaId, ext) ?? []))) {
      // Only a literal `true` keeps a copy. Hiding has to come before the delete, while there is
      // still a file to hide.
      if (keepQuarantine === true) await quarantine.hide(item, now)
      await items.delete(item)
    }
  }

  /** False when there is no such item, or the person cancels. */
  async function exportItem(mediaId: unknown, ext: unknown, suggestedName: unknown) {
    const item = refOf(mediaId, ext)
    const source = await items.locate(item)
    // Without a source no dialog opens, and the answer is false.
    const place = source && (await copies.choosePlace(suggestedName, item?.mime))
    if (!place) return false
    // The item may have been moved while the dialog was open.
    const copy = await copies.copyTo((await items.locate(item)) ?? source, place).catch((error) => {
      // The details go to the log, while the page learns only that the export failed.
      log('error', `media: export failed — ${pathlessErrorText(error)}`)
      throw new Error('export failed')
    })
    copies.showInFolder(copy)
    return true
  }

  // Any value but 'own' clears the received and unsorted items and the partials. Partials add to
  // the bytes but not to the count: three items of 900 bytes in all and 100 bytes of partials give
  // a count of 3 and 1000 bytes.
  async function clear(which: unknown): Promise<MediaTally> {
    if (which === 'own') return removeAll(await folders.filesIn('own'))
    const { count, bytes } = await removeAll(await folders.filesIn('received', 'unsorted'))
    return { count, bytes: bytes + (await writes.clearPartials()) }
  }

  const handlers: MediaHandlers = {
    write: (mediaId, ext, bytes, origin) => items.write(mediaId, ext, bytes, origin),
    read: (mediaId, ext, origin) => items.read(mediaId, ext, origin),
    readRange: (mediaId, ext, origin, offset, length) =>
      items.readRange(placedItemOf(mediaId, ext, origin), offset, length),
    has: async (mediaId, ext, origin) => (await items.locate(placedItemOf(mediaId, ext, origin))) !== null,
    readQuarantined: (mediaId, ext) => quarantine.read(refOf(mediaId, ext)),
    delete: deleteItem,
    unsent,
    export: exportItem,
    stats: () => items.usage(),
    clear,
    cleanup: (olderThanMs) => items.cleanup(olderThanMs),
    writeBegin: (mediaId, ext, origin, bytes, sha256) => writes.begin(mediaId, ext, origin, bytes, sha256),
    writeResume: (mediaId, ext, origin, bytes, sha256) => writes.resume(mediaId, ext, origin, bytes, sha256),
    writeAppend: (writeId, chunk) => writes.append(writeId, chunk),
    writeFinish: (writeId) => writes.finish(writeId),
    writeAbort: (writeId) => writes.abort(writeId),
    writeKeep: (writeId) => writes.keep(writeId),
    // `dropPartial` builds a path from the id, so anything that is no media id has to stop here.
    partialDiscard: async (mediaId) => (isMediaId(mediaId) ? writes.dropPartial(mediaId) : undefined),
    partialClear: async () => void (await writes.clearPartials()),
  }

  return { handlers, writes, sweepQuarantine: quarantine.sweepQuarantine }
}
