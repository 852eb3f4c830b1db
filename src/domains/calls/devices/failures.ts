// Why a device did not open, and what the person is told.

export type DeviceFailure = 'blocked' | 'missing' | 'busy' | 'other'

type DeviceName = 'microphone' | 'camera'
type Texts = Record<DeviceFailure, string>

const FAILURES = new Map<string, DeviceFailure>([
  ['NotAllowedError', 'blocked'],
  ['SecurityError', 'blocked'],
  ['NotFoundError', 'missing'],
  ['OverconstrainedError', 'missing'],
  ['NotReadableError', 'busy'],
  ['TrackStartError', 'busy'],
  ['AbortError', 'busy'],
])

/** Not `instanceof Error`: Chromium's OverconstrainedError, which an unplugged device gives, isn't always one. */
function errorField(error: unknown, field: 'name' | 'message'): string | null {
  const value: unknown = typeof error === 'object' && error !== null && Reflect.get(error, field)
  return typeof value === 'string' ? value : null
}

export const errName = (error: unknown, nameless = 'UnknownError') => errorField(error, 'name') || nameless
export const errMessage = (error: unknown) => errorField(error, 'message') ?? String(error)

export const classifyDeviceOpenError = (error: unknown): DeviceFailure => FAILURES.get(errName(error)) ?? 'other'

const MIC_BLOCKED = 'Microphone access is blocked — enable it in Windows Settings › Privacy & security › Microphone.'
const CAMERA_BLOCKED = 'Camera access is blocked — enable it in Windows Settings › Privacy & security › Camera.'

const DEVICE_FAILED: Record<DeviceName, Texts> = {
  microphone: {
    blocked: MIC_BLOCKED,
    missing: 'That microphone is no longer available — keeping the previous one.',
    busy: "Couldn't open that microphone — another app may be using it. Keeping the previous one.",
    other: "Couldn't open that microphone — keeping the previous one.",
  },
  camera: {
    blocked: CAMERA_BLOCKED,
    missing: 'No camera found — plug one in, then try again.',
    busy: "Couldn't start the camera — another app may be using it.",
    other: "Couldn't start the camera.",
  },
}

const CAMERA_SWITCH_FAILED: Texts = {
  blocked: CAMERA_BLOCKED,
  missing: 'That camera is no longer available — keeping the previous one.',
  busy: "Couldn't open that camera — another app may be using it. Keeping the previous one.",
  other: "Couldn't open that camera — keeping the previous one.",
}

const ONLY_MIC_FAILED: Texts = {
  blocked: MIC_BLOCKED,
  missing: 'That microphone is no longer available.',
  busy: "Couldn't open that microphone — another app may be using it.",
  other: "Couldn't open that microphone.",
}

export const deviceFailureMessage = (failure: DeviceFailure, device: DeviceName) => DEVICE_FAILED[device][failure]

export const deviceSwitchFailureMessage = (error: unknown, device: DeviceName) =>
  deviceFailureMessage(classifyDeviceOpenError(error), device)

export const cameraSwitchFailureMessage = (error: unknown) => CAMERA_SWITCH_FAILED[classifyDeviceOpenError(error)]

export const micSwitchFailedNoPreviousMessage = (error: unknown) => ONLY_MIC_FAILED[classifyDeviceOpenError(error)]

export const listenOnlyNotice = (failure: DeviceFailure, errorName: string) =>
  ({
    blocked:
      "Microphone access is blocked, so others won't hear you (listen-only). Enable it in Windows Settings › Privacy & security › Microphone, then rejoin.",
    missing: `No microphone found — others won't hear you (listen-only · ${errorName}).`,
    busy: `Couldn't start your microphone — another app may be using it. Others won't hear you (listen-only · ${errorName}).`,
    other: `Microphone unavailable — others won't hear you (listen-only · ${errorName}).`,
  })[failure]

export function fellBackMessage(because: DeviceFailure, where: 'call' | 'test', device: DeviceName = 'microphone') {
  const cause = because === 'missing' ? `Your chosen ${device} wasn’t found` : `Couldn’t open your chosen ${device}`
  return `${cause} — ${where === 'call' ? 'using the default one for this call' : 'testing the default one'}.`
}
