// What the call's audio graphs have in common.

export const CAPTURE_SAMPLE_RATE = 48_000

/** A refusal needs no answer: a context that stays suspended is silent, and resuming is tried again at its next use. */
export const resumeContext = (context: AudioContext) => void context.resume().catch(() => {})

/** Fails only for a context that is closed already. */
export const closeContext = (context: AudioContext) => void context.close().catch(() => {})

export const sourceOf = (context: AudioContext, track: MediaStreamTrack) =>
  context.createMediaStreamSource(new MediaStream([track]))

export interface OutgoingSound {
  track: MediaStreamTrack
  stop(): void
}

/** Makes a track of what `build` connects to the destination. The graph is closed by `stop`, or when `build` fails. */
export async function createOutgoingSound(
  channelCount: number,
  build: (context: AudioContext, destination: AudioNode) => Promise<void> | void,
): Promise<OutgoingSound> {
  const context = new AudioContext({ sampleRate: CAPTURE_SAMPLE_RATE })
  try {
    resumeContext(context)
    const destination = new MediaStreamAudioDestinationNode(context, { channelCount })
    await build(context, destination)
    const [track] = destination.stream.getAudioTracks()
    if (!track) throw new Error('the audio graph has no track')
    return {
      track,
      stop() {
        track.stop()
        closeContext(context)
      },
    }
  } catch (error) {
    closeContext(context)
    throw error
  }
}
