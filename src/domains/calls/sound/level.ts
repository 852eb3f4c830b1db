import { METER_FFT_SIZE } from '../../../../shared/limits.ts'
import { closeContext, resumeContext, sourceOf } from './graph.ts'

const BYTE_SILENCE = 128

/** From 0 for silence to 1 at full scale. */
function rmsFromByteTimeDomain(samples: Uint8Array): number {
  let sum = 0
  for (const sample of samples) sum += ((sample - BYTE_SILENCE) / BYTE_SILENCE) ** 2
  return samples.length > 0 ? Math.sqrt(sum / samples.length) : 0
}

function meterOf(context: AudioContext, track: MediaStreamTrack) {
  const analyser = new AnalyserNode(context, { fftSize: METER_FFT_SIZE })
  const samples = new Uint8Array(analyser.frequencyBinCount)
  sourceOf(context, track).connect(analyser)
  return () => {
    analyser.getByteTimeDomainData(samples)
    return rmsFromByteTimeDomain(samples)
  }
}

/** Reports the tracks' levels on every display frame, until the returned function is called. Nothing is played. */
export function watchLevels(tracks: MediaStreamTrack[], onFrame: (levels: number[], now: number) => void): () => void {
  const context = new AudioContext()
  resumeContext(context)
  const meters = tracks.map((track) => meterOf(context, track))
  let frame = requestAnimationFrame(function measure(now) {
    frame = requestAnimationFrame(measure)
    onFrame(
      meters.map((read) => read()),
      now,
    )
  })
  return () => {
    cancelAnimationFrame(frame)
    closeContext(context)
  }
}

const METER_GAIN = 3 // speech fills about a third of the scale
const METER_STEPS = 20

/** Reports what a microphone's meter shows, from 0 to 1 in twentieths. */
export const watchMicLevel = (stream: MediaStream, onLevel: (level: number) => void) =>
  watchLevels(stream.getAudioTracks(), ([rms = 0]) => {
    onLevel(Math.round(Math.min(1, rms * METER_GAIN) * METER_STEPS) / METER_STEPS)
  })
