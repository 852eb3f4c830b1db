export {
  type CallMedia,
  createCallMedia,
  type LocalMedia,
  type VoiceChoices,
  type VoiceSettings,
} from './call-media.ts'
export type { MediaSenders } from './local-call.ts'
