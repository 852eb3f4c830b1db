/*
 * Loads a chosen file into an image element, and later draws a square of it into a small WebP. The
 * object URL made while decoding backs the picture for as long as it is shown, so whoever holds
 * the source must call `dispose` when done.
 */
import { MAX_AVATAR_BYTES } from '../../../../shared/limits.ts'
import { AVATAR_EDGE, type CropRect, type Extent } from './crop.ts'

const AVATAR_QUALITY_STEPS = [0.9, 0.8, 0.7, 0.6, 0.5, 0.4]

export interface AvatarSource extends Extent {
  url: string
  el: HTMLImageElement
  dispose(): void
}

export async function decodeAvatarSource(file: Blob): Promise<AvatarSource> {
  const url = URL.createObjectURL(file)
  const dispose = () => URL.revokeObjectURL(url)
  const el = new Image()
  // Resolves to `false` on failure instead of rejecting, so that a single path below revokes the
  // URL for unreadable and for empty pictures.
  const loaded = await new Promise<boolean>((resolve) => {
    el.onload = () => resolve(true)
    el.onerror = () => resolve(false)
    el.src = url
  })
  const { naturalWidth: width, naturalHeight: height } = el
  if (loaded && width > 0 && height > 0) return { url, el, width, height, dispose }
  dispose()
  throw new Error(loaded ? 'empty image' : 'That file is not an image we can read.')
}

/** Drawn afresh, so nothing of the file's metadata is in it. */
export async function encodeAvatar({ el }: AvatarSource, { sx, sy, size }: CropRect): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width: AVATAR_EDGE, height: AVATAR_EDGE })
  const surface = canvas.getContext('2d')
  if (!surface) throw new Error('canvas unavailable')
  surface.imageSmoothingQuality = 'high'
  surface.drawImage(el, sx, sy, size, size, 0, 0, AVATAR_EDGE, AVATAR_EDGE)
  // From best to worst, so the first result within the limit is also the best that fits. A `null`
  // from `toBlob` simply moves on to the next step.
  for (const quality of AVATAR_QUALITY_STEPS) {
    const image = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/webp', quality))
    if (image && image.size <= MAX_AVATAR_BYTES) return image
  }
  throw new Error('image too large to fit the avatar size limit')
}
