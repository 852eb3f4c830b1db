// What a message is, whichever kind of conversation it stands in.
import type { DiceResult } from '../emoji/dice.ts'
import { MEDIA_ID_RE } from '../media/store-names.ts'
import {
  amount,
  type FieldsOf,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  type Readers,
  reason,
  recordOf,
  text,
  time,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'

/** The body carries a mention as "@" followed by `name`. */
export interface MentionEntry {
  userId: string
  name: string
  kind?: 'bot'
}

const mentions = listOf(recordOf<MentionEntry>({ userId: id, name: text, kind: optional(oneOf('bot')) }))

export type AttachmentKind = 'image' | 'video' | 'file' | 'voice' | 'videonote'

export interface AttachmentDescriptor {
  mediaId: string
  /** "unknown": a kind of a newer client, drawn as a card that asks for an update. */
  kind: AttachmentKind | 'unknown'
  mime: string
  name: string
  /** Size and hash are the plaintext's. */
  bytes: number
  sha256: string
  w?: number
  h?: number
  /** The placeholder: a ThumbHash in base64. */
  blurhash?: string
  durationMs?: number
  waveform?: string
  /** "30d", "1d" or "direct". */
  retention?: string
}

export const mediaId: Reader<string> = (value) =>
  typeof value === 'string' && MEDIA_ID_RE.test(value) ? id(value) : UNSOUND

const attachment = recordOf<AttachmentDescriptor>({
  mediaId,
  kind: orElse(oneOf('image', 'video', 'file', 'voice', 'videonote'), 'unknown'),
  mime: text,
  name: orElse(text, ''),
  bytes: amount,
  sha256: text,
  w: optional(amount),
  h: optional(amount),
  blurhash: optional(text),
  durationMs: optional(amount),
  waveform: optional(text),
  retention: optional(text),
})

export const attachments = listOf(attachment)

/** Of a message that was unsent: the ids of its attachments. */
export const DELETED_FIELDS = { messageId: id, mediaIds: optional(listOf(mediaId)) }

export interface Reaction {
  emoji: string
  userId: string
}

/** The message that a reply answers; of a deleted one the words are gone. */
export interface ReplyTarget {
  id: string
  fromUserId?: string
  fromKind?: 'bot'
  body?: string
  deleted?: boolean
}

const replyTarget = recordOf<ReplyTarget>({
  id,
  fromUserId: optional(id),
  fromKind: optional(oneOf('bot')),
  body: optional(text),
  deleted: optional(flag),
})

export interface ForwardSource {
  authorName: string
  authorHandle?: string
  authorKind?: 'bot'
  sourceKind?: 'dm' | 'group' | 'channel'
  sourceName?: string
  droppedAttachments?: number
}

const forwardSource = recordOf<ForwardSource>({
  authorName: text,
  authorHandle: optional(text),
  authorKind: optional(oneOf('bot')),
  sourceKind: optional(oneOf('dm', 'group', 'channel')),
  sourceName: optional(text),
  droppedAttachments: optional(amount),
})

/** The slash command that a bot's message answers. */
export interface CommandInteraction {
  userId: string
  command: string
  options: { name: string; value: string | number | boolean }[]
}

const optionValue: Reader<string | number | boolean> = (value) =>
  typeof value === 'number' || typeof value === 'boolean' ? value : text(value)

const interaction = recordOf<CommandInteraction>({
  userId: id,
  command: text,
  options: (value) => listOf(recordOf({ name: text, value: optionValue }))(value ?? []),
})

export interface ChatMessage {
  id: string
  fromUserId: string
  fromKind?: 'bot'
  /** Where it stands: with a person, in a group, or in a community's channel. */
  toUserId?: string
  groupId?: string
  communityId?: string
  channelId?: string
  /** Chat markdown; only a preview when `fullLen` is present. */
  body: string
  fullLen?: number
  /** The service's time; it rises strictly within a conversation. */
  ts: number
  editedAt?: number
  deliveredAt?: number
  /** Only on the author's own copy. */
  clientNonce?: string
  mentions?: MentionEntry[]
  replyTo?: ReplyTarget
  forwardedFrom?: ForwardSource
  attachments?: AttachmentDescriptor[]
  reactions?: Reaction[]
  pinnedAt?: number
  pinnedBy?: string
  /** An AI tool posted it for its author. */
  ai?: { tokenName: string }
  /** The service's roll, for a body that is one of the game emoji. */
  dice?: DiceResult
  /** The service's notice that a call began; nobody wrote it. */
  kind?: 'call'
  interaction?: CommandInteraction
  /** The sealed content of a secret message. */
  envelope?: unknown
}

/** A secret message may come without a body. */
export const messageBody: Reader<string> = (value) => text(value ?? '')
/** Sealed content, which is checked when it is opened. */
export const envelope: Reader<unknown> = (value) => value ?? undefined

export const chatMessage = recordOf<ChatMessage>({
  id,
  fromUserId: id,
  fromKind: optional(oneOf('bot')),
  toUserId: optional(id),
  groupId: optional(id),
  communityId: optional(id),
  channelId: optional(id),
  body: messageBody,
  fullLen: optional(amount),
  ts: time,
  editedAt: optional(time),
  deliveredAt: optional(time),
  clientNonce: optional(text),
  mentions: optional(mentions),
  replyTo: optional(replyTarget),
  forwardedFrom: optional(forwardSource),
  attachments: optional(attachments),
  reactions: optional(listOf(recordOf<Reaction>({ emoji: id, userId: id }))),
  pinnedAt: optional(time),
  pinnedBy: optional(id),
  ai: optional(recordOf({ tokenName: orElse(text, '') })),
  dice: optional(recordOf({ kind: text, value: amount })),
  kind: optional(oneOf('call')),
  interaction: optional(interaction),
  envelope,
})

export const chatMessages = uniqueListOf(chatMessage, 'id')

/** The keys of a message's attachments, in one of three forms: plain, wrapped for each device, or under a channel's key. */
export interface MediaKeyFields {
  mediaKeys?: { mediaId: string; keyEnvelope: unknown }[]
  mediaWraps?: { mediaId: string; keyId: string; wrap: string }[]
  mediaSeals?: { mediaId: string; epoch: number; seal: string }[]
}

/** What a send may carry beside its text. */
export interface SendExtra extends MediaKeyFields {
  mentions?: MentionEntry[]
  replyToId?: string
  attachments?: AttachmentDescriptor[]
  forwardOf?: { ref: string; messageId: string }
}

export interface SendFields extends SendExtra {
  body: string
  clientNonce?: string
}

export const SEND_FIELDS: Readers<SendFields> = {
  body: text,
  clientNonce: optional(text),
  mentions: optional(mentions),
  replyToId: optional(id),
  attachments: optional(attachments),
  forwardOf: optional(recordOf({ ref: text, messageId: id })),
  mediaKeys: optional(listOf(recordOf({ mediaId: id, keyEnvelope: envelope }))),
  mediaWraps: optional(listOf(recordOf({ mediaId: id, keyId: text, wrap: text }))),
  mediaSeals: optional(listOf(recordOf({ mediaId: id, epoch: amount, seal: text }))),
}

export const REFUSED_SEND_FIELDS = { clientNonce: optional(text), reason }

export interface EditFields {
  messageId: string
  newBody: string
  mentions?: MentionEntry[]
  /** The `editedAt` of the version that was edited; an outdated one is refused as "stale". */
  baseEditedAt?: number
}

export const EDIT_FIELDS: Readers<EditFields> = {
  messageId: id,
  newBody: text,
  mentions: optional(mentions),
  baseEditedAt: optional(time),
}

export const EDITED_FIELDS = {
  messageId: id,
  body: messageBody,
  editedAt: time,
  fullLen: optional(amount),
  mentions: optional(mentions),
  mentionsAdded: optional(mentions),
  /** The receiver's unread mentions in that conversation, counted anew. */
  mentionUnread: optional(amount),
}

export type EditedFields = FieldsOf<typeof EDITED_FIELDS>

/** A page of history, in any kind of conversation. */
export const HISTORY_PAGE_FIELDS = {
  messages: chatMessages,
  hasMore: optional(flag),
  hasMoreNewer: optional(flag),
  /** Both exactly as they were asked. */
  before: optional(amount),
  aroundId: optional(text),
}

/** The message time up to which a member of a group or channel has read. */
export const READ_MARK_FIELDS = { userId: id, upToTs: time }
export type ReadMark = FieldsOf<typeof READ_MARK_FIELDS>
export const readMarks = listOf(recordOf<ReadMark>(READ_MARK_FIELDS))

export const REACTION_FIELDS = { messageId: id, emoji: id, userId: id, add: flag }
export const PINNED_FIELDS = { messageId: id, userId: id, pinned: flag, pinnedAt: optional(time) }

/** `ref` names a conversation: "dm:<userId>", "group:<groupId>" or "chan:<channelId>". */
export type MessageClientFrame = { type: 'message-full-req'; ref: string; messageId: string }

export const MESSAGE_FRAMES = {
  'message-full': { ref: optional(text), messageId: id, body: text, editedAt: optional(time) },
  /** With the reason "retry" it is worth asking again. */
  'message-full-unavailable': { ref: optional(text), messageId: id, reason, retryAfterMs: optional(amount) },
  /** "stale", "too-long", "throttled" or another. */
  'message-edit-rejected': { ref: orElse(text, ''), messageId: id, reason },
} satisfies FrameTable
