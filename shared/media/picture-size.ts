// A received picture's size, read from its header as the browser reads it. A few kilobytes can hold gigabytes of
// pixels, and an element that has the bytes decodes them all.

type Size = [width: number, height: number]

const textAt = (view: DataView, at: number, length: number) =>
  String.fromCharCode(...new Uint8Array(view.buffer, view.byteOffset + at, length))

const GIF_EXTENSION = 0x21

/** A first frame that reaches beyond the picture makes it larger. */
function gifSize(view: DataView): Size {
  const flags = view.getUint8(10)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0) // after the colour table
  while (view.getUint8(at) === GIF_EXTENSION) {
    at += 2
    while (view.getUint8(at) > 0) at += view.getUint8(at) + 1
    at++
  }
  const side = (axis: 0 | 2) =>
    Math.max(view.getUint16(6 + axis, true), view.getUint16(at + 1 + axis, true) + view.getUint16(at + 5 + axis, true))
  return [side(0), side(2)]
}

const JPEG_WITHOUT_LENGTH = [0x00, 0x01, 0xd0, 0xd1, 0xd2, 0xd3, 0xd4, 0xd5, 0xd6, 0xd7]
const JPEG_TABLES = [0xc4, 0xc8, 0xcc] // among the markers of frames

function jpegSize(view: DataView): Size {
  let at = 2
  for (;;) {
    while (view.getUint8(at) !== 0xff) at++
    while (view.getUint8(at) === 0xff) at++
    const marker = view.getUint8(at++)
    if (marker >= 0xc0 && marker <= 0xcf && !JPEG_TABLES.includes(marker))
      return [view.getUint16(at + 5), view.getUint16(at + 3)]
    if (!JPEG_WITHOUT_LENGTH.includes(marker)) at += view.getUint16(at)
  }
}

function webpSize(view: DataView): Size {
  const low14 = (bits: number) => bits & 0x3fff
  switch (textAt(view, 12, 4)) {
    case 'VP8X':
      return [(view.getUint32(24, true) & 0xffffff) + 1, (view.getUint32(26, true) >>> 8) + 1]
    case 'VP8L':
      return [low14(view.getUint32(21, true)) + 1, low14(view.getUint32(21, true) >>> 14) + 1]
    default:
      return [low14(view.getUint16(26, true)), low14(view.getUint16(28, true))]
  }
}

function pngMoves(view: DataView): boolean {
  for (let at = 8; ; at += 12 + view.getUint32(at)) {
    const chunk = textAt(view, at + 4, 4)
    if (chunk === 'acTL' || chunk === 'IDAT') return chunk === 'acTL'
  }
}

const WEBP_ANIMATION = 0x02
const webpMoves = (view: DataView) => textAt(view, 12, 4) === 'VP8X' && (view.getUint8(20) & WEBP_ANIMATION) !== 0

interface Format {
  type: 'png' | 'gif' | 'jpeg' | 'webp'
  start: string
  size(view: DataView): Size
  /** Whether it may be animated. */
  moves(view: DataView): boolean
}

const FORMATS: Format[] = [
  { type: 'png', start: '\x89PNG', size: (view) => [view.getUint32(16), view.getUint32(20)], moves: pngMoves },
  { type: 'gif', start: 'GIF8', size: gifSize, moves: () => true },
  { type: 'jpeg', start: '\xff\xd8\xff', size: jpegSize, moves: () => false },
  { type: 'webp', start: 'RIFF', size: webpSize, moves: webpMoves },
]

interface PictureHeader {
  type: Format['type']
  size: Size
  moves: boolean
}

/** Null for what is no picture, and for formats that no client sends. */
export function readPicture({ buffer, byteOffset, byteLength }: Uint8Array): PictureHeader | null {
  const view = new DataView(buffer, byteOffset, byteLength)
  try {
    const format = FORMATS.find(({ start }) => textAt(view, 0, start.length) === start)
    return format ? { type: format.type, size: format.size(view), moves: format.moves(view) } : null
  } catch {
    return null // it ends within its header
  }
}

const MAX_PIXELS = 2 ** 24 // 64 MiB when decoded
const MAX_MOVING_PIXELS = 1600 ** 2 // every frame is decoded anew, and clients send only GIFs that move

/** Whether a message shows a picture of that size. */
export const isBearable = ({ type, size: [width, height], moves }: PictureHeader): boolean =>
  width * height <= (moves && type !== 'gif' ? MAX_MOVING_PIXELS : MAX_PIXELS)

export function isPictureWithin(picture: Uint8Array, maxPixels: number): boolean {
  const [width, height] = readPicture(picture)?.size ?? [Infinity, Infinity]
  return width * height <= maxPixels
}
