import type { AttachmentDescriptor, ServerFeatures } from '../../../shared/frames/index.ts'
import { extForMime, type ForwardLoad, type MediaClient, type PreparedFile } from '../../domains/media/index.ts'

const FEATURE_OF_FILE_KIND = new Map<AttachmentDescriptor['kind'], keyof ServerFeatures>([
  ['file', 'unifiedFiles'],
  ['video', 'videoAttachments'],
  ['voice', 'voiceNotes'],
  ['videonote', 'videoNotes'],
])

const FAILED: ForwardLoad = { outcome: 'failed' }

/** Makes one attachment of `senderId` ready to be uploaded again. */
export async function loadForForward(
  media: MediaClient,
  features: ServerFeatures,
  attachment: AttachmentDescriptor,
  senderId: string,
): Promise<ForwardLoad> {
  const feature = FEATURE_OF_FILE_KIND.get(attachment.kind)
  if (!feature && attachment.kind !== 'image') return FAILED
  if (attachment.retention === 'direct') return loadDirect(media, attachment, senderId)
  if (!feature) return loadImage(media, attachment, senderId)
  if (features[feature] !== true) return FAILED

  const { outcome } = await media.ensureLocalFile(attachment, senderId)
  if (outcome === 'ready') return storedFile(media, attachment, senderId)
  return outcome === 'cancelled' ? FAILED : { outcome }
}

/** No server has it, so it goes only if this device holds a copy. */
async function loadDirect(
  media: MediaClient,
  attachment: AttachmentDescriptor,
  senderId: string,
): Promise<ForwardLoad> {
  if (!media.directOn) return FAILED
  const { kind, mediaId, mime } = attachment
  const held = await (kind === 'image'
    ? media.hasLocal(mediaId, mime, senderId)
    : media.hasLocalFile(mediaId, senderId))
  if (!held) return { outcome: 'expired' }

  const named = { ...attachment, name: attachment.name || (media.directName(mediaId) ?? '') }
  return kind === 'image' ? loadImage(media, named, senderId) : storedFile(media, named, senderId)
}

async function loadImage(media: MediaClient, image: AttachmentDescriptor, senderId: string): Promise<ForwardLoad> {
  const { outcome } = await media.ensureLocal(image, senderId)
  if (outcome !== 'ready') return { outcome }

  const { mediaId, name, mime, w, h, sha256, blurhash = '' } = image
  const copy = await media.readLocal(mediaId, mime, senderId)
  if (!copy || copy.bytes.length !== image.bytes) return FAILED
  const bytes = new Uint8Array(copy.bytes)
  return { outcome, item: { name, mime, ext: extForMime(mime), bytes, w, h, sha256, blurhash, previewUrl: '' } }
}

function storedFile(media: MediaClient, file: AttachmentDescriptor, senderId: string): ForwardLoad {
  const { mediaId, name, mime, bytes, sha256 } = file
  const source = media.fileSource(mediaId, senderId, bytes)
  return { outcome: 'ready', item: { kind: 'file', source, name, mime, bytes, sha256, ...mediaDetailsOf(file) } }
}

function mediaDetailsOf(file: AttachmentDescriptor): Pick<PreparedFile, 'video' | 'note'> {
  const { kind, w, h, durationMs, waveform, blurhash, retention } = file
  if (kind === 'video') return { video: { w, h, durationMs, ...(retention !== 'direct' && { blurhash }) } }
  if (kind === 'voice') return { note: { kind, durationMs, waveform } }
  return kind === 'videonote' ? { note: { kind, durationMs, w, h, blurhash } } : {}
}
