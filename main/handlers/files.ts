/*
 * Connects the page's save, hash and receipt channels to the objects from `getFiles`. The save
 * calls are wrapped so that just the named arguments get through, and a flag counts only when it
 * is exactly `true`. The other methods are mostly handed over as they are.
 */
import { CH } from '../../bridge/channels.ts'
import { getFiles, savedCopies } from '../files/index.ts'
import { handle } from '../ipc.ts'

export function registerFileHandlers(): void {
  const { saves, hashes, receipts } = getFiles()
  handle(CH.files.chooseSave, (name) => saves.choose(name))
  handle(CH.files.writeOpen, (id, append) => saves.open(id, append === true))
  handle(CH.files.writeAppend, (id, chunk) => saves.append(id, chunk))
  handle(CH.files.writeFinalize, (id, transferId) => saves.finalize(id, transferId))
  handle(CH.files.writeAbort, (id, discard) => saves.abort(id, discard === true))
  handle(CH.files.hash, (id) => saves.hash(id))
  handle(CH.files.hashBegin, hashes.begin)
  handle(CH.files.hashChunk, hashes.feed)
  handle(CH.files.hashEnd, hashes.end)
  handle(CH.files.receipts, receipts.ids)
  // The page learns only whether a path was found for the transfer, not the path.
  handle(CH.files.reveal, async (transferId) => {
    const path = await receipts.find(transferId)
    if (path) savedCopies.showInFolder(path)
    return path !== null
  })
}
