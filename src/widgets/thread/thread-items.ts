// Small rules and texts that several kinds of thread share.
import { isolate } from '../../../shared/bidi.ts'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type ClusterItem, messageClusterItem } from '../../ground/chat/clusters.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type PendingBubble, pendingRowStatus, type ThreadAuthor } from '../messages/index.ts'

export const DISCARD_FAILED_SEND = {
  title: 'Discard this message?',
  body: "It was never sent, and this is the only copy — once it's gone you'd have to type it again.",
  confirmLabel: 'Discard',
}

/** The author of a message whose sender the thread no longer knows. */
export const unresolvedAuthor = (kind: 'user' | 'bot' | undefined, fallbackName: string): ThreadAuthor =>
  kind === 'bot' ? { name: 'Deleted bot', isBot: true, nameSaysBot: true } : { name: fallbackName, isBot: false }

/** Who has read the last message, other than the reader and its author. */
export function seenByMembers<Member extends { userId: string }>(
  last: ChatMessage | undefined,
  members: readonly Member[],
  reads: ByKey<number>,
  selfId: string,
  parked: boolean,
): Member[] {
  if (!last || parked) return []
  return members.filter(
    ({ userId }) => userId !== selfId && userId !== last.fromUserId && (reads[userId] ?? 0) >= last.ts,
  )
}

/** A failed send stands alone, so that its notice can't be taken for a neighbour's. */
export const pendingClusterItem = (pending: PendingBubble): ClusterItem => ({
  ...messageClusterItem(pending.m),
  breaksCluster: pendingRowStatus(pending) === 'failed',
})

export function typingLabel(names: readonly string[]): string {
  if (names.length === 0) return ''
  if (names.length > 2) return 'Several people are typing…'
  return `${names.map(isolate).join(' and ')} ${names.length === 1 ? 'is' : 'are'} typing…`
}
