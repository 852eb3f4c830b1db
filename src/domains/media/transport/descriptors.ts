// What the server is told of an item before its upload, and what the message says of it.
import type { AttachmentDescriptor, UploadRequestItem } from '../../../../shared/frames/index.ts'
import { isVideoMime, videoLook, WAVEFORM_RE } from '../../../../shared/media/attachments.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../../../shared/media/layout.ts'
import { MEDIA_DIRECT } from '../../../../shared/media/retention.ts'
import { isPreparedFile, type PreparedFile, type PreparedItem } from '../prepared.ts'

export const sizeOf = (item: PreparedItem): number => (isPreparedFile(item) ? item.bytes : item.bytes.length)

const streamedKindOf = ({ note, video, mime }: PreparedFile) =>
  note?.kind ?? (video && isVideoMime(mime) ? 'video' : 'file')

export const requestItemOf = (item: PreparedItem): UploadRequestItem => ({
  ...(isPreparedFile(item) && { kind: streamedKindOf(item) }),
  mime: item.mime,
  bytes: sizeOf(item),
  cipherSize: ciphertextTotalSize(sizeOf(item), DEFAULT_CHUNK_SIZE),
  sha256: item.sha256,
})

type Details = Omit<AttachmentDescriptor, 'mediaId' | 'mime' | 'name' | 'bytes' | 'sha256'>

function noteAttachment({ kind, durationMs, waveform, ...look }: NonNullable<PreparedFile['note']>): Details {
  const base = { kind, durationMs: Math.max(1, Math.round(durationMs || 0)) }
  if (kind === 'videonote') return { ...base, ...videoLook(look) }
  return waveform && WAVEFORM_RE.test(waveform) ? { ...base, waveform } : base
}

function detailsOf(item: PreparedItem): Details {
  if (!isPreparedFile(item))
    return { kind: 'image', w: item.w, h: item.h, ...(item.blurhash && { blurhash: item.blurhash }) }
  if (item.note) return noteAttachment(item.note)
  const kind = streamedKindOf(item)
  return kind === 'video' ? { kind, ...videoLook(item.video ?? {}) } : { kind }
}

export function descriptorOf(mediaId: string, item: PreparedItem): AttachmentDescriptor {
  const { mime, name, sha256 } = item
  return { mediaId, mime, name, bytes: sizeOf(item), sha256, ...detailsOf(item) }
}

/** Tells the server nothing of the content: no name, placeholder or waveform. */
export function directDescriptor(mediaId: string, item: PreparedItem): AttachmentDescriptor {
  const { blurhash, waveform, ...descriptor } = descriptorOf(mediaId, item)
  return { ...descriptor, name: '', retention: MEDIA_DIRECT }
}
