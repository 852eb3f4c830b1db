/*
 * Runs the pop-out in a real browser, with its worker and a real message channel; only the bridge
 * that opens the window is faked. Frames go from a test track through the worker to the viewer's
 * port, and the tests poll what arrived there, because delivery is asynchronous.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { POPOUT_PORT_MESSAGE, type PopoutMessage } from '../../../../shared/popout.ts'
import { pictureTrack } from '../test-call.ts'
import { createStreamPopout } from './stream-popout.ts'

/** A viewer that answers each frame unless it is stalled. It lists a frame by its size. */
function playWindow() {
  const { port1, port2 } = new MessageChannel()
  const viewer = { stalled: false, got: [] as string[], closeWindow: () => {} }
  port2.onmessage = ({ data }: MessageEvent<PopoutMessage>) => {
    viewer.got.push(data.type === 'frame' ? `${data.w}x${data.h}` : data.type)
    if (data.type === 'frame' && !viewer.stalled) port2.postMessage({ type: 'ack' })
  }
  // Keeps the pop-out's listener, so that a test can close the window as a user would.
  const onClosed = (listener: () => void) => {
    viewer.closeWindow = listener
    return () => {}
  }
  const bridge = { open: vi.fn(async () => true), close: vi.fn(), setTitle: vi.fn(), onClosed }
  const popout = createStreamPopout(bridge)
  onTestFinished(popout.start())
  // This must follow `start()`, which adds the listener. Posting from the page to itself meets its
  // check that the source is this window.
  window.postMessage(POPOUT_PORT_MESSAGE, '*', [port1])
  const track = (width: number, height: number) => {
    const made = pictureTrack(width, height)
    onTestFinished(() => made.stop())
    return made
  }
  return { viewer, bridge, popout, track, last: () => viewer.got.at(-1) }
}

test('the window follows its tile’s picture, is taken over by a second tile, and gives it back when closed', async () => {
  const { viewer, bridge, popout, track, last } = playWindow()
  const first = track(1600, 900)
  await popout.toggle('bea', first, 'Bea')
  // The longer side is held to 1280, so 1600x900 shrinks by 0.8 to 1280x720.
  await expect.poll(last).toBe('1280x720')
  popout.repoint(null)
  await expect.poll(last).toBe('end')
  popout.repoint(first)
  await expect.poll(last).toBe('1280x720')

  await popout.toggle('cy', track(64, 48), 'Cy')
  await expect.poll(last).toBe('64x48')
  viewer.closeWindow()
  // The window closed by itself, so the bridge isn't told to close it, and the first tile's track
  // is still running.
  expect([popout.activeId.get(), first.readyState, bridge.close.mock.calls]).toEqual([null, 'live', []])
})

test('a stalled viewer is sent two frames and no more', async () => {
  const { viewer, popout, track } = playWindow()
  const frames = () => viewer.got.filter((size) => size === '64x48').length
  viewer.stalled = true
  await popout.toggle('bea', track(64, 48), 'Bea')
  await expect.poll(frames).toBeGreaterThan(1)
  // Leaves time for a third frame to turn up before the count is taken.
  for (let painted = 0; painted < 15; painted++) await new Promise(requestAnimationFrame)
  expect(frames()).toBe(2)
})

test('a window that doesn’t open leaves the tile where it was', async () => {
  const { bridge, popout, track } = playWindow()
  bridge.open.mockResolvedValue(false)
  await popout.toggle('bea', track(64, 48), 'Bea')
  expect(popout.activeId.get()).toBeNull()
})
