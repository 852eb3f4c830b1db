// An encrypted object is its chunks in order, each followed by its tag. It has no header and no padding.

export const TAG_BYTES = 16
export const DEFAULT_CHUNK_SIZE = 512 * 2 ** 10

// A reader refuses an object beyond these before it fetches anything.
const MAX_FILE_CHUNK_SIZE = 4 * 2 ** 20
const MAX_CHUNKS_PER_FILE = 1024
export const MAX_CHUNKS_PER_IMAGE = 512

export const chunkCountForSize = (size: number, chunkSize: number): number => Math.max(1, Math.ceil(size / chunkSize))

export const isReadableFile = (size: number, chunkSize: number): boolean =>
  chunkSize <= MAX_FILE_CHUNK_SIZE && chunkCountForSize(size, chunkSize) <= MAX_CHUNKS_PER_FILE

export const ciphertextTotalSize = (size: number, chunkSize: number): number =>
  size + chunkCountForSize(size, chunkSize) * TAG_BYTES

export const ciphertextOffsetForChunk = (chunkSize: number, index: number): number => index * (chunkSize + TAG_BYTES)

/** Where one chunk lies in the plaintext. */
export interface ChunkRange {
  index: number
  start: number
  end: number
  isFinal: boolean
}

export function* chunkRanges(size: number, chunkSize: number, startIndex = 0): Generator<ChunkRange, undefined> {
  const count = chunkCountForSize(size, chunkSize)
  for (let index = startIndex; index < count; index++) {
    yield {
      index,
      start: index * chunkSize,
      end: Math.min(size, (index + 1) * chunkSize),
      isFinal: index === count - 1,
    }
  }
}
