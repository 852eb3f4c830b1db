// Picked files and recorded notes, made ready to be sent.
import type { Bridge } from '../../../../bridge/api.ts'
import { MAX_DIRECT_FILE_BYTES } from '../../../../shared/limits.ts'
import { isPlausibleFileSize, normalizeFileMime } from '../../../../shared/media/attachments.ts'
import { noteFileName, safeFileName } from '../../../../shared/media/file-names.ts'
import { chunkRanges } from '../../../../shared/media/layout.ts'
import { exactBytes, sha256Hex } from '../../../../shared/media/web-crypto.ts'
import type { PreparedFile, RecordedNote } from '../prepared.ts'
import { createConcurrencyLimit } from './concurrency-limit.ts'
import { blobSource, readSlice } from './sources.ts'
import { tidily } from './store.ts'

const HASH_CONCURRENCY = 3
/**
 * 4 × 1,048,576 = 4,194,304 bytes. With three files being hashed at once, their slices take about
 * 12 MiB of the page's memory.
 */
const HASH_SLICE_BYTES = 4 * 2 ** 20

type Hasher = Pick<Bridge['files'], 'hashBegin' | 'hashChunk' | 'hashEnd'>

/**
 * Shared by the whole module, so files from separate picks wait for the same three places.
 */
const hashing = createConcurrencyLimit(HASH_CONCURRENCY)

async function hashNow(file: Blob, files: Hasher, signal?: AbortSignal): Promise<string> {
  // Stands outside the try because a failed start leaves no session to end.
  const session = await files.hashBegin()
  try {
    for (const { start, end } of chunkRanges(file.size, HASH_SLICE_BYTES)) {
      // Each slice is awaited before the next is read, since a hash depends on the order of its
      // bytes. A cancel or a file that changed size throws here and goes to the catch.
      await files.hashChunk(session, await readSlice(blobSource(file), start, end, signal))
    }
  } catch (error) {
    // Ends the session and drops its result. `tidily` swallows a failure of this step, so the
    // first error is the one thrown.
    await tidily(files.hashEnd(session))
    throw error
  }
  // Outside the try, so that a failure here doesn't end the session a second time.
  return files.hashEnd(session)
}

/** The file's SHA-256. The page holds one slice of it at a time. */
export const hashFileInMain = (file: Blob, files: Hasher, signal?: AbortSignal): Promise<string> =>
  hashing.run(() => hashNow(file, files, signal), signal)

/** Null for a file that is empty or too large. */
export async function prepareFile(
  file: File,
  hash: (file: File) => Promise<string>,
  directOnly = false,
): Promise<PreparedFile | null> {
  // The size is tested before anything is read, so a refused file costs no hashing.
  const fits = directOnly ? file.size > 0 && file.size <= MAX_DIRECT_FILE_BYTES : isPlausibleFileSize(file.size)
  if (!fits) return null
  return {
    ...(directOnly && { directOnly }),
    kind: 'file',
    source: blobSource(file),
    name: safeFileName(file.name),
    mime: normalizeFileMime(file.type),
    bytes: file.size,
    sha256: await hash(file),
  }
}

/**
 * Unlike a picked file, a note is already in memory, so it is hashed in one go, and its size isn't
 * checked.
 */
export async function prepareNote(note: RecordedNote): Promise<PreparedFile> {
  // Missing optional fields are left out instead of being set to undefined. Width and height go
  // together: if either is missing or 0, both are dropped.
  const { kind, mime, bytes, durationMs, waveform, w, h, blurhash } = note
  return {
    kind: 'file',
    source: blobSource(new Blob([exactBytes(bytes)], { type: mime })),
    name: noteFileName(kind, mime),
    mime,
    bytes: bytes.length,
    sha256: await sha256Hex(bytes),
    note: { kind, durationMs, ...(waveform && { waveform }), ...(w && h && { w, h }), ...(blurhash && { blurhash }) },
  }
}
