// Pictures and tones that can be told apart after they have been through a call.
import { onTestFinished } from 'vitest'

/**
 * The order is that of the channels in a pixel, red, green, blue, because colourOf uses the index
 * as the channel. It is lime because CSS green reaches only 128 and would miss the threshold of
 * 180.
 */
const COLOURS = ['red', 'lime', 'blue'] as const
export type Colour = (typeof COLOURS)[number]

export function picture(colour: Colour): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 120 })
  const pen = canvas.getContext('2d')
  const [track] = canvas.captureStream().getVideoTracks()
  if (!pen || !track) throw new Error('no canvas')
  pen.fillStyle = colour
  // Painted again and again because a captured canvas yields a new frame only when it is drawn on.
  const timer = setInterval(() => pen.fillRect(0, 0, canvas.width, canvas.height), 100)
  onTestFinished(() => clearInterval(timer))
  return track
}

export function tone(frequency: number): MediaStreamTrack {
  const context = new AudioContext()
  const [oscillator, out] = [new OscillatorNode(context, { frequency }), context.createMediaStreamDestination()]
  oscillator.connect(out)
  oscillator.start()
  onTestFinished(() => context.close())
  const [track] = out.stream.getAudioTracks()
  if (!track) throw new Error('no sound')
  return track
}

/**
 * Keeps one player for each track, so repeated polling adds no further elements; the weak keys
 * don't keep a track alive.
 */
const players = new WeakMap<MediaStreamTrack, HTMLVideoElement>()
const analysers = new WeakMap<MediaStreamTrack, AnalyserNode>()

/** A remote track flows only while an element plays it. */
function playerOf(track: MediaStreamTrack): HTMLVideoElement {
  const held = players.get(track)
  if (held) return held
  const player = Object.assign(document.createElement('video'), { srcObject: new MediaStream([track]), autoplay: true })
  players.set(track, document.body.appendChild(player))
  onTestFinished(() => player.remove())
  return player
}

/** The colour on show, once several frames have been decoded. */
export function colourOf(track: MediaStreamTrack): Colour | undefined {
  const player = playerOf(track)
  const pen = new OffscreenCanvas(1, 1).getContext('2d')
  // Undefined means not yet, so callers have to ask again.
  if (!pen || player.getVideoPlaybackQuality().totalVideoFrames < 3) return undefined
  // Shrinks the whole frame to a single pixel, which is enough for a plain colour.
  pen.drawImage(player, 0, 0, 1, 1)
  const { data } = pen.getImageData(0, 0, 1, 1)
  // The threshold leaves room for what encoding does to a full 255. A black frame matches no
  // colour.
  return COLOURS.find((_, channel) => (data[channel] ?? 0) > 180)
}

function analyserOf(track: MediaStreamTrack): AnalyserNode {
  const held = analysers.get(track)
  if (held) return held
  const context = new AudioContext()
  // Without smoothing a reading shows the present sound and not a blend with earlier readings.
  const analyser = new AnalyserNode(context, { smoothingTimeConstant: 0 })
  // Called for its effect alone: the track has to be playing for the analyser to hear it.
  playerOf(track)
  context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
  analysers.set(track, analyser)
  onTestFinished(() => context.close())
  return analyser
}

/** The loudest pitch to the nearest 100 Hz, or 0 for silence. */
export function pitchOf(track: MediaStreamTrack): number {
  const analyser = analyserOf(track)
  const levels = new Float32Array(analyser.frequencyBinCount)
  analyser.getFloatFrequencyData(levels)
  const loudest = Math.max(...levels)
  // Each bin spans sampleRate / fftSize. At 48,000 Hz and the default size of 2048 that is about
  // 23.4 Hz, so a 440 Hz tone peaks in bin 19, about 445 Hz, and is returned as 400.
  const hertz = (levels.indexOf(loudest) * analyser.context.sampleRate) / analyser.fftSize
  // Levels are in decibels, and complete silence reads as minus infinity, which also gives 0.
  return loudest < -50 ? 0 : Math.round(hertz / 100) * 100
}
