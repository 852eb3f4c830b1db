import { rgbaToThumbHash } from 'thumbhash'
import { MAX_BLURHASH_LEN } from '../../../../shared/media/attachments.ts'
import { bytesToBase64 } from './base64.ts'
import { drawWithin } from './surface.ts'

const THUMB_MAX_DIM = 100 // the most that the encoder takes

/** The placeholder that is shown until the picture has loaded. Empty when it can't be made. */
export function computeThumbhash(source: CanvasImageSource, width: number, height: number): string {
  const copy = drawWithin(source, width, height, THUMB_MAX_DIM)
  if (!copy) return ''
  const pixels = copy.getImageData(0, 0, copy.canvas.width, copy.canvas.height)
  return bytesToBase64(rgbaToThumbHash(pixels.width, pixels.height, pixels.data)).slice(0, MAX_BLURHASH_LEN)
}
