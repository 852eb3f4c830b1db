// Everything that crosses the gateway: one JSON object for each WebSocket message, told apart by `type`.
import { isRecord, parseJson } from '../json.ts'
import { BOT_FRAMES, type BotClientFrame } from './bots.ts'
import type { CallClientFrame } from './calls.ts'
import { CHANNEL_FRAMES, type ChannelClientFrame } from './channels.ts'
import { COMMUNITY_FRAMES, type CommunityClientFrame } from './communities.ts'
import { CONVERSATION_FRAMES, type ConversationClientFrame } from './conversations.ts'
import { DM_FRAMES, type DmClientFrame } from './dms.ts'
import { FRIEND_FRAMES, type FriendClientFrame } from './friends.ts'
import { GROUP_FRAMES, type GroupClientFrame } from './groups.ts'
import { MESSAGE_FRAMES, type MessageClientFrame } from './messages.ts'
import { type FramesOf, frameReaders, UNSOUND } from './readers.ts'
import { SEARCH_FRAMES, type SearchClientFrame } from './search.ts'
import { SESSION_FRAMES, type SessionClientFrame } from './session.ts'
import { SESSIONS_FRAMES, type SessionsClientFrame } from './sessions.ts'

export type * from './bots.ts'
export type * from './calls.ts'
export type * from './channels.ts'
export type * from './communities.ts'
export type * from './community-records.ts'
export type * from './conversations.ts'
export type * from './dms.ts'
export type * from './friends.ts'
export type * from './groups.ts'
export type * from './messages.ts'
export type * from './search.ts'
export type * from './session.ts'
export type * from './sessions.ts'
export type * from './time.ts'
export type * from './time-records.ts'

export type ClientFrame =
  | SessionClientFrame
  | SessionsClientFrame
  | FriendClientFrame
  | ConversationClientFrame
  | MessageClientFrame
  | DmClientFrame
  | GroupClientFrame
  | SearchClientFrame
  | CommunityClientFrame
  | ChannelClientFrame
  | BotClientFrame
  | CallClientFrame

export const SERVER_FRAME_TABLES = [
  SESSION_FRAMES,
  SESSIONS_FRAMES,
  FRIEND_FRAMES,
  CONVERSATION_FRAMES,
  MESSAGE_FRAMES,
  DM_FRAMES,
  GROUP_FRAMES,
  SEARCH_FRAMES,
  COMMUNITY_FRAMES,
  CHANNEL_FRAMES,
  BOT_FRAMES,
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
