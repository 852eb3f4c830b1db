/*
 * Lets blobs and byte arrays be read by range in the same way, with the end excluded, and adds a
 * checked read on top.
 */
import { exactBytes, type OwnBytes } from '../../../../shared/media/web-crypto.ts'
import type { ByteSource } from '../prepared.ts'
import { throwIfAborted } from './abort.ts'

export const blobSource = (blob: Blob): ByteSource => ({
  size: blob.size,
  read: async (start, end) => new Uint8Array(await blob.slice(start, end).arrayBuffer()),
})

export const bytesSource = (bytes: Uint8Array): ByteSource => ({
  size: bytes.length,
  read: async (start, end) => bytes.slice(start, end),
})

/** Exactly these bytes, in a buffer of their own. */
export async function readSlice(
  source: ByteSource,
  start: number,
  end: number,
  signal?: AbortSignal,
): Promise<OwnBytes> {
  throwIfAborted(signal)
  const slice = await source.read(start, end)
  // Both sources shorten a range that runs past their end: asked for 4 to 8 of 6 bytes, they give
  // 2 instead of 4.
  if (slice.length !== end - start) throw new Error('the file changed while it was read')
  return exactBytes(slice)
}
