import { errorText } from '../../../../shared/errors.ts'
import { METER_FFT_SIZE } from '../../../../shared/limits.ts'

const LEVEL_SAMPLE_MS = 100

const rmsFromFloatTimeDomain = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / Math.max(1, samples.length))

/** Returns the function that stops the meter. One that can't start reports nothing: the note has no waveform then. */
export function meterLevels(stream: MediaStream, onLevel: (level: number) => void): () => void {
  let context: AudioContext | undefined
  let timer: ReturnType<typeof setInterval> | undefined
  try {
    context = new AudioContext()
    const analyser = new AnalyserNode(context, { fftSize: METER_FFT_SIZE })
    const samples = new Float32Array(METER_FFT_SIZE)
    context.createMediaStreamSource(stream).connect(analyser)
    timer = setInterval(() => {
      analyser.getFloatTimeDomainData(samples)
      onLevel(rmsFromFloatTimeDomain(samples))
    }, LEVEL_SAMPLE_MS)
  } catch (error) {
    console.warn('[notes] no level meter:', errorText(error))
  }
  return () => {
    clearInterval(timer)
    context?.close().catch((error) => console.warn('[notes] the level meter stays open:', errorText(error)))
  }
}
