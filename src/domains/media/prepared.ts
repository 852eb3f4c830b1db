// The input and the result of an upload.
import type { AttachmentDescriptor, MediaKeyFields } from '../../../shared/frames/index.ts'
import type { VideoLook } from '../../../shared/media/attachments.ts'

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

/** A file, a video or a note: read in slices, never held whole. */
export interface PreparedFile {
  kind: 'file'
  source: ByteSource
  name: string
  mime: string
  bytes: number
  sha256: string
  /** Too large for the server, or staged for Direct only. */
  directOnly?: true
  video?: VideoLook
  note?: VideoLook & { kind: 'voice' | 'videonote'; waveform?: string }
}

export type PreparedItem = PreparedImage | PreparedFile

export const isPreparedFile = (item: PreparedItem): item is PreparedFile => 'kind' in item

export interface RecordedNote {
  kind: 'voice' | 'videonote'
  mime: string
  bytes: Uint8Array
  durationMs: number
  waveform?: string
  w?: number
  h?: number
  blurhash?: string
}

/** The result of loading an item onto this device. */
export type LoadOutcome =
  'ready' | 'retry' | 'need-key' | 'deleted' | 'expired' | 'not-allowed' | 'key-unavailable' | 'requested' | 'failed'

export interface Load<Outcome = LoadOutcome> {
  outcome: Outcome
  /** How long the server asks us to wait. */
  retryAfterMs?: number
}

export type FileLoad = Load<LoadOutcome | 'cancelled'>

export interface UploadWatch {
  /** From 0 to 1, by bytes. */
  onProgress?(fraction: number): void
  signal?: AbortSignal
}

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
