import { dayKey, dayLabel } from '../../../shared/days.ts'
import type { ChatMessage } from '../../../shared/frames/index.ts'

/** The longest pause between two neighbouring rows of one sender that keeps them in one group. */
const GROUP_GAP_MS = 5 * 60_000

export interface ClusterItem {
  ts: number
  /** Rows group only under equal keys. */
  senderId: string
  /** The row stands alone. */
  breaksCluster?: boolean
  /** The row starts a group, which the next one may still join. */
  breakBefore?: boolean
}

export interface Cluster {
  dividerLabel: string | null
  startsGroup: boolean
}

/** What an AI tool sent for a person groups apart from their own words, and from every other tool's. */
const aiClusterKey = (senderId: string, ai: ChatMessage['ai']): string =>
  ai ? `${senderId}\0ai\0${ai.tokenName}` : senderId

export const messageClusterItem = (
  message: Pick<ChatMessage, 'ts' | 'fromUserId' | 'ai'> & { kind?: string },
): ClusterItem => ({
  ts: message.ts,
  senderId: aiClusterKey(message.fromUserId, message.ai),
  breaksCluster: message.kind === 'call',
})

function joins(previous: ClusterItem | undefined, item: ClusterItem | undefined, gapMs: number): boolean {
  if (!previous || !item || previous.breaksCluster || item.breaksCluster) return false
  return (
    previous.senderId === item.senderId && item.ts - previous.ts <= gapMs && dayKey(previous.ts) === dayKey(item.ts)
  )
}

/** For each row of a thread, oldest first: the day divider above it, and whether it shows its sender. */
export const computeClusters = (items: readonly ClusterItem[], todayStart: number, gapMs = GROUP_GAP_MS): Cluster[] =>
  items.map((item, index) => {
    const previous = items[index - 1]
    const opensDay = !previous || dayKey(previous.ts) !== dayKey(item.ts)
    return {
      dividerLabel: opensDay ? dayLabel(item.ts, todayStart) : null,
      startsGroup: item.breakBefore || !joins(previous, item, gapMs),
    }
  })
