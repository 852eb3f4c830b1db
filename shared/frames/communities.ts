// Messages in a community's channels.
import type { ChatMessage, EditFields, SendFields } from './messages.ts'

export type CommunityClientFrame =
  | ({ type: 'channel-send'; communityId?: string; channelId: string } & SendFields)
  | ({ type: 'channel-edit'; channelId: string } & EditFields)

export type CommunityServerFrame =
  | { type: 'channel-message'; message: ChatMessage }
  | { type: 'channel-rejected'; channelId?: string; clientNonce?: string; reason: string }
