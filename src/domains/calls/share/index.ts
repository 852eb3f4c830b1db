export { createScreenShare, type ScreenShare, type ShareState } from './screen-share.ts'
export { isScreenId, type SharedAudioSource, type ShareOptions, type ShareSettings } from './settings.ts'
