/*
 * Checks the form of what clients send about media: digests, sizes, names, keys and the attachment
 * lists of a send. Small checks of one value are combined into checks of records and lists, and as
 * type guards they let the caller use a value that passed as its frame type. None of them reads
 * stored state, so a descriptor that passes here may still name an item that its sender was never
 * granted; `attachmentsOf` decides that.
 */
import type { AttachmentDescriptor, KeyWrap, MediaKeyFields } from '../../shared/frames/index.ts'
import { parseKeyEnvelope } from '../../shared/media/envelope.ts'
import { ciphertextTotalSize, TAG_BYTES } from '../../shared/media/layout.ts'
import { SHA256_HEX_RE } from '../../shared/media/store-names.ts'
import { isCmkSealShape, isEpochNumber, isWrapShape } from '../../shared/media/wrap-formats.ts'
import { type Check, id, listOf, oneOf, optional, shaped, text, textUpTo, time } from '../core/check.ts'

type Element<Name extends keyof MediaKeyFields> = NonNullable<MediaKeyFields[Name]>[number]

export const textThat =
  (holds: (value: string) => boolean): Check<string> =>
  (value): value is string =>
    text(value) && holds(value)

/**
 * Zero passes; fractions, negative numbers and integers too large to be exact don't.
 */
export const byteCount = (value: unknown): value is number => time(value) && Number.isSafeInteger(value) && value >= 0
export const sha256 = textThat((value) => SHA256_HEX_RE.test(value))
export const mime = textUpTo(255)
export const fileName = textUpTo(1024)
export const wrap = textThat(isWrapShape)
export const seal = textThat(isCmkSealShape)
export const wrapsOf = (check: Check<string>) => listOf(shaped<KeyWrap>({ keyId: id, wrap: check }))

export const keyEnvelope = textThat((value) => {
  // The parser may throw on malformed text, which here just means that the value is refused.
  try {
    return value.length <= 512 && Boolean(parseKeyEnvelope(value))
  } catch {
    return false
  }
})

const descriptor = shaped<AttachmentDescriptor>({
  mediaId: id,
  kind: oneOf('image', 'video', 'file', 'voice', 'videonote', 'unknown'),
  mime,
  name: fileName,
  bytes: byteCount,
  sha256,
  w: optional(time),
  h: optional(time),
  blurhash: optional(text),
  durationMs: optional(time),
  waveform: optional(text),
})

/** Of a send. */
export const ATTACHMENT_FIELDS = {
  attachments: optional(listOf(descriptor)),
  mediaKeys: optional(listOf(shaped<Element<'mediaKeys'>>({ mediaId: id, keyEnvelope }))),
  mediaWraps: optional(listOf(shaped<Element<'mediaWraps'>>({ mediaId: id, keyId: id, wrap }))),
  mediaSeals: optional(listOf(shaped<Element<'mediaSeals'>>({ mediaId: id, epoch: isEpochNumber, seal }))),
}

/**
 * The smallest chunk gives the most tags, and so the upper limit. For 40,000 plain bytes, chunks
 * of 16,384 make three, so the object may exceed them by one to three tags.
 */
const MIN_CHUNK_SIZE = 16 * 2 ** 10

/** Limits count plain bytes, so an object may be larger only by the tags of its chunks. */
export const fitsCipherSize = (bytes: number, cipherSize: number): boolean =>
  cipherSize >= bytes + TAG_BYTES && cipherSize <= ciphertextTotalSize(bytes, MIN_CHUNK_SIZE)
