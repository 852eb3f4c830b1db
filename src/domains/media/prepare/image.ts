// A picked picture, made ready to be sent. Only its pixels are encoded again, so a photo's location stays behind.
import { MAX_MEDIA_IMAGE_BYTES } from '../../../../shared/limits.ts'
import { PREPARABLE_MIMES } from '../../../../shared/media/attachments.ts'
import { TRAILING_EXT_RE } from '../../../../shared/media/file-names.ts'
import { isBearable, readPicture } from '../../../../shared/media/picture-size.ts'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { cutText } from '../../../../shared/text.ts'
import type { PreparedImage } from '../prepared.ts'
import { drawWithin, encode } from './surface.ts'
import { computeThumbhash } from './thumbhash.ts'

const MEDIA_MAX_DIM = 1600
const MEDIA_QUALITY_STEPS = [0.82, 0.72, 0.62, 0.52, 0.42]
const MAX_DISPLAY_NAME_BASE = 200

interface Encoded {
  blob: Blob
  ext: 'webp' | 'gif'
  pixels: ImageBitmap | OffscreenCanvas
}

function safeName(name: string, ext: string): string {
  const stem = cutText(name.replace(/[/\\]/g, '_').trim(), MAX_DISPLAY_NAME_BASE).replace(TRAILING_EXT_RE, '')
  return `${stem.trim() || 'image'}.${ext}`
}

async function asWebp(bitmap: ImageBitmap): Promise<Encoded | null> {
  const pixels = drawWithin(bitmap, bitmap.width, bitmap.height, MEDIA_MAX_DIM)?.canvas
  if (!pixels) throw new Error('canvas unavailable')
  for (const quality of MEDIA_QUALITY_STEPS) {
    const blob = await encode(pixels, 'image/webp', quality)
    if (blob && blob.size <= MAX_MEDIA_IMAGE_BYTES) return { blob, ext: 'webp', pixels }
  }
  return null
}

/** Byte for byte, so that it stays animated. A photo may only be named so, and still holds its location. */
async function asGif(file: File, pixels: ImageBitmap): Promise<Encoded | null> {
  if (file.size > MAX_MEDIA_IMAGE_BYTES) return null
  const header = readPicture(new Uint8Array(await file.arrayBuffer()))
  return header?.moves && isBearable(header) ? { blob: file, ext: 'gif', pixels } : asWebp(pixels)
}

async function described(name: string, { blob, ext, pixels }: Encoded): Promise<PreparedImage> {
  const { width: w, height: h } = pixels
  const mime = `image/${ext}`
  const bytes = new Uint8Array(await blob.arrayBuffer())
  const facts = { w, h, sha256: await sha256Hex(bytes), blurhash: computeThumbhash(pixels, w, h) }
  const previewUrl = URL.createObjectURL(new Blob([bytes], { type: mime }))
  return { name: safeName(name, ext), mime, ext, bytes, ...facts, previewUrl }
}

/** Null when it is no picture or can't be made small enough; fails when it can't be decoded. */
export async function prepareImage(file: File): Promise<PreparedImage | null> {
  if (!PREPARABLE_MIMES.includes(file.type)) return null
  const bitmap = await createImageBitmap(file)
  try {
    if (bitmap.width <= 0 || bitmap.height <= 0) return null
    const encoded = await (file.type === 'image/gif' ? asGif(file, bitmap) : asWebp(bitmap))
    return encoded && (await described(file.name, encoded))
  } finally {
    bitmap.close()
  }
}
