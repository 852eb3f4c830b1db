/*
 * Records a real note in the browser and checks that `largestFrame` finds its size, then alters
 * single bytes to see the frame headers read and files of another layout refused.
 */
import { expect, test, vi } from 'vitest'
import { startNoteRecording } from '../recording/devices.ts'
import { largestFrame } from './video-frames.ts'

const placeOf = (bytes: Uint8Array, ...wanted: number[]) =>
  bytes.findIndex((_, at) => wanted.every((byte, offset) => bytes[at + offset] === byte))

test('a recorded note tells the size of its frames, and nothing is read from a file that may hide some', async () => {
  // The spy keeps the recorder that `startNoteRecording` makes, whose data events tell when enough
  // was written.
  const started = vi.spyOn(MediaRecorder.prototype, 'start')
  const recording = await startNoteRecording('videonote')
  let recordedBytes = 0
  const recorder = started.mock.contexts.find((context) => context instanceof MediaRecorder)
  recorder?.addEventListener('dataavailable', ({ data }) => {
    recordedBytes += data.size
  })
  const { width = 0, height = 0 } = recording.preview?.getVideoTracks()[0]?.getSettings() ?? {}
  await expect.poll(() => recording.elapsedMs() > 1000 && recordedBytes > 5000).toBe(true) // frames, not the header alone
  const { bytes: note = new Uint8Array() } = (await recording.stop()) ?? {}
  expect(largestFrame(note)).toBe(width * height)

  const frame = placeOf(note, 0x9d, 0x01, 0x2a)
  // These are the high bytes of the frame's width and height. 0x30 makes each side at least 48 *
  // 256 = 12,288 pixels, though the track still announces the real size.
  expect(largestFrame(note.with(frame + 4, 0x30).with(frame + 6, 0x30))).toBeGreaterThan(12_000 ** 2)

  const codec = placeOf(note, ...new TextEncoder().encode('V_VP8'))
  const cluster = placeOf(note, 0x1f, 0x43, 0xb6, 0x75)
  const [shorter, longer] = [note.subarray(0, -1), Uint8Array.from([...note, 0])]
  // In turn: a codec named V_VP9, an unknown id in place of a cluster's, a byte too few and a byte
  // too many.
  const others = [note.with(codec + 4, 0x39), note.with(cluster, 0x1e), shorter, longer]
  expect(others.map(largestFrame)).toEqual([null, null, null, null])
})
