// The input and the result of an upload.
import type { AttachmentDescriptor, MediaKeyFields } from '../../../shared/frames/index.ts'

export interface ByteSource {
  size: number
  read(start: number, end: number): Promise<Uint8Array>
}

export interface PreparedImage {
  name: string
  mime: string
  /** Its extension in the media store. */
  ext: string
  bytes: Uint8Array
  w?: number
  h?: number
  sha256: string
  /** May be empty, as may `previewUrl`. */
  blurhash: string
  previewUrl: string
}

type Look = Pick<AttachmentDescriptor, 'w' | 'h' | 'durationMs' | 'blurhash'>

/** A file, a video or a note: read in slices, never held whole. */
export interface PreparedFile {
  kind: 'file'
  source: ByteSource
  name: string
  mime: string
  bytes: number
  sha256: string
  video?: Look
  note?: Look & { kind: 'voice' | 'videonote'; waveform?: string }
}

export type PreparedItem = PreparedImage | PreparedFile

/** The result of loading an item onto this device. */
export type LoadOutcome =
  'ready' | 'retry' | 'need-key' | 'deleted' | 'expired' | 'not-allowed' | 'key-unavailable' | 'requested' | 'failed'

export interface UploadRefusal {
  reason: string
  usedBytes?: number
  quotaBytes?: number
}

export interface UploadedMedia {
  /** In the order of the items. */
  attachments: AttachmentDescriptor[]
  keys: MediaKeyFields
}

/** `tier` is the retention that the server granted, which may not be the one asked for. */
export type UploadResult = { ok: true; media: UploadedMedia; tier?: string } | { ok: false; refusal?: UploadRefusal }
