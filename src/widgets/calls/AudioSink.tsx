import { useEffect, useRef, useState } from 'react'
import { createAudioSink, type Sink, type SinkEvents } from '../../domains/calls/index.ts'
import { useLatest } from '../../ground/state/latest.ts'

interface AudioSinkProps extends Partial<SinkEvents> {
  track: MediaStreamTrack
  /** May be above 1. */
  volume?: number
  /** Empty for the system's default output. Absent leaves the output as it is. */
  sinkId?: string
  /** Raise it to try playing, and selecting the output, again. */
  replayToken?: number
}

/** Plays one remote audio track, and shows nothing. */
export function AudioSink({ track, volume = 1, sinkId, replayToken, ...events }: AudioSinkProps) {
  const element = useRef<HTMLAudioElement>(null)
  const latest = useLatest(events)
  const [sink, setSink] = useState<Sink | null>(null)

  useEffect(() => {
    if (!element.current) return
    const made = createAudioSink(element.current, track, {
      onState: (trackId, state) => latest.current.onState?.(trackId, state),
      onSinkError: (error, refusedId) => latest.current.onSinkError?.(error, refusedId),
    })
    setSink(made)
    return made.stop
  }, [track, latest])

  useEffect(() => sink?.setVolume(volume), [sink, volume])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new token asks for another attempt
  useEffect(() => {
    if (sinkId !== undefined) void sink?.selectOutput(sinkId)
    sink?.play()
  }, [sink, sinkId, replayToken])

  // biome-ignore lint/a11y/useMediaCaption: live speech has no captions
  return <audio ref={element} autoPlay />
}
