import type { Clock } from '../../../../shared/clock.ts'
import type { SavedDevices } from '../devices/selection.ts'

/** What capturing needs of the mesh. A null track stops sending that kind. */
export interface MediaSenders {
  setMicTrack(track: MediaStreamTrack | null): Promise<void>
  setOutboundVideo(track: MediaStreamTrack | null): Promise<void>
  setScreenVideo(track: MediaStreamTrack | null, dims?: { h: number; fps: number }): Promise<void>
  setScreenAudio(track: MediaStreamTrack | null): Promise<void>
  cameraSourceFrames(): Promise<number | null>
}

export interface CaptureHost {
  /** The mesh of this moment. */
  mesh(): MediaSenders | null
  /** Shows a warning to the person. */
  warn(text: string): void
}

/** What the microphone and the camera of one call work with. */
export interface LocalCall extends CaptureHost {
  stream: MediaStream
  devices: SavedDevices
  clock: Clock
  /** Aborted when the call ends. */
  signal: AbortSignal
}
