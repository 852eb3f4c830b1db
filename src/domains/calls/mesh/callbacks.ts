import type { RoomFrameOf, RoomMember, Sharing } from '../../../../shared/frames/room.ts'

export type ChatFrame = Omit<RoomFrameOf<'chat'>, 'type'>

/** "restart": the relay expects the member back. "absent": the roster lacked it after our own reconnect. */
export type DropCause = 'absent' | 'restart'

export interface ControlHandlers {
  onControlRequest?(id: string, name: string): void
  onControlGrant?(id: string, name: string): void
  onControlDeny?(id: string, name: string, reason?: 'not-allowed'): void
  /** Also when the member's control channel closes. */
  onControlRevoke?(id: string, name: string): void
  /** `frame` is whatever JSON the member sent. */
  onControlInput?(id: string, frame: unknown): void
}

export interface MeshCallbacks extends ControlHandlers {
  onSelfId(id: string): void
  /** After every member of a roster was reported. */
  onRoster(ids: readonly string[]): void
  /** `isNew` is false for the members of a roster. */
  onPeerJoined(member: RoomMember, isNew: boolean): void
  onPeerLeft(id: string, name: string): void
  onPeerReconnecting(id: string, cause: DropCause, name?: string): void
  onPeerConnectionState(id: string, state: RTCPeerConnectionState): void
  onPeerState(id: string, state: { micOn: boolean; cameraOn: boolean; sharing: Sharing }): void
  /** A track came or went; the stream itself stays the same. */
  onRemoteStream(id: string, stream: MediaStream): void
  onRemoteScreenStream(id: string, stream: MediaStream): void
  onChat(frame: ChatFrame): void
  onPeerTyping(id: string, name: string, isTyping: boolean): void
  onReaction(id: string, name: string, emoji: string): void
  onHand(id: string, name: string, up: boolean): void
  onRejected(reason: string): void
}
