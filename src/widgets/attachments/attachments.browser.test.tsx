/*
 * Runs the album in a real browser, because the checks depend on laid-out sizes, focus, dragging,
 * image decoding and video recording. `show` fills a played media client with a file for each
 * attachment and then draws the album, either bare or inside a popover. A test can replace single
 * client methods through `changes`, or the stored file through `file`. Views arrive lazily, so
 * most results are polled for and not read at once.
 */
import '../../ground/design/index.css'
import { cleanup, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { type MediaClient, MediaProvider, SAVE_FAILED_TEXT } from '../../domains/media/index.ts'
import { described, playedMedia } from '../../domains/media/viewing/test-media.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import { Popover, usePopover } from '../../ground/ui/overlay/index.ts'
import { MediaAlbum } from './index.ts'

beforeEach(() => page.viewport(900, 800))

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Names count from 1: `pictures(3)` gives p1, p2 and p3.
 */
const pictures = (count: number) => Array.from({ length: count }, (_, at) => described(`p${at + 1}`))

const Album = ({ attachments }: { attachments: AttachmentDescriptor[] }) => (
  <MediaAlbum attachments={attachments} senderId="ann" senderName="Ann" selfId="ben" conversationRef="dm:ann" />
)

function InPopover({ attachments }: { attachments: AttachmentDescriptor[] }) {
  const { trigger, popover } = usePopover()
  return (
    <>
      <button type="button" {...trigger}>
        Media
      </button>
      <Popover {...popover} aria-label="Panel">
        <Album attachments={attachments} />
      </Popover>
    </>
  )
}

async function show(
  attachments: AttachmentDescriptor[],
  Host = Album,
  changes: Partial<MediaClient> = {},
  file?: Blob,
) {
  const { client, stored } = playedMedia(changes)
  const canvas = new OffscreenCanvas(300, 300)
  // Asking for a context is enough, the result isn't needed: a browser may refuse `convertToBlob`
  // on a canvas that never had one.
  canvas.getContext('2d')
  // The files are stored before the render, so the first look at the store already finds them.
  for (const { mediaId } of attachments) stored.set(mediaId, file ?? (await canvas.convertToBlob()))
  render(
    <ToastProvider>
      <MediaProvider value={client}>
        <Host attachments={attachments} />
      </MediaProvider>
    </ToastProvider>,
  )
}

// The sizes fit an album 550 px wide with gaps of 3 px: two columns give (550 − 3) / 2 = 273.5, so
// 274, and three give (550 − 6) / 3 ≈ 181.3, so 181. A wide picture of 4000 × 1000 gets 550 / 4 =
// 137.5, so 138. Eleven pictures give ten tiles, as the album cuts its list.
test.each([
  [[described('wide', { w: 4000, h: 1000 })], ['550x138']],
  [[described('tall', { w: 300, h: 600 })], ['250x500']],
  [pictures(3), ['366x366', '181x181', '181x181']],
  [pictures(4), Array(4).fill('274x274')],
  [pictures(11), Array(10).fill('181x181')],
])('an album gives its pictures their sizes (%#)', async (attachments, sizes) => {
  await show(attachments)
  // `queryAllByRole` gives an empty list while nothing is drawn, so the poll goes on instead of
  // throwing.
  const boxes = () => screen.queryAllByRole('button').map((tile) => tile.getBoundingClientRect())
  await expect
    .poll(() => boxes().map(({ width, height }) => `${Math.round(width)}x${Math.round(height)}`))
    .toEqual(sizes)
})

test('the lightbox goes round, keeps the focus, and leaves the panel that it came from open', async () => {
  await show(pictures(3), InPopover)
  await button('Media').click()
  await button('Open image p3.png').click()
  // Next on the last picture goes round to the first.
  await button('Next image').click()
  await expect.element(page.getByRole('dialog', { name: 'p1.png' })).toHaveTextContent('1 / 3')
  // Two steps back from p1 go round through p3 to p2. Tab then has to land inside the lightbox and
  // not in the panel behind it.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Tab}')
  await expect.element(button('Save image')).toHaveFocus()

  const lightbox = page.getByRole('dialog', { name: 'p2.png' })
  // The press begins on the picture and ends near the lightbox's edge. That must count as a drag,
  // not as a click beside the picture that closes it.
  await userEvent.dragAndDrop(lightbox.getByRole('img'), lightbox, { targetPosition: { x: 20, y: 100 } })
  await expect.element(lightbox).toBeVisible()
  // One Escape may close only the lightbox. The focus goes back to p3, the tile that opened it,
  // although p2 was shown last; that tile can only take it while the panel is still open.
  await userEvent.keyboard('{Escape}')
  await expect.element(lightbox).not.toBeInTheDocument()
  await expect.element(button('Open image p3.png')).toHaveFocus()
})

test('of several large GIFs on the screen only as many move as the window can draw', async () => {
  // A GIF holds its width and height with the low byte first: 2000 becomes 208 and 7, as 7 × 256 +
  // 208 = 2000. The pair is used twice, for a square.
  const side = [2000 & 255, 2000 >> 8]
  const frame = [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x4c, 1, 0, 0x3b]
  const gif = new Uint8Array([
    ...new TextEncoder().encode('GIF89a'),
    ...side,
    ...side,
    0x80,
    0,
    0,
    0,
    0,
    0,
    255,
    255,
    255,
    ...frame,
  ])
  await show(pictures(3), Album, { readLocal: async () => ({ mime: 'image/gif', bytes: gif }) })
  // A moving GIF is an `IMG`, and one held still is a `CANVAS`. Sorting makes the check
  // independent of which of the three is held.
  const drawn = () =>
    screen
      .queryAllByRole('img')
      .map(({ tagName }) => tagName)
      .sort()
  await expect.poll(drawn).toEqual(['CANVAS', 'IMG', 'IMG'])
  // The still copy is 800 wide and not 2000, so it is drawn smaller than its source.
  await expect.poll(() => document.querySelector('canvas')?.width).toBe(800)
})

test('a file shows a name that hides nothing, and a failed save is told', async () => {
  // U+202E turns the text after it around, so this name would read as "billexe.pdf" and hide that
  // it is a program. The button below must name it without that character.
  const file = described('f', { kind: 'file', name: 'bill\u202efdp.exe' })
  await show([file], Album, { exportLocalFile: () => Promise.reject(new Error('export failed')) })
  await button('Save billfdp.exe as…').click()
  await expect.element(page.getByText(SAVE_FAILED_TEXT).first()).toBeInTheDocument()
})

test('a double click starts the download of a video, and does not cancel it', async () => {
  const cancelFile = vi.fn()
  // With no local file and no automatic download, the tile stays at Play until it is pressed.
  const missing = { hasLocalFile: async () => false, shouldAutoDownloadFile: () => false }
  // The promise never settles, which keeps the download running while the test looks for Cancel.
  const changes = { ...missing, cancelFile, ensureLocalFile: () => new Promise<never>(() => {}) }
  await show([described('f', { kind: 'video', mime: 'video/mp4', name: 'f.mp4' })], Album, changes)
  // Both clicks hit the same element, which has turned from Play into Cancel by the second one.
  await button('Play f.mp4').dblClick()
  await expect.element(button('Cancel downloading f.mp4')).toBeVisible()
  expect(cancelFile).not.toHaveBeenCalled()
})

async function recordMp4(width: number, height: number): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const picture = canvas.getContext('2d')
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/mp4;codecs=vp9' })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve))
  recorder.start(100)
  // A captured canvas gives a frame only when something is painted on it, so the same pixel is
  // painted again every 50 ms.
  const drawing = setInterval(() => picture?.fillRect(0, 0, 1, 1), 50)
  await expect.poll(() => parts.some(({ size }) => size > 0)).toBe(true)
  clearInterval(drawing)
  recorder.stop()
  // The recorder hands over its last data before the stop event, so the parts are complete only
  // after this wait.
  await ended
  return new Blob(parts)
}

test('an MP4 note loops by itself, but one with frames beyond full HD is given back until a tap', async () => {
  const video = () => document.querySelector('video')
  async function showNote(width: number, height: number) {
    const file = await recordMp4(width, height)
    const fields = { kind: 'videonote', mime: 'video/mp4', bytes: file.size } as const
    await show([described('n', fields)], Album, {}, file)
  }
  // The first note stays within full HD, so it plays without a tap.
  await showNote(480, 480)
  await expect.poll(video).toMatchObject({ videoWidth: 480, paused: false, loop: true, muted: true })
  // Without this the first note's player would stay in the document, and `video()` would find it
  // instead of the second one.
  cleanup()

  // The spy starts after the cleanup, so URLs given back during it don't count towards the one
  // expected below.
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  await showNote(2000, 1200)
  await expect.poll(() => revoke.mock.calls.length).toBe(1)
  await expect.poll(video).toBeNull()
  // A tap plays the large note at its full width of 2000.
  await page.getByRole('button', { name: /^Play Video message/ }).click()
  await expect.poll(() => video()?.videoWidth).toBe(2000)
})
