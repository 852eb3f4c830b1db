// What a message is, whichever kind of conversation it stands in.

/** The body carries a mention as "@" followed by `name`. */
export interface MentionEntry {
  userId: string
  name: string
  kind?: 'bot'
}

export type AttachmentKind = 'image' | 'video' | 'file' | 'voice' | 'videonote'

export interface AttachmentDescriptor {
  mediaId: string
  kind: AttachmentKind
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

export interface ForwardSource {
  authorName: string
  authorHandle?: string
  authorKind?: 'bot'
  sourceKind?: 'dm' | 'group' | 'channel'
  sourceName?: string
  droppedAttachments?: number
}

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
  /** The sealed content of a secret message. */
  envelope?: unknown
}

/** The keys of a message's attachments, by one of three roads: plain, wrapped for each device, or under a channel's key. */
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

export interface EditFields {
  messageId: string
  newBody: string
  mentions?: MentionEntry[]
  /** The `editedAt` of the version that was edited; an outdated one is refused as "stale". */
  baseEditedAt?: number
}

export interface EditedFields {
  messageId: string
  body: string
  editedAt: number
  fullLen?: number
  mentions?: MentionEntry[]
  mentionsAdded?: MentionEntry[]
  /** The receiver's unread mentions in that conversation, counted anew. */
  mentionUnread?: number
}

/** `ref` names a conversation: "dm:<userId>", "group:<groupId>" or "chan:<channelId>". */
export type MessageClientFrame = { type: 'message-full-req'; ref: string; messageId: string }

export type MessageServerFrame =
  | { type: 'message-full'; ref?: string; messageId: string; body: string; editedAt?: number }
  /** With the reason "retry" it is worth asking again. */
  | { type: 'message-full-unavailable'; ref?: string; messageId: string; reason: string; retryAfterMs?: number }
  /** "stale", "too-long", "throttled" or another. */
  | { type: 'message-edit-rejected'; ref: string; messageId: string; reason: string }
