// A community's channels and the messages in them.
import { type ChannelKind, type ChannelOverride, channelOverrides, type Seen } from './community-records.ts'
import {
  chatMessage,
  chatMessages,
  DELETED_FIELDS,
  EDITED_FIELDS,
  type EditFields,
  HISTORY_PAGE_FIELDS,
  PINNED_FIELDS,
  REACTION_FIELDS,
  READ_MARK_FIELDS,
  REFUSED_SEND_FIELDS,
  readMarks,
  type SendFields,
} from './messages.ts'
import { amount, type FrameTable, flag, id, listOf, oneOf, optional, time } from './readers.ts'

export interface ChannelRef {
  communityId: string
  channelId: string
}

/** Only what is to change. */
export interface ChannelPatch {
  name?: string
  topic?: string
}

type InChannel =
  | ({ type: 'channel-update' } & ChannelPatch)
  | { type: 'channel-ai-set'; allow: boolean }
  | { type: 'channel-delete' }
  | ({ type: 'channel-set-override' } & ChannelOverride & Seen<Omit<ChannelOverride, 'roleId'>>)
  | { type: 'channel-overrides-req' }
  | ({ type: 'channel-edit' } & EditFields)
  | { type: 'channel-delete-msg'; messageId: string }
  | { type: 'channel-react'; messageId: string; emoji: string; add: boolean }
  | { type: 'channel-pin'; messageId: string; pinned: boolean }
  | { type: 'channel-pins-req' }
  /** The page before a message, the page around one, or with neither the newest page. */
  | { type: 'channel-history-req'; before?: number; beforeId?: string; aroundId?: string }
  | { type: 'channel-read'; upToTs: number }
  | { type: 'channel-typing'; isTyping: boolean }
  | { type: 'voice-join' }
  | { type: 'voice-leave' }

export type ChannelClientFrame =
  | { type: 'channel-create'; communityId: string; kind: ChannelKind; name: string; topic?: string }
  /** The text channels in their new order, then the voice channels in theirs. */
  | { type: 'channel-reorder'; communityId: string; orderedChannelIds: readonly string[] }
  | ({ type: 'channel-send'; communityId?: string; channelId: string } & SendFields)
  | (ChannelRef & InChannel)

/** A channel's id is unique by itself, so the page needs no `communityId`. */
const CHANNEL = { communityId: optional(id), channelId: id }

export const CHANNEL_FRAMES = {
  'channel-message': { message: chatMessage },
  'channel-rejected': { channelId: optional(id), ...REFUSED_SEND_FIELDS },
  'channel-history': { ...CHANNEL, ...HISTORY_PAGE_FIELDS, reads: optional(readMarks) },
  'channel-edited': { ...CHANNEL, ...EDITED_FIELDS },
  'channel-deleted': { ...CHANNEL, ...DELETED_FIELDS },
  /** Retention deleted the messages older than `before`. The counts are what is still unread. */
  'channel-pruned': { ...CHANNEL, before: time, unread: optional(amount), mentionUnread: optional(amount) },
  'channel-reaction': { ...CHANNEL, ...REACTION_FIELDS },
  'channel-pinned': { ...CHANNEL, ...PINNED_FIELDS },
  'channel-pins': { ...CHANNEL, messages: chatMessages },
  'channel-typing': { ...CHANNEL, fromUserId: id, fromKind: optional(oneOf('bot')), isTyping: flag },
  'channel-receipt': { ...CHANNEL, ...READ_MARK_FIELDS },
  'channel-overrides': { ...CHANNEL, overrides: channelOverrides },
  'voice-state': { ...CHANNEL, participantIds: listOf(id) },
} satisfies FrameTable
