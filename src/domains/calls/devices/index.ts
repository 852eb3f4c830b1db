export { fellBackMessage } from './failures.ts'
export { type DeviceOption, deviceOptions, useMediaDevices } from './media-devices.ts'
export { type DeviceOpenResult, openCallCamera, openCallMic, stopTracks } from './open.ts'
