// Everything that crosses the gateway: one JSON object for each WebSocket message, told apart by `type`.
import { isRecord, parseJson } from '../json.ts'
import { AI_FRAMES, type AiClientFrame } from './ai.ts'
import { BOT_FRAMES, type BotClientFrame } from './bots.ts'
import { CALL_FRAMES, type CallClientFrame } from './calls.ts'
import { CHANNEL_FRAMES, type ChannelClientFrame } from './channels.ts'
import { COMMUNITY_FRAMES, type CommunityClientFrame } from './communities.ts'
import { CONVERSATION_FRAMES, type ConversationClientFrame } from './conversations.ts'
import { DM_FRAMES, type DmClientFrame } from './dms.ts'
import { EVENT_FRAMES, type EventClientFrame } from './events.ts'
import { FRIEND_FRAMES, type FriendClientFrame } from './friends.ts'
import { GROUP_FRAMES, type GroupClientFrame } from './groups.ts'
import { MEDIA_FRAMES, type MediaClientFrame } from './media.ts'
import { MESSAGE_FRAMES, type MessageClientFrame } from './messages.ts'
import { type FramesOf, frameReaders, UNSOUND } from './readers.ts'
import { SEARCH_FRAMES, type SearchClientFrame } from './search.ts'
import { SECRET_FRAMES, type SecretClientFrame } from './secret.ts'
import { SESSION_FRAMES, type SessionClientFrame } from './session.ts'
import { SESSIONS_FRAMES, type SessionsClientFrame } from './sessions.ts'
import { TIME_FRAMES, type TimeClientFrame } from './time.ts'
import { TRANSFER_FRAMES, type TransferClientFrame } from './transfers.ts'

export type * from './ai.ts'
export type * from './bots.ts'
export type * from './calls.ts'
export type * from './channels.ts'
export type * from './communities.ts'
export type * from './community-records.ts'
export type * from './conversations.ts'
export type * from './dms.ts'
export type * from './events.ts'
export type * from './friends.ts'
export type * from './groups.ts'
export type * from './media.ts'
export type * from './messages.ts'
export type * from './search.ts'
export type * from './secret.ts'
export type * from './session.ts'
export type * from './sessions.ts'
export type * from './time.ts'
export type * from './time-records.ts'
export type * from './transfers.ts'

export type ClientFrame =
  | SessionClientFrame
  | SessionsClientFrame
  | FriendClientFrame
  | ConversationClientFrame
  | MessageClientFrame
  | DmClientFrame
  | SecretClientFrame
  | GroupClientFrame
  | SearchClientFrame
  | CommunityClientFrame
  | ChannelClientFrame
  | BotClientFrame
  | EventClientFrame
  | TimeClientFrame
  | MediaClientFrame
  | TransferClientFrame
  | CallClientFrame
  | AiClientFrame

export const SERVER_FRAME_TABLES = [
  SESSION_FRAMES,
  SESSIONS_FRAMES,
  FRIEND_FRAMES,
  CONVERSATION_FRAMES,
  MESSAGE_FRAMES,
  DM_FRAMES,
  SECRET_FRAMES,
  GROUP_FRAMES,
  SEARCH_FRAMES,
  COMMUNITY_FRAMES,
  CHANNEL_FRAMES,
  BOT_FRAMES,
  EVENT_FRAMES,
  TIME_FRAMES,
  CALL_FRAMES,
  MEDIA_FRAMES,
  TRANSFER_FRAMES,
  AI_FRAMES,
] as const

export type ServerFrame = FramesOf<(typeof SERVER_FRAME_TABLES)[number]>

export type ClientFrameOf<Type extends ClientFrame['type']> = Extract<ClientFrame, { type: Type }>
export type ServerFrameOf<Type extends ServerFrame['type']> = Extract<ServerFrame, { type: Type }>

const READERS = new Map(SERVER_FRAME_TABLES.flatMap(frameReaders))

/**
 * Every frame from the server is checked here once, and the slices trust what they get. Returns null for a text that
 * is no sound frame. A type that this version doesn't know passes, and nobody acts on it.
 */
export function parseFrame(frameText: string): ServerFrame | null {
  const value = parseJson(frameText)
  if (!isRecord(value) || typeof value.type !== 'string') return null
  const frame = READERS.get(value.type)?.(value) ?? value
  if (frame !== UNSOUND) return frame as ServerFrame
  console.warn(`[gateway] ignored a malformed ${value.type} frame`)
  return null
}
