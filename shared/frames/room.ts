// Everything that crosses a room socket. The ids in it name sockets: a member gets a new one at every reconnect.
import { isRecord, parseJson } from '../json.ts'
import {
  amount,
  type FramesOf,
  flag,
  frameReaders,
  id,
  oneOf,
  optional,
  orElse,
  type Reader,
  reason,
  recordOf,
  text,
  time,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'

export const MAX_PEERS_PER_ROOM = 6

/** Closes a socket whose member is about to return on another one. Any other clean close is a leave. */
export const REPLACED_CODE = 4000

export type Sharing = 'screen' | 'window' | null

export interface RoomMember {
  id: string
  name: string
  protocol?: number
  /** Stays the same over the reconnects of one call. */
  clientId?: string
  /** Absent when the server withholds the account. */
  userId?: string
}

export interface SessionDescription {
  type: 'offer' | 'answer'
  sdp: string
}

export interface IceCandidate {
  candidate?: string
  sdpMid?: string | null
  sdpMLineIndex?: number | null
  usernameFragment?: string | null
}

export interface MediaState {
  /** Camera or share: the one flag that older members draw a tile from. */
  videoOn: boolean
  micOn: boolean
  sharing?: Sharing
  cameraOn?: boolean
}

export interface RoomJoin {
  room: string
  name: string
  token?: string
  clientId: string
  protocol?: number
  sessionId?: string
}

export const CONTROL_STEPS = ['control-request', 'control-grant', 'control-deny', 'control-revoke'] as const

export type RoomClientFrame =
  | ({ type: 'join' } & RoomJoin)
  | { type: 'ping' | 'restarting' }
  | { type: 'offer' | 'answer'; to: string; sdp: SessionDescription }
  | { type: 'ice'; to: string; candidate: IceCandidate }
  | ({ type: 'state' } & MediaState)
  | { type: 'chat'; text: string }
  | { type: 'typing'; isTyping: boolean }
  | { type: 'reaction'; emoji: string }
  | { type: 'hand'; up: boolean }
  | { type: (typeof CONTROL_STEPS)[number]; to: string }

const member = recordOf<RoomMember>({
  id,
  name: text,
  protocol: optional(amount),
  clientId: optional(id),
  userId: optional(id),
})

const sdp = recordOf<SessionDescription>({ type: oneOf('offer', 'answer'), sdp: text })

/** No field of a candidate comes near this length, and many are held for a while. */
const MAX_CANDIDATE_TEXT_LEN = 2000
const candidateText: Reader<string> = (value) =>
  typeof value === 'string' && value.length <= MAX_CANDIDATE_TEXT_LEN ? value : UNSOUND

const candidate = recordOf<IceCandidate>({
  candidate: optional(candidateText),
  sdpMid: optional(candidateText),
  sdpMLineIndex: optional(amount),
  usernameFragment: optional(candidateText),
})

const sender = { from: id, name: text }

const ROOM_FRAMES = {
  pong: {},
  peers: { self: id, peers: uniqueListOf(member, 'id') },
  'peer-joined': { peer: member },
  'peer-left': { id },
  'peer-reconnecting': { id },
  rejected: { reason },
  offer: { from: id, sdp },
  answer: { from: id, sdp },
  ice: { from: id, candidate },
  state: {
    from: id,
    videoOn: flag,
    micOn: flag,
    sharing: orElse(oneOf('screen', 'window'), null),
    cameraOn: optional(flag),
  },
  chat: { ...sender, text, ts: time },
  typing: { ...sender, isTyping: flag },
  reaction: { ...sender, emoji: text },
  hand: { ...sender, up: flag },
  'control-request': sender,
  'control-grant': sender,
  'control-deny': { ...sender, reason: optional(oneOf('not-allowed')) },
  'control-revoke': sender,
}

export type RoomServerFrame = FramesOf<typeof ROOM_FRAMES>
export type RoomFrameOf<Type extends RoomServerFrame['type']> = Extract<RoomServerFrame, { type: Type }>

const READERS = new Map(frameReaders(ROOM_FRAMES))

/** Returns null for a text that is no sound frame. A type that this version doesn't know passes, and nobody acts on it. */
export function parseRoomFrame(frameText: string): RoomServerFrame | null {
  const value = parseJson(frameText)
  if (!isRecord(value) || typeof value.type !== 'string') return null
  const frame = READERS.get(value.type)?.(value) ?? value
  if (frame !== UNSOUND) return frame as RoomServerFrame
  console.warn(`[signaling] ignored a malformed ${value.type} frame`)
  return null
}
