import type { ControlInputFrame } from '../../../../shared/frames/control.ts'
import type { ToastKind } from '../../../ground/ui/feedback/index.ts'

export interface ControlPeer {
  peerId: string
  name: string
}

export interface Roles {
  /** The peer whom this person controls. */
  controllingPeer: string | null
  /** The peer who was asked and has not answered. */
  pendingRequestTo: string | null
  controlledBy: ControlPeer | null
  /** Waits for this person's answer. */
  incomingRequest: ControlPeer | null
}

export interface RemoteControlState extends Roles {
  /** The presenter has taken the mouse back for now. */
  controlPausedByHost: boolean
  canRequest: boolean
}

export interface ControlPolicy {
  mayRequest: boolean
  controlOff: boolean
}

interface ControlMesh {
  /** False while the room can't be reached. */
  sendControlRequest(peerId: string): boolean
  sendControlGrant(peerId: string): void
  sendControlDeny(peerId: string): void
  sendControlRevoke(peerId: string): void
  sendControlInput(peerId: string, frame: ControlInputFrame): boolean
  isControlChannelOpen(peerId: string): boolean
  getPeerName(peerId: string): string | null | undefined
}

/** What the controller's side and the presenter's side share. */
export interface ControlContext {
  mesh(): ControlMesh | null
  toast(text: string, kind: ToastKind): void
  label(peerId: string, fallback: string | null | undefined): string
  get(): Roles & ControlPolicy & { isScreenSharing: boolean }
  change(changes: Partial<Roles & { controlPausedByHost: boolean }>): void
}
