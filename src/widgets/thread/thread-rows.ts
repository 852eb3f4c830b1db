// The rows of a conversation among several people: a group or a channel.
import { useMemo } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type Cluster, type ClusterItem, computeClusters, messageClusterItem } from '../../ground/chat/clusters.ts'
import type { Messages } from '../../ground/chat/history.ts'
import type { PendingList } from '../../ground/chat/pending.ts'
import { useMidnightRefresh } from '../../ground/state/midnight.ts'
import { type PendingBubble, pendingBubbles } from '../messages/index.ts'
import type { DrawnHistory } from './scroll/use-drawn-history.ts'
import { pendingClusterItem } from './thread-items.ts'

export interface ThreadRow extends Cluster {
  m: ChatMessage
  pending?: PendingBubble
}

export function usePendingBubbles(sends: PendingList, selfId: string, messages: Messages): PendingBubble[] {
  const newestTs = messages.at(-1)?.ts
  return useMemo(() => pendingBubbles(sends, selfId, newestTs), [sends, selfId, newestTs])
}

/** The drawn messages, then the own sends that wait. `itemOf` must keep its identity. */
export function useThreadRows(
  { messages, endsEarly }: DrawnHistory,
  waiting: readonly PendingBubble[],
  itemOf: (message: ChatMessage) => ClusterItem = messageClusterItem,
): ThreadRow[] {
  const todayStart = useMidnightRefresh()
  return useMemo(() => {
    const sends = endsEarly ? [] : waiting
    const entries = [...messages.map((m) => ({ m })), ...sends.map((pending) => ({ m: pending.m, pending }))]
    const items = [...messages.map(itemOf), ...sends.map(pendingClusterItem)]
    return computeClusters(items, todayStart).flatMap((cluster, index) => {
      const entry = entries[index]
      return entry ? { ...entry, ...cluster } : []
    })
  }, [messages, endsEarly, waiting, itemOf, todayStart])
}

/** What a bubble must know to fold away a blocked person's words. */
export const blockedRowProps = ({ fromUserId, replyTo }: ChatMessage, blockedIds: ReadonlySet<string>) => ({
  blocked: blockedIds.has(fromUserId),
  replyBlocked: replyTo?.fromUserId !== undefined && blockedIds.has(replyTo.fromUserId),
})
