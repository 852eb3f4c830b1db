// Everything that crosses the gateway: one JSON object for each WebSocket message, told apart by `type`.
import type { CallClientFrame } from './calls.ts'
import type { CommunityClientFrame, CommunityServerFrame } from './communities.ts'
import type { ConversationClientFrame, ConversationServerFrame } from './conversations.ts'
import type { DmClientFrame, DmServerFrame } from './dms.ts'
import type { FriendClientFrame, FriendServerFrame } from './friends.ts'
import type { GroupClientFrame, GroupServerFrame } from './groups.ts'
import type { MessageClientFrame, MessageServerFrame } from './messages.ts'
import type { SessionClientFrame, SessionServerFrame } from './session.ts'
import type { SessionsClientFrame, SessionsServerFrame } from './sessions.ts'

export type * from './calls.ts'
export type * from './communities.ts'
export type * from './conversations.ts'
export type * from './dms.ts'
export type * from './friends.ts'
export type * from './groups.ts'
export type * from './messages.ts'
export type * from './session.ts'
export type * from './sessions.ts'
export type * from './time.ts'

export type ClientFrame =
  | SessionClientFrame
  | SessionsClientFrame
  | FriendClientFrame
  | ConversationClientFrame
  | MessageClientFrame
  | DmClientFrame
  | GroupClientFrame
  | CommunityClientFrame
  | CallClientFrame

export type ServerFrame =
  | SessionServerFrame
  | SessionsServerFrame
  | FriendServerFrame
  | ConversationServerFrame
  | MessageServerFrame
  | DmServerFrame
  | GroupServerFrame
  | CommunityServerFrame

export type ClientFrameOf<Type extends ClientFrame['type']> = Extract<ClientFrame, { type: Type }>
export type ServerFrameOf<Type extends ServerFrame['type']> = Extract<ServerFrame, { type: Type }>
