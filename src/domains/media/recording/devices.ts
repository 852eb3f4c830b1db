import { loadPrefs } from '../../../ground/prefs/index.ts'
import type { NoteKind } from './formats.ts'
import type { NoteRecording } from './recording.ts'

const VIDEO_NOTE_SIDE = 480

let holder: MediaStream | null = null
let releaseEpoch = 0

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** A call takes microphone and camera. What was recorded stays, and a start that still waits is given up. */
export function releaseNoteDevices(): void {
  releaseEpoch++
  if (holder) stopTracks(holder)
  holder = null
}

const preferring = (deviceId: string | undefined) => (deviceId ? { deviceId: { ideal: deviceId } } : {})

function deviceRequest(kind: NoteKind): MediaStreamConstraints {
  const { micId, camId } = loadPrefs()
  const audio = { echoCancellation: true, noiseSuppression: true, autoGainControl: true, ...preferring(micId) }
  const side = { ideal: VIDEO_NOTE_SIDE }
  const video = {
    width: side,
    height: side,
    aspectRatio: { ideal: 1 },
    resizeMode: 'crop-and-scale',
    ...preferring(camId),
  }
  return kind === 'videonote' ? { audio, video } : { audio }
}

export async function startNoteRecording(kind: NoteKind): Promise<NoteRecording> {
  const epoch = releaseEpoch
  const { recordFrom } = await import('./recording.ts')
  const stream = await navigator.mediaDevices.getUserMedia(deviceRequest(kind))
  try {
    if (epoch !== releaseEpoch) throw new DOMException('A call started', 'AbortError')
    const recording = recordFrom(kind, stream, () => stopTracks(stream))
    holder = stream
    return recording
  } catch (error) {
    stopTracks(stream)
    throw error
  }
}
