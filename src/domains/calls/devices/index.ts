export { fellBackMessage } from './failures.ts'
export { type DeviceLists, type DeviceOption, deviceOptions, useMediaDevices } from './media-devices.ts'
export { type DeviceOpenResult, openCallCamera, openCallMic, stopTracks } from './open.ts'
export type { DeviceSelection } from './selection.ts'
