import { seenTimeLabel } from '../../../../shared/days.ts'
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import { type Cluster, computeClusters, messageClusterItem } from '../../../ground/chat/clusters.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import { dmReceiptState, seenMarkerMessage } from '../../../ground/chat/receipts.ts'
import { type PendingBubble, pendingRowStatus } from '../../../widgets/messages/index.ts'

export interface DmTimelineRow extends Cluster {
  m: ChatMessage
  pending?: PendingBubble
}

/** The messages, then the own sends that wait. The unread marker's message and a failed send each show their sender. */
export function dmTimeline(
  messages: Messages,
  waiting: readonly PendingBubble[],
  markerId: string | undefined,
  todayStart: number,
): DmTimelineRow[] {
  const entries: Pick<DmTimelineRow, 'm' | 'pending'>[] = [
    ...messages.map((m) => ({ m })),
    ...waiting.map((pending) => ({ m: pending.m, pending })),
  ]
  const items = entries.map(({ m, pending }) => ({
    ...messageClusterItem(m),
    breakBefore: m.id === markerId,
    breaksCluster: pending !== undefined && pendingRowStatus(pending) === 'failed',
  }))
  return computeClusters(items, todayStart).flatMap((cluster, index) => {
    const entry = entries[index]
    return entry ? { ...entry, ...cluster } : []
  })
}

export interface Receipts {
  messages: Messages
  selfId: string
  readUpTo: number
  readAt?: number
  parked: boolean
}

/** What stands under the last message when it is one's own. */
export function dmReceiptLabel(receipts: Receipts, waiting: readonly PendingBubble[]): string | null {
  const { messages, selfId, readUpTo, readAt, parked } = receipts
  const sending = waiting.some((send) => pendingRowStatus(send) === 'sending')
  const receipt = dmReceiptState(messages.at(-1), selfId, readUpTo, readAt, parked, sending)
  if (!receipt) return null
  return receipt.kind === 'seen' ? `Seen ${seenTimeLabel(receipt.at)}` : 'Delivered'
}

/** How far the friend has read, where further messages of one's own follow. */
export function dmSeenMarker({ messages, selfId, readUpTo, readAt, parked }: Receipts) {
  const message = seenMarkerMessage(messages, selfId, readUpTo, parked)
  if (!message) return null
  const readThen = readAt !== undefined && readUpTo === message.ts
  return { id: message.id, label: readThen ? `Seen ${seenTimeLabel(readAt)}` : 'Seen' }
}
