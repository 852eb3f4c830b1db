import { useMemo, useRef, useState } from 'react'
import type { Messages } from '../../ground/chat/history.ts'
import { useStable } from '../../ground/state/latest.ts'

/** As many as a page of history. */
const ROWS_AT_A_TIME = 50
/** A view that follows the newest message goes back to one page when it grows past this. */
const MAX_FOLLOWING_ROWS = 200

export interface ThreadHistory {
  /** Oldest first. */
  messages: Messages
  hasMore: boolean
  /** The messages stop short of the present. */
  hasMoreNewer: boolean
  onLoadOlder(): void
  onLoadNewer(): void
  /** These three are absent where the server can't jump. */
  onJumpTo?(messageId: string): void
  onCancelJump?(): void
  onReturnToPresent?(): void
}

export interface DrawnHistory extends Omit<ThreadHistory, 'onJumpTo'> {
  /** Brings a message's row about; answers false when nothing can. */
  loadAround(messageId: string): boolean
  setFollowing(atBottom: boolean): void
}

/**
 * A conversation that was read far back opens as fast as any other: it draws its newest messages, and pages through
 * those that are held before it asks the server. The message `keepId` is always drawn.
 */
export function useDrawnHistory({ onJumpTo, ...held }: ThreadHistory, keepId?: string): DrawnHistory {
  const all = held.messages
  const cutAt = (index: number) => (index > 0 ? { oldestId: all[0]?.id, firstDrawnId: all[index]?.id } : null)
  const indexOf = (id: string | undefined) => (id === undefined ? -1 : all.findIndex((message) => message.id === id))

  const [cut, setCut] = useState(() => cutAt(all.length - ROWS_AT_A_TIME))
  // A window that came in the place of these messages is drawn whole.
  if (cut && cut.oldestId !== all[0]?.id) setCut(null)
  const kept = indexOf(keepId)
  const start = Math.max(0, Math.min(indexOf(cut?.firstDrawnId), kept < 0 ? Infinity : kept - 1))

  const following = useRef(true)
  const [newestId, setNewestId] = useState(all.at(-1)?.id)
  if (newestId !== all.at(-1)?.id) {
    setNewestId(all.at(-1)?.id)
    if (following.current && all.length - start > MAX_FOLLOWING_ROWS) setCut(cutAt(all.length - ROWS_AT_A_TIME))
  }

  return {
    ...held,
    messages: useMemo(() => (start > 0 ? all.slice(start) : all), [all, start]),
    hasMore: held.hasMore || start > 0,
    setFollowing(atBottom) {
      following.current = atBottom
    },
    onLoadOlder: useStable(() => {
      setCut(cutAt(start - ROWS_AT_A_TIME))
      if (start === 0) held.onLoadOlder()
    }),
    loadAround: useStable((messageId: string) => {
      const index = indexOf(messageId)
      if (index < 0) onJumpTo?.(messageId)
      else setCut(cutAt(index - ROWS_AT_A_TIME / 2))
      return index >= 0 || onJumpTo !== undefined
    }),
  }
}
