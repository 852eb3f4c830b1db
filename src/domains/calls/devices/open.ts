import { type NsMode, wantsCaptureNs } from '../noise/modes.ts'
import { classifyDeviceOpenError, type DeviceFailure, errMessage, errName } from './failures.ts'

/** `fellBackBecause` says why the saved device failed when the default one was opened in its place. */
export type DeviceOpenResult =
  | { stream: MediaStream; fellBackBecause: DeviceFailure | null }
  | { stream: null; failure: DeviceFailure; errorName: string }

const exactly = (id: string) => (id ? { deviceId: { exact: id } } : {})

/** The processing flags can't be changed on a live track. */
export const micConstraints = (id: string, mode: NsMode): MediaStreamConstraints => ({
  audio: { ...exactly(id), echoCancellation: true, autoGainControl: true, noiseSuppression: wantsCaptureNs(mode) },
})

export const cameraConstraints = (id: string): MediaStreamConstraints => ({
  video: { ...exactly(id), width: { ideal: 1280 }, height: { ideal: 720 } },
})

/** Chromium holds a stopped capture until the page goes, and with it whatever still listens for its end. */
export function stopTrack(track: MediaStreamTrack): void {
  track.onended = null
  track.stop()
}

export function stopTracks(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) stopTrack(track)
}

/** Never rejects. A stream that arrives after the caller lost interest is still returned, for the caller to stop. */
async function openSavedOrDefault(
  kind: 'mic' | 'camera',
  id: string,
  constraintsFor: (id: string) => MediaStreamConstraints,
  isCancelled: () => boolean,
): Promise<DeviceOpenResult> {
  try {
    return { stream: await navigator.mediaDevices.getUserMedia(constraintsFor(id)), fellBackBecause: null }
  } catch (error) {
    const failure = classifyDeviceOpenError(error)
    const errorName = errName(error)
    const which = id ? 'saved' : 'default'
    console.warn(`[media] call ${kind} open failed (${which} device): ${errorName}: ${errMessage(error)}`)
    if (!id || failure === 'blocked' || isCancelled()) return { stream: null, failure, errorName }
    const fallback = await openSavedOrDefault(kind, '', constraintsFor, isCancelled)
    return fallback.stream ? { stream: fallback.stream, fellBackBecause: failure } : fallback
  }
}

export const openCallMic = (id: string, mode: NsMode, isCancelled: () => boolean) =>
  openSavedOrDefault('mic', id, (asked) => micConstraints(asked, mode), isCancelled)

export const openCallCamera = (id: string, isCancelled: () => boolean) =>
  openSavedOrDefault('camera', id, cameraConstraints, isCancelled)
