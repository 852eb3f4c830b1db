// Loaded with the first channel key.
export { cmkKcv, cmkMatchesKcv, generateCmk, openContentKeyToEnvelope } from '../../../../shared/media/channel-keys.ts'
export { parseDevicePub } from '../../../../shared/media/device-pub.ts'
export { cmkWrapForDevice, mintEpochWraps } from '../../../../shared/media/sealing.ts'
