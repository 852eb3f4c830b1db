import { seenTimeLabel } from '../../../../shared/days.ts'
import type { CallEvent } from '../../../../shared/frames/index.ts'
import type { TransferView } from '../../../domains/media/index.ts'
import { type Cluster, type ClusterItem, computeClusters, messageClusterItem } from '../../../ground/chat/clusters.ts'
import { inLoadedWindow, type Messages } from '../../../ground/chat/history.ts'
import { dmReceiptState, seenMarkerMessage } from '../../../ground/chat/receipts.ts'
import { type PendingBubble, pendingRowStatus, type RowMessage } from '../../../widgets/messages/index.ts'
import { pendingClusterItem } from '../../../widgets/thread/index.ts'

type DmTimelineItem =
  | { t: 'dm'; ts: number; m: RowMessage; pending?: PendingBubble }
  | { t: 'call'; ts: number; e: CallEvent }
  | { t: 'file'; ts: number; f: TransferView }

export interface DmTimelineRow extends Cluster {
  key: string
  item: DmTimelineItem
  /** The unread divider stands above it. */
  isMarker: boolean
}

interface TimelineSources {
  /** The drawn messages, and whether others lie before or after them. */
  messages: Messages
  hasMore: boolean
  hasMoreNewer: boolean
  callEvents: readonly CallEvent[]
  transfers: readonly TransferView[]
  /** Transfers that the reader saw under way: these stay, wherever they lie. */
  watched: ReadonlySet<string>
  waiting: readonly PendingBubble[]
}

export const isSystemLine = ({ secret }: RowMessage): boolean => secret?.systemLine !== undefined

/** False for a secret chat's control lines and for what didn't open: nobody is known to have written those. */
export const isWritten = (m: RowMessage): boolean => !isSystemLine(m) && m.secret?.notice === undefined

function timelineItems(sources: TimelineSources): DmTimelineItem[] {
  const { messages, hasMore, watched } = sources
  const oldest = messages[0]?.ts ?? null
  const newest = sources.hasMoreNewer ? messages.at(-1)?.ts : null
  const calls = inLoadedWindow(sources.callEvents, oldest, hasMore, undefined, newest)
  const files = inLoadedWindow(sources.transfers, oldest, hasMore, ({ transferId }) => watched.has(transferId), newest)
  const items: DmTimelineItem[] = [
    ...messages.map((m) => ({ t: 'dm', ts: m.ts, m }) as const),
    ...calls.map((e) => ({ t: 'call', ts: e.ts, e }) as const),
    ...files.map((f) => ({ t: 'file', ts: f.ts, f }) as const),
    ...sources.waiting.map((pending) => ({ t: 'dm', ts: pending.m.ts, m: pending.m, pending }) as const),
  ]
  return items.sort((a, b) => a.ts - b.ts)
}

function clusterItemOf(item: DmTimelineItem): ClusterItem {
  if (item.t !== 'dm' || !isWritten(item.m)) return { ts: item.ts, senderId: '', breaksCluster: true }
  return item.pending ? pendingClusterItem(item.pending) : messageClusterItem(item.m)
}

function keyOf(item: DmTimelineItem): string {
  if (item.t === 'dm') return `dm:${item.m.id}`
  return item.t === 'call' ? `call:${item.e.id}` : `file:${item.f.transferId}`
}

/** Messages, calls, files and the own sends that wait, in the order of their times. */
export function dmTimeline(
  sources: TimelineSources,
  markerId: string | undefined,
  todayStart: number,
): DmTimelineRow[] {
  const items = timelineItems(sources)
  const isMarker = (item: DmTimelineItem) => item.t === 'dm' && item.m.id === markerId
  const clusterItems = items.map((item) => ({ ...clusterItemOf(item), breakBefore: isMarker(item) }))
  return computeClusters(clusterItems, todayStart).flatMap((cluster, index) => {
    const item = items[index]
    return item ? { ...cluster, key: keyOf(item), item, isMarker: isMarker(item) } : []
  })
}

interface Receipts {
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
  const last = messages.findLast((m) => !isSystemLine(m))
  const receipt = dmReceiptState(last, selfId, readUpTo, readAt, parked, sending)
  if (!receipt) return null
  return receipt.kind === 'seen' ? `Seen ${seenTimeLabel(receipt.at)}` : 'Delivered'
}

/** How far the friend has read, where further messages of one's own follow. */
export function dmSeenMarker({ messages, selfId, readUpTo, readAt, parked }: Receipts) {
  const message = seenMarkerMessage(messages, selfId, readUpTo, parked, isSystemLine)
  if (!message) return null
  const readThen = readAt !== undefined && readUpTo === message.ts
  return { id: message.id, label: readThen ? `Seen ${seenTimeLabel(readAt)}` : 'Seen' }
}
