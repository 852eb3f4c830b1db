export { createRemoteControl, type RemoteControl } from './remote-control.ts'
export type { ControlMesh, ControlPeer, RemoteControlState } from './types.ts'
