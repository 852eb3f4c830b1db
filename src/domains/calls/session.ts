import type { ChannelRecord, CommunityRecord, UserRecord } from '../../../shared/frames/index.ts'
import type { ConnectionApi } from '../../ground/gateway/connection-context.ts'
import type { Source } from '../../ground/state/source.ts'
import type { ActiveEventCall } from '../calendar/index.ts'
import type { CallForeground } from '../navigation/index.ts'
import type { Notifier } from '../notifications/index.ts'
import type { CallEvents, CallKind, CallsApi } from './invites.ts'
import type { CallState } from './state.ts'

export interface Participant {
  name: string
  /** Absent when the server withholds the account. */
  userId?: string
}

export interface ControlPeer {
  peerId: string
  name: string
}

export interface RemoteControl {
  incomingRequest: ControlPeer | null
  controlledBy: ControlPeer | null
  controllingPeer: string | null
  controlPausedByHost: boolean
  grant(): void
  deny(): void
  stopBeingControlled(): void
  stopControlling(): void
}

/** The call's devices and noise suppression, as the settings page offers them. */
export type VoiceSettings = Record<never, never>

/** Media, mesh and orchestration of calls. Its functions stay the same from draw to draw. */
export interface CallSession {
  /** The others, by peer id. */
  participants: ReadonlyMap<string, Participant>
  connStatus: 'connecting' | 'connected' | 'disconnected'
  /** Says why the person can only listen. */
  mediaNotice: string | null
  voiceChannel: { communityId: string; channelId: string } | null
  activeEventCall: ActiveEventCall | null
  /** In the room's own chat. */
  chatUnread: number
  remoteControl: RemoteControl
  settingsVoice: VoiceSettings
  gatewayHandlers: CallEvents

  micOn: boolean
  deafened: boolean
  /** Silences the microphone at its track, whichever microphone is open. */
  setTransmitting(transmitting: boolean): void
  toggleMic(): void
  toggleDeafen(): void
  toggleCam(): void
  toggleShare(): void

  /** Starts a call without ringing anyone. */
  startCallSolo(): void
  onFriendCall(friend: { userId: string }, kind: CallKind): void
  joinDmCall(friend: { userId: string }, roomId: string): void
  joinGroupCall(groupId: string): void
  /** Does nothing for a channel without a room. */
  joinVoiceChannel(community: CommunityRecord, channel: ChannelRecord): void
  joinEventRoom(communityId: string, eventId: string, roomId: string): void
  acceptCall(withVideo: boolean): void
  declineIncoming(): void
  leave(): void
  /** An open call resumes after the restart. */
  restartForUpdate(): void
}

export interface CallSessionOptions {
  call: CallState
  foreground: CallForeground
  gateway: { calls: Source<CallsApi>; connection: Source<ConnectionApi> }
  serverUrl: string | null
  authEpoch: number
  self: UserRecord | null
  notifications: Notifier
  autoLeaveWhenAlone: boolean
  restart(): Promise<void>
}

/** Not built yet: without a session no call can be made, and no screen offers one. */
export const useCallSession = (_options: CallSessionOptions): CallSession | null => null
