import type { ChatMessage, ConversationSummary, GroupRecord } from '../../../shared/frames/index.ts'
import { previewKindOfMessage } from '../../../shared/preview-kind.ts'
import { previewLine } from '../../ground/chat/previews.ts'

type LastMessage = ConversationSummary['lastMessage']

/** What is known of a conversation's newest message. */
export interface PreviewSources {
  messages: readonly ChatMessage[] | undefined
  /** False after a jump into old history, where the loaded messages end in the past. */
  reachesNewest: boolean
  reachesOldest: boolean
  /** The newest time held at the last reconnect, until a history page has landed. */
  staleUpTo: number | undefined
  /** The conversation as the server last listed it. */
  listed: Pick<ConversationSummary, 'lastActivityTs' | 'lastMessage'> | undefined
  unread: number
  selfId: string
}

function lastMessageOf({
  messages,
  reachesNewest,
  reachesOldest,
  staleUpTo,
  listed,
  unread,
}: PreviewSources): LastMessage {
  const snapshot = listed?.lastMessage
  if (!reachesNewest) return snapshot

  const newest = messages?.at(-1)
  // With the whole thread at hand, the snapshot could only bring back words that were deleted since.
  if (!newest) return reachesOldest && unread === 0 ? undefined : snapshot
  const changedWhileAway = newest.ts === staleUpTo && newest.ts !== listed?.lastActivityTs
  if (snapshot && changedWhileAway) return snapshot

  return { fromUserId: newest.fromUserId, body: newest.body, kind: previewKindOfMessage(newest) }
}

export function dmRowPreview(sources: PreviewSources): string {
  const { unread } = sources
  const last = lastMessageOf(sources)
  if (last) return previewLine(last.body, last.kind, last.fromUserId === sources.selfId ? 'You' : undefined)
  if (unread === 0) return ''
  return unread === 1 ? '1 new message' : `${unread} new messages`
}

export function groupRowPreview(group: GroupRecord, sources: PreviewSources, blockedIds: readonly string[]): string {
  const last = lastMessageOf(sources)
  if (!last) return group.members.length === 1 ? '1 member' : `${group.members.length} members`
  if (blockedIds.includes(last.fromUserId)) return 'Blocked message'
  const member = group.members.find(({ userId }) => userId === last.fromUserId)
  const author = last.fromUserId === sources.selfId ? 'You' : (member?.displayName ?? 'Someone')
  return previewLine(last.body, last.kind, author)
}
