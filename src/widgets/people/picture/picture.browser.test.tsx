/*
 * Checks the crop arithmetic on its own, then drives the whole field in a real browser: a file is
 * put into the hidden input, the square is moved with keys, and the blob handed to `upload` is
 * decoded and its pixels looked at. The two-coloured picture makes it possible to tell from one
 * pixel which part was cut.
 */
import '../../../ground/design/index.css'
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { cropRectFor, initialCropView, panCropView, zoomCropView } from './crop.ts'
import { PictureField } from './PictureField.tsx'

/** Red on the left, blue on the right. */
async function twoColours() {
  const canvas = new OffscreenCanvas(1200, 600)
  const surface = canvas.getContext('2d')
  for (const [at, fillStyle] of ['red', 'blue'].entries()) {
    if (surface) surface.fillStyle = fillStyle
    surface?.fillRect(at * 600, 0, 600, 600)
  }
  return new File([await canvas.convertToBlob()], 'two.png', { type: 'image/png' })
}

function show(upload: (image: Blob) => Promise<void>) {
  const texts = { title: 'Crop', confirmLabel: 'Save picture' }
  const { container } = render(
    <PictureField {...texts} hasPicture={false} upload={upload} onRemove={() => {}}>
      <span />
    </PictureField>,
  )
  // `show` renders at once and returns the function that chooses a file, so a test can pass any
  // file to the same setup.
  return (file: File) => fireEvent.change(container.querySelector('input') ?? container, { target: { files: [file] } })
}

test('the square stays inside the picture', () => {
  const source = { width: 2000, height: 1000 }
  // A zoom of 99 is held to 3.90625, giving a square of 256; the huge pan then stops at the top
  // right, with the centre at 1872, 128.
  const inCorner = panCropView(source, zoomCropView(source, initialCropView(source), 99), 9999, -9999)
  expect(cropRectFor(source, inCorner)).toEqual({ sx: 1744, sy: 0, size: 256 })
  // NaN falls back to zoom 1. The square is 1000 again, so the centre is pushed in from 1872, 128
  // to 1500, 500.
  expect(zoomCropView(source, inCorner, Number.NaN)).toEqual({ zoom: 1, cx: 1500, cy: 500 })
})

test('the square chosen by keyboard is uploaded; the dialog stays until that has worked', async () => {
  // Only the first call rejects; later ones succeed, which lets the second click on Save finish
  // the job.
  const upload = vi.fn(async (_image: Blob) => {}).mockRejectedValueOnce(new Error('Avatar upload failed.'))
  show(upload)(await twoColours())
  await screen.findByRole('application', { name: 'Crop area — 50% from left, 0% from top, zoom 100%' })
  // One `+` is three steps, 1.07³ ≈ 1.225, so 123% and a square of 490. The six fast arrows ask
  // for 240 screen pixels; on a stage 288 wide that is about 408 in the picture, more than the 355
  // left, so the square ends at the right edge.
  await userEvent.keyboard(`+{Shift>}${'{ArrowRight}'.repeat(6)}{/Shift}`)
  screen.getByRole('application', { name: 'Crop area — 100% from left, 50% from top, zoom 123%' })

  await userEvent.click(screen.getByRole('button', { name: 'Save picture' }))
  expect((await screen.findByRole('alert')).textContent).toBe('Avatar upload failed.')
  await userEvent.click(screen.getByRole('button', { name: 'Save picture' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())

  const [image = new Blob()] = upload.mock.lastCall ?? []
  const stored = await createImageBitmap(image)
  const surface = new OffscreenCanvas(1, 1).getContext('2d')
  surface?.drawImage(stored, 0, 0)
  // The fallbacks are chosen to fail: without pixel data, blue minus red would be -255. The real
  // square starts at 710, beyond the red half that ends at 600.
  const [red = 255, , blue = 0] = surface?.getImageData(0, 0, 1, 1).data ?? []
  expect([image.type, stored.width, stored.height, blue - red > 200]).toEqual(['image/webp', 256, 256, true])
})

test('a file that is no picture opens no dialog', async () => {
  show(vi.fn())(new File(['words'], 'notes.png'))
  expect((await screen.findByRole('alert')).textContent).toBe('That file is not an image we can read.')
  expect(screen.queryByRole('dialog')).toBeNull()
})
