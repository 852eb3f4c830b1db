// The list of open conversations, with their counts and mutes.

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

export interface ConversationMute {
  convoId: string
  /** 0 for no mute. */
  mutedUntil: number
}

export type ConversationClientFrame =
  { type: 'conversation-hide'; convoId: string; hidden: boolean } | ({ type: 'conversation-mute' } & ConversationMute)

export type ConversationServerFrame =
  | { type: 'conversation-list'; conversations: ConversationSummary[]; mutes?: ConversationMute[] }
  | ({ type: 'conversation-muted' } & ConversationMute)
  /** Read on some device, this one included. The counts are what is still unread; absent when nothing is. */
  | {
      type: 'read-elsewhere'
      kind: 'dm' | 'group' | 'channel'
      id: string
      upToTs: number
      unread?: number
      mentionUnread?: number
      secret?: boolean
    }
