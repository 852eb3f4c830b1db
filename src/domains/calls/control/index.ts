export { createRemoteControl, type RemoteControl } from './remote-control.ts'
export type { RemoteControlState } from './types.ts'
