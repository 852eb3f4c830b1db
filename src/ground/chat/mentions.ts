import type { ChatMessage, MentionEntry } from '../../../shared/frames/index.ts'

const names = (mentions: readonly MentionEntry[] | undefined, userId: string) =>
  mentions?.some((mention) => mention.userId === userId && mention.kind !== 'bot') ?? false

/** A reply to one's own message counts as a mention. */
export function isMentionOf(message: ChatMessage, selfId: string | null | undefined): boolean {
  if (!selfId || message.fromUserId === selfId) return false
  return names(message.mentions, selfId) || message.replyTo?.fromUserId === selfId
}

/** Only a mention that the edit added pings; one that was there before already did. */
export function editPingsMe(
  edit: { mentionsAdded?: readonly MentionEntry[] },
  authorId: string,
  selfId: string | null | undefined,
): boolean {
  if (!selfId || authorId === selfId) return false
  return names(edit.mentionsAdded, selfId)
}
