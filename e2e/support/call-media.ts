// What a person sees and hears of a call, and captures that can be told apart there.
import type { Locator, Page } from 'playwright'
import { expect } from './expect.ts'

declare const watched: { tracks: MediaStreamTrack[] }

/** `mixed` is the test camera's and the test screen's own picture, or none. */
type Colour = 'red' | 'green' | 'blue' | 'mixed'

/** From now on this page's camera or screen gives 30 frames a second in that colour. Small ones cost little. */
export const paintCaptures = (page: Page, paint: { camera?: Colour; screen?: Colour; width?: number }) =>
  page.evaluate(({ camera, screen, width = 320 }) => {
    const open = navigator.mediaDevices.getUserMedia
    navigator.mediaDevices.getUserMedia = async (constraints = {}) => {
      const { video } = constraints
      const colour = video && (typeof video === 'object' && 'mandatory' in video ? screen : camera)
      if (!colour) return open(constraints)
      const canvas = Object.assign(document.createElement('canvas'), { width, height: (width * 9) / 16 })
      const context = canvas.getContext('2d')
      if (context) context.fillStyle = colour
      const stream = canvas.captureStream()
      const timer = setInterval(
        () => (stream.active ? context?.fillRect(0, 0, width, width) : clearInterval(timer)),
        33,
      )
      watched.tracks.push(...stream.getTracks())
      return stream
    }
  }, paint)

/** Runs in the page. */
function colourOf(picture: HTMLVideoElement | HTMLCanvasElement): Colour {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  context?.drawImage(picture, 0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = context?.getImageData(0, 0, 1, 1).data ?? []
  if (red > 200 && green + blue < 80) return 'red'
  if (blue > 200 && red + green < 80) return 'blue'
  return green > 100 && red + blue < 40 ? 'green' : 'mixed'
}

export const expectColour = (picture: Locator, colour: Colour) =>
  expect.poll(() => picture.evaluate(colourOf)).toBe(colour)

/** Waits until the video inside keeps getting frames, of that colour if one is given. */
export async function expectPicture(holder: Locator, colour?: Colour) {
  const video = holder.locator('video')
  const frames = () => video.evaluate((shown: HTMLVideoElement) => shown.getVideoPlaybackQuality().totalVideoFrames)
  await expect(video).toBeVisible()
  let before = Number.POSITIVE_INFINITY
  const isRising = async () => {
    const now = await frames()
    before = Math.min(before, now)
    return now > before + 2
  }
  await expect.poll(isRising).toBe(true)
  if (colour) await expectColour(video, colour)
}

/** The amplitude of each tone in what the page's audio elements put out, their volume included. */
export const heardTones = (page: Page, tonesHz: number[]) =>
  page.evaluate(async (tonesHz) => {
    const context = new AudioContext()
    const analyser = new AnalyserNode(context, { fftSize: 8192, smoothingTimeConstant: 0 })
    for (const { srcObject, paused, muted, volume } of document.querySelectorAll('audio')) {
      if (paused || muted || !(srcObject instanceof MediaStream)) continue
      context
        .createMediaStreamSource(srcObject)
        .connect(new GainNode(context, { gain: volume }))
        .connect(analyser)
    }
    while (context.currentTime < 0.5) await new Promise((later) => setTimeout(later, 50))
    const decibels = new Float32Array(analyser.frequencyBinCount)
    analyser.getFloatFrequencyData(decibels)
    await context.close()
    const WINDOW_LOSS = 0.276 // what the analyser's window leaves of a sine
    return tonesHz.map((hz) => {
      const bin = Math.round((hz * analyser.fftSize) / context.sampleRate)
      const power = decibels.slice(bin - 8, bin + 9).reduce((sum, level) => sum + 10 ** (level / 10), 0)
      return Math.sqrt(power) / WINDOW_LOSS
    })
  }, tonesHz)
