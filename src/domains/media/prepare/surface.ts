import { fitWithin } from '../../../../shared/fit.ts'

/** A copy of `source` that fits within `maxSide`; null when no drawing surface can be had. */
export function drawWithin(source: CanvasImageSource, width: number, height: number, maxSide: number) {
  const { w, h } = fitWithin(width, height, maxSide)
  const surface = new OffscreenCanvas(Math.max(1, w), Math.max(1, h)).getContext('2d')
  if (!surface) return null
  surface.imageSmoothingQuality = 'high'
  surface.drawImage(source, 0, 0, surface.canvas.width, surface.canvas.height)
  return surface
}

/** Null when the encoder fails. */
export const encode = (canvas: OffscreenCanvas, type: string, quality: number): Promise<Blob | null> =>
  canvas.convertToBlob({ type, quality }).catch(() => null)
