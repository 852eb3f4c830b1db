import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { MAX_READ_RANGE_BYTES } from '../../../../shared/limits.ts'
import type { LocalCopies } from '../client.ts'
import { readSlice } from '../transport/sources.ts'

/** An object URL of a stored file, which the caller must revoke. Rejects when a read fails or comes back short. */
export async function storedBlobUrl(
  media: Pick<LocalCopies, 'fileSource'>,
  { mediaId, bytes, mime }: Pick<AttachmentDescriptor, 'mediaId' | 'bytes' | 'mime'>,
  senderId: string,
  signal?: AbortSignal,
): Promise<string> {
  const source = media.fileSource(mediaId, senderId, bytes)
  const slices: Blob[] = []
  for (let start = 0; start < bytes; start += MAX_READ_RANGE_BYTES) {
    // A blob for each slice, so that the page holds only one slice's bytes at a time.
    slices.push(new Blob([await readSlice(source, start, Math.min(bytes, start + MAX_READ_RANGE_BYTES), signal)]))
  }
  return URL.createObjectURL(new Blob(slices, { type: mime }))
}
