import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { MAX_READ_RANGE_BYTES } from '../../../../shared/limits.ts'
import type { LocalCopies } from '../client.ts'
import { readSlice } from '../transport/sources.ts'

/** Rejects when a read fails or comes back short. */
export async function storedBlob(
  media: Pick<LocalCopies, 'fileSource'>,
  { mediaId, bytes, mime }: Pick<AttachmentDescriptor, 'mediaId' | 'bytes' | 'mime'>,
  senderId: string,
  signal?: AbortSignal,
): Promise<Blob> {
  const source = media.fileSource(mediaId, senderId, bytes)
  const slices: Blob[] = []
  for (let start = 0; start < bytes; start += MAX_READ_RANGE_BYTES) {
    // A blob for each slice, so that the page holds only one slice's bytes at a time.
    slices.push(new Blob([await readSlice(source, start, Math.min(bytes, start + MAX_READ_RANGE_BYTES), signal)]))
  }
  return new Blob(slices, { type: mime })
}

/** An object URL of a stored file, which the caller must revoke. */
export const storedBlobUrl = async (...file: Parameters<typeof storedBlob>): Promise<string> =>
  URL.createObjectURL(await storedBlob(...file))
