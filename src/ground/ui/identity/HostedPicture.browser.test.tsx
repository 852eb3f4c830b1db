import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Avatar } from './index.ts'

function painted(side: number, type = 'image/png') {
  const canvas = new OffscreenCanvas(side, side)
  canvas.getContext('2d')
  return canvas.convertToBlob({ type })
}

const u16 = (value: number) => [value & 255, value >> 8]
const u32 = (value: number) => [...u16(value & 0xffff), ...u16(value >>> 16)]
const entry = (tag: number, type: number, value: number) => [...u16(tag), ...u16(type), ...u32(1), ...u32(value)]

/** 2400 by 2400 pixels, of which its metadata makes 240 by 240 at 720 dots an inch. */
async function understatedJpeg() {
  const resolutionAt = 62
  const sizeAt = resolutionAt + 8
  const resolution = [entry(0x11a, 5, resolutionAt), entry(0x11b, 5, resolutionAt), entry(0x128, 3, 2)]
  const size = [entry(0xa002, 4, 240), entry(0xa003, 4, 240)]
  const metadata = [
    [0x49, 0x49, 42, 0, ...u32(8)],
    [...u16(4), ...resolution.flat(), ...entry(0x8769, 4, sizeAt), ...u32(0)],
    [...u32(720), ...u32(1)],
    [...u16(2), ...size.flat(), ...u32(0)],
  ].flat()
  const segment = new Uint8Array([0xff, 0xe1, 0, metadata.length + 8, 0x45, 0x78, 0x69, 0x66, 0, 0, ...metadata])
  const file = await painted(2400, 'image/jpeg')
  return new Blob([file.slice(0, 2), segment, file.slice(2)], { type: 'image/jpeg' })
}

test.each([
  ['shows', () => painted(256), ''],
  ['gives way to the letter when it is huge', () => painted(2049), 'A'],
  ['gives way to the letter when it is huge and says otherwise', understatedJpeg, 'A'],
])('an uploaded picture %s', async (_, make, letter) => {
  const { container } = render(<Avatar name="Ada" avatarUrl={URL.createObjectURL(await make())} />)
  const picture = screen.getByAltText('')
  const isSeen = () => picture.checkVisibility({ visibilityProperty: true })
  expect(isSeen()).toBe(false)
  await expect.poll(() => [container.textContent, isSeen()]).toEqual([letter, letter === ''])
})

test('a picture that stands beside many messages is read once', async () => {
  const read = vi.spyOn(window, 'fetch')
  const avatarUrl = URL.createObjectURL(await painted(256))
  const { container } = render([1, 2, 3].map((row) => <Avatar key={row} name="Ada" avatarUrl={avatarUrl} />))
  const seen = () =>
    [...container.querySelectorAll('img')].map((each) => each.checkVisibility({ visibilityProperty: true }))
  await expect.poll(seen).toEqual([true, true, true])
  expect(read).toHaveBeenCalledOnce()
})
