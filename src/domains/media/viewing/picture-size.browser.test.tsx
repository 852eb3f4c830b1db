/*
 * Checks in a real browser that the size read from a picture's bytes matches what the browser
 * itself reports. Each case makes its file on the spot, so no fixtures are needed. The file is
 * decoded by an `Image` and parsed by `readPicture`, and the two results are compared.
 */
import { expect, test } from 'vitest'
import { readPicture } from '../../../../shared/media/picture-size.ts'

/**
 * The canvas is 300 by 200, so width and height can't be swapped unnoticed.
 */
async function painted(type: string, quality: number, colour: string) {
  const canvas = new OffscreenCanvas(300, 200)
  const surface = canvas.getContext('2d')
  if (surface) surface.fillStyle = colour
  surface?.fillRect(0, 0, 300, 200)
  return canvas.convertToBlob({ type, quality })
}

/** One that claims to be a single pixel, with a first frame of 40 by 30 at 50 from the left, after a comment. */
function overreachingGif() {
  const [screen, comment, frame] = [
    [1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255],
    [0x21, 0xfe, 2, 0x2c, 0x2c, 1, 0x2c, 0],
    [0x2c, 50, 0, 0, 0, 40, 0, 30, 0, 0, 2, 2, 0x4c, 1, 0, 0x3b],
  ]
  return new Blob(['GIF89a', new Uint8Array([...screen, ...comment, ...frame])], { type: 'image/gif' })
}

test.each([
  ['a JPEG', () => painted('image/jpeg', 0.8, 'teal')],
  ['a PNG', () => painted('image/png', 1, 'teal')],
  ['a WebP', () => painted('image/webp', 0.8, 'teal')],
  ['a WebP without loss', () => painted('image/webp', 1, 'teal')],
  ['a WebP that one can see through', () => painted('image/webp', 0.8, '#0088')],
  ['a GIF whose frame is larger than itself', overreachingGif],
])('the size read from %s is the one that the browser shows', async (_, make) => {
  const file = await make()
  const picture = new Image()
  picture.src = URL.createObjectURL(file)
  // The natural size is 0 until the picture has loaded, so the comparison has to wait.
  await new Promise((resolve) => picture.addEventListener('load', resolve))
  const bytes = new Uint8Array(await file.arrayBuffer())
  expect(readPicture(bytes)).toMatchObject({
    size: [picture.naturalWidth, picture.naturalHeight],
    moves: file.type === 'image/gif',
  })
  // Twelve bytes are too few to hold a size in these files; the reader must answer null instead of
  // throwing or guessing.
  expect(readPicture(bytes.subarray(0, 12))).toBeNull()
})
