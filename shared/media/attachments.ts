// What an attachment may be: its kinds, types and bounds.
import type { AttachmentDescriptor } from '../frames/index.ts'
import { MAX_MEDIA_FILE_BYTES, MAX_MEDIA_IMAGE_BYTES } from '../limits.ts'

export const DRAWN_ATTACHMENT_KINDS = ['image', 'file', 'video'] as const
export const NOTE_ATTACHMENT_KINDS = ['voice', 'videonote'] as const
export const DESKTOP_DRAWN_KINDS = [...DRAWN_ATTACHMENT_KINDS, ...NOTE_ATTACHMENT_KINDS] as const

/**
 * Without a second argument, voice and video notes count as unknown. Callers that handle them must
 * pass a list that has them.
 */
export const isKnownAttachmentKind = (
  { kind }: { kind: string },
  kinds: readonly string[] = DRAWN_ATTACHMENT_KINDS,
): boolean => kinds.includes(kind)

export const imageAttachments = (attachments: readonly AttachmentDescriptor[]): AttachmentDescriptor[] =>
  attachments.filter(({ kind }) => kind === 'image')

const VIDEO_MIMES = ['video/mp4', 'video/webm']
const VOICE_MIMES = ['audio/webm', 'audio/mp4']
export const PREPARABLE_MIMES: readonly string[] = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
export const DEFAULT_FILE_MIME = 'application/octet-stream'
const MAX_FILE_MIME_LEN = 100
/**
 * Lower case only, with no spaces or parameters, so normalizeFileMime has to strip, trim and lower
 * the string before this test.
 */
const FILE_MIME_RE = /^[a-z0-9][a-z0-9!#$&^_.+-]*\/[a-z0-9][a-z0-9!#$&^_.+-]*$/

/**
 * An exact match: "video/webm;codecs=vp9" fails until normalizeFileMime has cut it down to
 * "video/webm".
 */
export const isVideoMime = (mime: string): boolean => VIDEO_MIMES.includes(mime)
export const isVoiceMime = (mime: string): boolean => VOICE_MIMES.includes(mime)

/**
 * "Text/Plain; charset=utf-8" becomes "text/plain". The s flag lets the cut run across line
 * breaks. An empty, overlong or malformed type falls back to DEFAULT_FILE_MIME.
 */
export function normalizeFileMime(reported = ''): string {
  const mime = reported.replace(/;.*/s, '').trim().toLowerCase()
  return mime.length <= MAX_FILE_MIME_LEN && FILE_MIME_RE.test(mime) ? mime : DEFAULT_FILE_MIME
}

export const isPlausibleFileSize = (bytes: number): boolean => bytes > 0 && bytes <= MAX_MEDIA_FILE_BYTES
export const isPlausibleMediaSize = (bytes: number): boolean => bytes > 0 && bytes <= MAX_MEDIA_IMAGE_BYTES

/** One character for each bar of a voice note. */
export const WAVEFORM_RE = /^[A-Za-z0-9_-]{16,128}$/
export const MAX_BLURHASH_LEN = 40
const MAX_VIDEO_DURATION_MS = 86_400_000
const MAX_VIDEO_SIDE = 65_535

export type VideoLook = Pick<AttachmentDescriptor, 'w' | 'h' | 'durationMs' | 'blurhash'>

/**
 * The range is checked before rounding: 1.4 gives 1, but 0.6 gives undefined rather than 1. NaN
 * fails the comparisons too. A number that comes back is at least 1, so videoLook can test it for
 * truth.
 */
const wholeUpTo = (max: number, value: number | undefined) =>
  value !== undefined && value >= 1 && value <= max ? Math.round(value) : undefined

/** Only the fields that are within their bounds. Width and height count as a pair. */
export function videoLook(look: VideoLook): VideoLook {
  const w = wholeUpTo(MAX_VIDEO_SIDE, look.w)
  const h = wholeUpTo(MAX_VIDEO_SIDE, look.h)
  const durationMs = wholeUpTo(MAX_VIDEO_DURATION_MS, look.durationMs)
  const { blurhash } = look
  // A failed field is left out instead of being set to undefined. With w 1920, h 0 and durationMs
  // 5000, the result is just the duration. A blurhash is judged by its length, not its content.
  return {
    ...(w && h && { w, h }),
    ...(durationMs && { durationMs }),
    ...(blurhash && blurhash.length <= MAX_BLURHASH_LEN && { blurhash }),
  }
}
