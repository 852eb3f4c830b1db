export { voiceChannelOf } from './binding.ts'
export type { CallEngine } from './engine.ts'
export { type CallSession, useCallSession } from './use-call-session.ts'
