/*
 * Runs real picture files through `prepareImage` and checks size, name, type and content of what
 * comes out. The files are made here, among them a photo with a place in its metadata and a GIF
 * padded to an exact size. The last test checks the base64 reader that the placeholders depend on.
 */
import { thumbHashToApproximateAspectRatio } from 'thumbhash'
import { expect, test } from 'vitest'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { base64ToBytes } from './base64.ts'
import { prepareImage } from './image.ts'
import { testPicture } from './test-files.ts'

const PLACE = '52.52N 13.40E'
const ascii = (text: string) => new TextEncoder().encode(text)

/** As a phone writes it: the pixels lie on their side, and a camera's record says so and names a place. */
async function phonePhoto(w: number, h: number) {
  const turned = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]
  const exif = [...ascii('Exif\0\0'), ...turned, ...ascii(PLACE)]
  const jpeg = await testPicture(w, h)
  // The record goes in right after the first two bytes of the JPEG. The segment's length counts
  // its own two bytes: 45 bytes of record give 47.
  const parts = [jpeg.slice(0, 2), Uint8Array.of(0xff, 0xe1, 0, exif.length + 2, ...exif), jpeg.slice(2)]
  return new File(parts, 'Holiday photo.JPEG', { type: 'image/jpeg' })
}

test('a phone photo is made smaller and upright, and loses its place', async () => {
  // Upright, the picture is 5000 by 3000. The longer side shrinks to 1600, a factor of 0.32, which
  // makes the other 960.
  const prepared = await prepareImage(await phonePhoto(3000, 5000))
  if (!prepared) throw new Error('not prepared')
  const sha256 = await sha256Hex(prepared.bytes)
  expect(prepared).toMatchObject({ name: 'Holiday photo.webp', mime: 'image/webp', w: 1600, h: 960, sha256 })
  const text = new TextDecoder('latin1').decode(prepared.bytes)
  expect([text.slice(8, 12), text.includes(PLACE)]).toEqual(['WEBP', false])
  expect(thumbHashToApproximateAspectRatio(base64ToBytes(prepared.blurhash) ?? [])).toBeGreaterThan(1)
})

// A small picture keeps its size, and a side of 0.32 pixels is held at 1. A name that is only an
// extension becomes "image", and 300 letters are cut to 200.
test.each([
  [600, 400, '.png', { w: 600, h: 400, name: 'image.webp' }],
  [1, 5000, 'a/b.png', { w: 1, h: 1600, name: 'a_b.webp' }],
  [2, 2, 'n'.repeat(300), { name: `${'n'.repeat(200)}.webp` }],
])('%i by %i pixels: the size and the name', async (w, h, name, expected) => {
  expect(await prepareImage(await testPicture(w, h, name))).toMatchObject(expected)
})

test('a GIF goes byte for byte up to the limit, and a photo that is only named so does not', async () => {
  const dot = base64ToBytes('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7') ?? []
  const gif = (size: number) =>
    new File([Uint8Array.from(dot), new Uint8Array(size - dot.length)], 'a.gif', { type: 'image/gif' })
  const prepared = await prepareImage(gif(2 ** 23))
  expect([prepared?.name, prepared?.mime, prepared?.bytes.length]).toEqual(['a.gif', 'image/gif', 2 ** 23])
  // One byte over the limit gives null, since a GIF too large to go unchanged isn't encoded again.
  expect(await prepareImage(gif(2 ** 23 + 1))).toBeNull()
  const photo = new File([await phonePhoto(3000, 5000)], 'b.gif', { type: 'image/gif' })
  expect(await prepareImage(photo)).toMatchObject({ name: 'b.webp', mime: 'image/webp', w: 1600, h: 960 })
})

test('a placeholder that is no standard base64 is refused', () => {
  // "QQ" gives 0x41 with or without padding. A lone digit can't fill a byte, and the other three
  // have characters or padding where the pattern allows none.
  const read = ['QQ', 'QQ==', 'Q', 'QQ-_', 'Q Q=', 'Q=Q='].map((text) => base64ToBytes(text)?.[0])
  expect(read).toEqual([0x41, 0x41, undefined, undefined, undefined, undefined])
})
