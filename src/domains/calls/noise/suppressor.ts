import { errMessage } from '../devices/failures.ts'
import { createOutgoingSound, type OutgoingSound, sourceOf } from '../sound/graph.ts'
import { ENGINES, type Engine } from './engines.ts'

const PROBE_GAIN = 0.001 // inaudible, since its last milliseconds are still inside the engine when the microphone follows
const PROBE_INTERVAL_MS = 20
const PROBE_TRIES = 250

/** An engine is silent until its model has started, and for good if that fails. Sending it then would mute the person. */
async function untilSoundPasses(context: AudioContext, node: AudioNode) {
  const tone = new OscillatorNode(context)
  const gain = new GainNode(context, { gain: PROBE_GAIN })
  const analyser = new AnalyserNode(context)
  const samples = new Float32Array(analyser.fftSize)
  tone.connect(gain).connect(node).connect(analyser)
  tone.start()
  try {
    for (let tries = 0; tries < PROBE_TRIES; tries++) {
      await new Promise((resolve) => setTimeout(resolve, PROBE_INTERVAL_MS))
      analyser.getFloatTimeDomainData(samples)
      if (samples.some((sample) => Math.abs(sample) > 0)) return
    }
    throw new Error('no sound passes')
  } finally {
    tone.stop()
    gain.disconnect()
    node.disconnect()
  }
}

async function startEngine(context: AudioContext, engines: Record<string, Engine>): Promise<AudioWorkletNode> {
  const reasons: string[] = []
  for (const [name, createNode] of Object.entries(engines)) {
    try {
      const node = await createNode(context)
      node.channelCount = 1
      node.channelCountMode = 'explicit'
      node.channelInterpretation = 'speakers'
      await untilSoundPasses(context, node)
      return node
    } catch (error) {
      reasons.push(`${name}: ${errMessage(error)}`)
    }
  }
  throw new Error(reasons.join('; '))
}

/** The cleaned mono track of `input`. Stopping it leaves `input` running. */
export async function createNoiseSuppressor(input: MediaStreamTrack, engines = ENGINES): Promise<OutgoingSound> {
  const lifetime = new AbortController()
  const sound = await createOutgoingSound(1, async (context, destination) => {
    const node = await startEngine(context, engines)
    const source = sourceOf(context, input)
    source.connect(node).connect(destination)
    // A processor that has thrown is silent from then on.
    function passThrough() {
      console.warn('[media] the noise suppressor failed; passing the microphone through')
      source.connect(destination)
    }
    // Chromium holds a worklet's node even after its context has closed.
    node.addEventListener('processorerror', passThrough, { signal: lifetime.signal })
  })
  function stop() {
    lifetime.abort()
    sound.stop()
  }
  return { track: sound.track, stop }
}
