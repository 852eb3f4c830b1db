import type { Decryptor } from '../../../../shared/media/chunks.ts'
import { type ChunkRange, chunkRanges, TAG_BYTES } from '../../../../shared/media/layout.ts'
import type { OwnBytes } from '../../../../shared/media/web-crypto.ts'

const bufferFor = (chunk: ChunkRange | undefined) => new Uint8Array(chunk ? chunk.end - chunk.start + TAG_BYTES : 0)

/**
 * Takes an object's ciphertext in pieces of any size, from the decryptor's next chunk on, and hands on each chunk's
 * plaintext. `size` is the whole plaintext's.
 */
export function decryptingSink(decryptor: Decryptor, size: number, take: (plaintext: OwnBytes) => unknown) {
  const chunks = chunkRanges(size, decryptor.chunkSize, decryptor.nextIndex)
  let chunk = chunks.next().value
  let buffer = bufferFor(chunk)
  let filled = 0

  return async (piece: Uint8Array): Promise<void> => {
    for (let rest = piece; chunk && rest.length > 0; ) {
      const fitting = rest.subarray(0, buffer.length - filled)
      buffer.set(fitting, filled)
      filled += fitting.length
      rest = rest.subarray(fitting.length)
      if (filled < buffer.length) return
      await take(await decryptor.decryptChunk(chunk.index, buffer, chunk.isFinal))
      chunk = chunks.next().value
      buffer = bufferFor(chunk)
      filled = 0
    }
  }
}
