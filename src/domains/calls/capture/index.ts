export { type CallMedia, createCallMedia, type VoiceSettings } from './call-media.ts'
