import { errMessage } from '../devices/failures.ts'
import { CAPTURE_SAMPLE_RATE, closeContext, type OutgoingSound, resumeContext, sourceOf } from '../sound/graph.ts'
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

interface Running {
  engines: Record<string, Engine>
  context: AudioContext
  node: AudioWorkletNode
}

/** Chromium holds a worklet's node and its memory until the page goes, so the next microphone gets the engine of the last. */
let resting: Running | null = null

/** Null if nothing rests, or if it has gone silent, as after a change of the sound device. */
async function wakeEngine(engines: Record<string, Engine>): Promise<Running | null> {
  const woken = resting?.engines === engines ? resting : null
  if (!woken) return null
  resting = null
  resumeContext(woken.context)
  try {
    await untilSoundPasses(woken.context, woken.node)
    return woken
  } catch {
    closeContext(woken.context)
    return null
  }
}

async function buildEngine(engines: Record<string, Engine>): Promise<Running> {
  const context = new AudioContext({ sampleRate: CAPTURE_SAMPLE_RATE })
  resumeContext(context)
  try {
    return { engines, context, node: await startEngine(context, engines) }
  } catch (error) {
    closeContext(context)
    throw error
  }
}

function rest(engine: Running) {
  if (resting) closeContext(resting.context)
  resting = engine
  // Fails only for a context that is closed already.
  engine.context.suspend().catch(() => {})
}

/** The cleaned mono track of `input`. Stopping it leaves `input` running. */
export async function createNoiseSuppressor(input: MediaStreamTrack, engines = ENGINES): Promise<OutgoingSound> {
  const engine = (await wakeEngine(engines)) ?? (await buildEngine(engines))
  const { context, node } = engine
  const lifetime = new AbortController()
  const source = sourceOf(context, input)
  const destination = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
  source.connect(node).connect(destination)
  let failed = false
  // A processor that has thrown is silent from then on.
  function passThrough() {
    failed = true
    console.warn('[media] the noise suppressor failed; passing the microphone through')
    source.connect(destination)
  }
  node.addEventListener('processorerror', passThrough, { signal: lifetime.signal })
  const [track] = destination.stream.getAudioTracks()
  if (!track) throw new Error('the audio graph has no track')

  function stop() {
    if (lifetime.signal.aborted) return
    lifetime.abort()
    track?.stop()
    source.disconnect()
    node.disconnect()
    if (failed) closeContext(context)
    else rest(engine)
  }
  return { track, stop }
}
