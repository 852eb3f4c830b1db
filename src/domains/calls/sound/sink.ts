import { patched } from '../../../ground/state/records.ts'
import { errMessage, errName } from '../devices/failures.ts'
import { resumeContext, sourceOf } from './graph.ts'

export interface SinkState {
  playing: boolean
  /** The platform wants a gesture of the person before it plays. */
  playBlocked: boolean
  sinkFailed: boolean
}

export interface SinkEvents {
  onState(trackId: string, state: SinkState): void
  onSinkError(error: unknown, sinkId: string): void
}

/** The way from a track to its audio element. */
interface Path {
  stream: MediaStream
  setVolume(volume: number): void
  /** Called before each attempt to play. */
  wake?(): void
  close?(): void
}

let gainContext: AudioContext | null = null

function getAudioCtx(): AudioContext {
  gainContext ??= new AudioContext()
  resumeContext(gainContext)
  return gainContext
}

const plainPath = (element: HTMLAudioElement, track: MediaStreamTrack): Path => ({
  stream: new MediaStream([track]),
  setVolume(volume) {
    element.volume = volume
  },
})

/** An element's own volume ends at 1. */
function boostedPath(element: HTMLAudioElement, track: MediaStreamTrack): Path {
  const gain = new GainNode(getAudioCtx())
  const destination = new MediaStreamAudioDestinationNode(getAudioCtx())
  gain.connect(destination)
  let source: AudioNode | null = null
  // Chromium feeds a remote track into an audio graph only while some media element plays that track.
  const holder = new Audio()
  holder.muted = true
  holder.srcObject = new MediaStream([track])
  return {
    stream: destination.stream,
    setVolume(volume) {
      element.volume = 1
      gain.gain.value = volume
    },
    wake() {
      const context = getAudioCtx()
      // If this is refused, so is the audible element, which reports it.
      holder.play().catch(() => {})
      if (source || track.muted) return
      source = sourceOf(context, track)
      source.connect(gain)
    },
    close() {
      source?.disconnect()
      gain.disconnect()
      for (const own of destination.stream.getTracks()) own.stop()
      holder.srcObject = null
    },
  }
}

export type Sink = ReturnType<typeof createAudioSink>

/** Plays one remote track on `element`, from the first `setVolume` on. Failures are states; nothing throws. */
export function createAudioSink(element: HTMLAudioElement, track: MediaStreamTrack, events: SinkEvents) {
  const lifetime = new AbortController()
  const { signal } = lifetime
  let state: SinkState = { playing: false, playBlocked: false, sinkFailed: false }
  let path: (Path & { boost: boolean }) | null = null
  let selection = 0

  function report(changes: Partial<SinkState>) {
    const next = patched(state, changes)
    if (next === state || signal.aborted) return
    state = next
    events.onState(track.id, state)
  }

  function play() {
    if (!path) return
    path.wake?.()
    element.play().catch((error: unknown) => {
      const name = errName(error, 'unknown')
      if (name === 'AbortError') return
      if (name === 'NotAllowedError') report({ playing: false, playBlocked: true })
      console.warn(`[audio] could not play track ${track.id}: ${name}`)
    })
  }

  const listeners = {
    loadedmetadata: play,
    canplay: play,
    playing: () => report({ playing: true, playBlocked: false }),
    pause: () => report({ playing: false }),
    ended: () => report({ playing: false }),
  }
  for (const [event, listener] of Object.entries(listeners)) element.addEventListener(event, listener, { signal })
  track.addEventListener('unmute', play, { signal })

  return {
    play,
    setVolume(volume: number) {
      const boost = volume > 1
      if (signal.aborted) return
      if (path?.boost === boost) return path.setVolume(volume)
      path?.close?.()
      path = { ...(boost ? boostedPath : plainPath)(element, track), boost }
      path.setVolume(volume)
      element.srcObject = path.stream
      events.onState(track.id, state)
      play()
    },
    /** After a refusal the element goes on playing on its previous device. */
    async selectOutput(sinkId: string) {
      const mine = ++selection
      try {
        await element.setSinkId?.(sinkId)
        if (mine === selection) report({ sinkFailed: false })
      } catch (error) {
        if (mine !== selection || signal.aborted) return
        report({ sinkFailed: true })
        console.warn(`[audio] could not play on device ${sinkId || 'default'}: ${errMessage(error)}`)
        events.onSinkError(error, sinkId)
      }
    },
    stop() {
      lifetime.abort()
      path?.close?.()
      path = null
      element.srcObject = null
    },
  }
}
