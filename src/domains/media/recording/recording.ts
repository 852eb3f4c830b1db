import { errorText } from '../../../../shared/errors.ts'
import { probeVideo } from '../prepare/video.ts'
import type { RecordedNote } from '../prepared.ts'
import { waveformFromLevels } from '../voice/waveform.ts'
import { finalizeWebm } from './finalize-webm.ts'
import { NOTE_FORMATS, type NoteKind } from './formats.ts'
import { meterLevels } from './level-meter.ts'

const MIN_NOTE_MS = 700
const CHUNK_MS = 250

/** Ends with one call of `stop` or `cancel`. */
export interface NoteRecording {
  /** The camera of a video note. */
  preview: MediaStream | null
  levels: readonly number[]
  /** Never more than the kind's longest note. */
  elapsedMs(): number
  /** A device was unplugged, or a call has taken it. */
  hasLostDevice(): boolean
  /** Null when the recording is too short. */
  stop(): Promise<RecordedNote | null>
  cancel(): void
}

/** A note that can't be finalised still plays, though it may not seek. */
function finalized(recorded: Uint8Array<ArrayBuffer>) {
  try {
    return finalizeWebm(recorded)
  } catch (error) {
    console.warn('[notes] could not finalise:', errorText(error))
    return null
  }
}

async function noteOf(kind: NoteKind, chunks: Blob[], clockMs: number, levels: number[]): Promise<RecordedNote> {
  const { mime, maxMs } = NOTE_FORMATS[kind]
  const recorded = new Uint8Array(await new Blob(chunks).arrayBuffer())
  const { bytes, durationMs } = finalized(recorded) ?? { bytes: recorded, durationMs: Math.round(clockMs) }
  const note = { kind, mime, bytes, durationMs: Math.min(maxMs, Math.max(1, durationMs)) }
  if (kind === 'voice') return { ...note, waveform: waveformFromLevels(levels) }

  const probe = await probeVideo(new Blob([bytes], { type: mime }))
  if (probe?.posterUrl) URL.revokeObjectURL(probe.posterUrl)
  return { ...probe?.look, ...note }
}

export function recordFrom(kind: NoteKind, stream: MediaStream, releaseDevices: () => void): NoteRecording {
  const format = NOTE_FORMATS[kind]
  const recorder = new MediaRecorder(stream, format.recorder)
  const chunks: Blob[] = []
  const levels: number[] = []
  recorder.addEventListener('dataavailable', ({ data }) => data.size > 0 && chunks.push(data))
  // Listens from the start: the recorder stops by itself when a call takes its devices.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
  recorder.start(CHUNK_MS)

  const startedAt = performance.now()
  const elapsedMs = () => Math.min(format.maxMs, performance.now() - startedAt)
  const hasLostDevice = () => stream.getTracks().some(({ readyState }) => readyState === 'ended')
  const stopMeter = meterLevels(stream, (level) => levels.push(level))

  function end() {
    if (recorder.state !== 'inactive') recorder.stop()
    stopMeter()
    releaseDevices()
  }

  async function stop() {
    const clockMs = elapsedMs()
    end()
    await stopped
    return clockMs < MIN_NOTE_MS || chunks.length === 0 ? null : noteOf(kind, chunks, clockMs, levels)
  }

  return { preview: kind === 'videonote' ? stream : null, levels, elapsedMs, hasLostDevice, stop, cancel: end }
}
