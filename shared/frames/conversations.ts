// The list of open conversations, with their counts and mutes.
import { messageBody } from './messages.ts'
import {
  amount,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Readers,
  recordOf,
  time,
  uniqueListOf,
} from './readers.ts'
import { secretThreads } from './secret.ts'

export type PreviewKind = 'text' | 'attachment' | 'call'

export interface ConversationSummary {
  /** The friend's user id, or the group's id. */
  id: string
  kind: 'dm' | 'group'
  unread: number
  mentionUnread?: number
  lastActivityTs: number
  lastMessage?: { fromUserId: string; body: string; kind: PreviewKind }
}

const conversation = recordOf<ConversationSummary>({
  id,
  kind: oneOf('dm', 'group'),
  unread: orElse(amount, 0),
  mentionUnread: optional(amount),
  lastActivityTs: orElse(time, 0),
  lastMessage: optional(
    recordOf({ fromUserId: id, body: messageBody, kind: orElse(oneOf('attachment', 'call'), 'text') }),
  ),
})

export interface ConversationMute {
  convoId: string
  /** 0 for no mute. */
  mutedUntil: number
  /** When the person last chose it, on any device. */
  setAt?: number
}

/** Not a `time`: a mute without end lies beyond every date. */
const MUTE: Readers<ConversationMute> = { convoId: id, mutedUntil: orElse(amount, 0), setAt: optional(time) }

export type ConversationClientFrame =
  | { type: 'conversation-hide'; convoId: string; hidden: boolean }
  | ({ type: 'conversation-mute' } & Omit<ConversationMute, 'setAt'>)

export const CONVERSATION_FRAMES = {
  'conversation-list': {
    conversations: uniqueListOf(conversation, 'id'),
    mutes: optional(listOf(recordOf(MUTE))),
    secretThreads,
  },
  'conversation-muted': MUTE,
  /** Read on some device, this one included. The counts are what is still unread; absent when nothing is. */
  'read-elsewhere': {
    kind: oneOf('dm', 'group', 'channel'),
    id,
    /** Only of a channel. */
    communityId: optional(id),
    upToTs: time,
    unread: optional(amount),
    mentionUnread: optional(amount),
    secret: optional(flag),
  },
} satisfies FrameTable
