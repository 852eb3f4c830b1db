import { createStore } from '../../ground/state/store.ts'
import type { CallLogContext } from './call-log.ts'

/** The conversation whose thread the call's side panel shows. */
export type CallChat = { kind: 'dm'; userId: string } | { kind: 'group'; groupId: string }

/** True while a call to one person rings out; "declined" after they said no. */
export type CallingOut = boolean | 'declined'

/** What the call belongs to, and so how it is announced on the gateway. */
export type CallBinding =
  | { kind: 'dm'; withUserId: string }
  | { kind: 'group'; groupId: string }
  | { kind: 'voice'; communityId: string; channelId: string }
  | { kind: 'event'; communityId: string; eventId: string }
  | { kind: 'none' }

export const NO_CALL: CallBinding = { kind: 'none' }

export interface CallState {
  /** "call" while a call is open, minimised or not. */
  view: 'home' | 'call'
  /** The room of the current call, or of the last one. */
  room: string
  /** The name and the id under which the room is joined. The id stays through reconnects and an update. */
  name: string
  clientId: string
  binding: CallBinding
  callingOut: CallingOut
  callChat: CallChat | null
  /** The side panel is open and has room. */
  callPanelVisible: boolean
  callPanelTab: string
  /** The other people in the room. Someone who is there twice counts once. */
  peerCount: number
  /** The account of the one other person, also once they have left, where the relay names it. */
  onlyPeerId: string | null
  /** Somebody has written in the room's own chat, perhaps a guest who can't read `callChat`. From then on all see that. */
  usesRoomChat: boolean
  connStatus: 'connecting' | 'connected' | 'disconnected'
  /** Set once everyone else has left. At `deadline` the call is left too. */
  alone: { deadline: number | null } | null
  log: CallLogContext | null
  /** The first ring still waits for a live gateway. */
  placing: boolean
  /** Those who were rung into this call from here. */
  invited: readonly string[]
  /** The binding of a call that was taken up after an update. It is announced once someone is seen in the room. */
  rejoined: CallBinding | null
}

/** What every call starts from. */
export const FRESH_CALL = {
  binding: NO_CALL,
  callingOut: false,
  callChat: null,
  peerCount: 0,
  onlyPeerId: null,
  usesRoomChat: false,
  connStatus: 'connecting',
  alone: null,
  log: null,
  placing: false,
  invited: [],
  rejoined: null,
} as const satisfies Partial<CallState>

export const AT_HOME = { ...FRESH_CALL, view: 'home', callPanelVisible: false, callPanelTab: 'chat' } as const

/** Made ahead of the session: presence, navigation and notifications read it, and the session needs those. */
export const createCallState = () => createStore<CallState>({ ...AT_HOME, room: '', name: '', clientId: '' })
