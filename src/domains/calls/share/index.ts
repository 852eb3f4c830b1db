export { createScreenShare, type ScreenShare } from './screen-share.ts'
export { isScreenId, type SharedAudioSource, type ShareOptions, type ShareSettings } from './settings.ts'
