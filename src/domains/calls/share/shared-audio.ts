// The main process captures each application's sound and pushes its samples. Here they become one track.
import type { AudioCaptureTarget } from '../../../../bridge/records.ts'
import { createOutgoingSound, sourceOf } from '../sound/graph.ts'
import workletUrl from './pcm-player.worklet.ts?worker&url'
import type { PcmBlock } from './pcm-queue.ts'
import type { SharedAudioSource } from './settings.ts'

interface CaptureTrack {
  track: MediaStreamTrack
  stop(): Promise<void>
}

export interface SharedSound {
  /** Null when nothing could be captured. */
  track: MediaStreamTrack | null
  failed: SharedAudioSource[]
  /** Never rejects. */
  stop(): Promise<void>
}

function targetOf(source: SharedAudioSource): AudioCaptureTarget {
  if (source.kind === 'screen') return { system: true }
  return source.kind === 'window' ? { windowSourceId: source.sourceId } : { pid: source.pid }
}

/** The block's buffer is moved to the audio thread, so a block that is only a part of its buffer is copied. */
function play(player: AudioWorkletNode, { buffer, byteOffset, byteLength }: ArrayBufferView, channels: number) {
  const own = byteLength === buffer.byteLength ? buffer : buffer.slice(byteOffset, byteOffset + byteLength)
  player.port.postMessage({ pcm: new Float32Array(own), channels } satisfies PcmBlock, [own])
}

async function createCaptureTrack(source: SharedAudioSource): Promise<CaptureTrack> {
  const bridge = window.palvorin
  if (!bridge) throw new Error('no bridge')
  let handle = 0
  let stopListening = () => {}
  const sound = await createOutgoingSound(2, async (context, destination) => {
    await context.audioWorklet.addModule(workletUrl)
    const player = new AudioWorkletNode(context, 'pcm-player', { numberOfInputs: 0, outputChannelCount: [2] })
    player.connect(destination)
    handle = await bridge.startAudioCapture(targetOf(source))
    if (handle === 0) throw new Error('Failed to start audio capture')
    stopListening = bridge.onAudioPcm((from, pcm, _sampleRate, channels) => {
      if (from === handle) play(player, pcm, channels)
    })
  })
  return {
    track: sound.track,
    async stop() {
      stopListening()
      sound.stop()
      await bridge.stopAudioCapture(handle)
    },
  }
}

const mixOf = (captures: CaptureTrack[]) =>
  createOutgoingSound(2, (context, destination) => {
    for (const { track } of captures) sourceOf(context, track).connect(destination)
  })

/** Fails only when mixing fails. Starts no further capture once `abandoned` holds. */
export async function buildSharedAudio(
  sources: readonly SharedAudioSource[],
  abandoned: () => boolean,
): Promise<SharedSound> {
  const captures: CaptureTrack[] = []
  const failed: SharedAudioSource[] = []
  for (const source of sources) {
    if (abandoned()) break
    try {
      captures.push(await createCaptureTrack(source))
    } catch (error) {
      // Not the name: a window's title is private, and the console goes into the log.
      console.warn('audio capture failed for', targetOf(source), error)
      failed.push(source)
    }
  }
  const stopCaptures = async () => void (await Promise.allSettled(captures.map((capture) => capture.stop())))
  if (captures.length < 2) return { track: captures[0]?.track ?? null, failed, stop: stopCaptures }

  try {
    const mix = await mixOf(captures)
    return { track: mix.track, failed, stop: () => stopCaptures().then(mix.stop) }
  } catch (error) {
    await stopCaptures()
    throw error
  }
}
