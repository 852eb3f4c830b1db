import { useDeferredValue, useMemo, useState } from 'react'
import { useBlockedIds } from '../../../domains/friends/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import { useStable } from '../../../ground/state/latest.ts'
import {
  carriedOver,
  including,
  indexOfId,
  newestRows,
  type RowWindow,
  rowsAround,
  rowsInView,
  withNewer,
  withOlder,
} from './window.ts'

export interface ThreadHistory {
  /** All that are held, oldest first: the same list until they change. */
  messages: Messages
  hasMore: boolean
  /** The messages stop short of the present. */
  hasMoreNewer: boolean
  /** Both may be called again before their page has come. */
  onLoadOlder(): void
  onLoadNewer(): void
  /** These three are absent where the server can't jump. */
  onJumpTo?(messageId: string): void
  onCancelJump?(): void
  onReturnToPresent?(): void
}

interface DrawnOptions {
  /** What the thread opens on: the first of these that is held. */
  openOnIds: readonly (string | undefined)[]
  /** The first unread message, which may become known later than the messages. */
  markerId?: string
  /** A row that holds unsaved words. */
  keptId?: string
  isFollowing(): boolean
}

interface Drawn {
  rows: RowWindow
  parked: boolean
  markerSeen: boolean
  /** To be drawn as soon as it is held. */
  wantedId?: string
  /** The last change brought history, which screen readers must not read out as news. */
  paged: boolean
  /** How often all that was drawn has gone, as when the present takes the place of a jumped window. */
  turnovers: number
}

export type DrawnHistory = ReturnType<typeof useDrawnHistory>

/** Draws a window of a conversation, and pages through the held messages before it asks the server. */
export function useDrawnHistory(history: ThreadHistory, options: DrawnOptions) {
  const [stored, setDrawn] = useState<Drawn>(() => ({
    rows: newestRows([]),
    parked: history.hasMoreNewer,
    markerSeen: false,
    paged: false,
    turnovers: 0,
  }))
  const drawn = updated(stored, history, options)
  if (drawn !== stored) setDrawn(drawn)
  const { all, start, end } = drawn.rows
  const blockedIds = useBlockedIds()
  // The first paint doesn't wait for rows out of view, unless a saved place, which the landing may not find, chose them.
  const drawsAll = useDeferredValue(all.length > 0, false) || options.openOnIds.some((id) => indexOfId(all, id) >= 0)
  const markerIndex = drawsAll ? -1 : indexOfId(all, options.markerId)

  const move = (to: (rows: RowWindow, kept: number) => RowWindow) => {
    const rows = to(drawn.rows, indexOfId(all, options.keptId))
    if (rows.start !== start || rows.end !== end) setDrawn((latest) => ({ ...latest, rows, paged: true }))
  }

  const messages = useMemo(() => {
    if (drawsAll) return all.slice(start, end)
    return rowsInView({ all, start, end }, markerIndex < 0 ? end : markerIndex, innerHeight, blockedIds)
  }, [all, start, end, drawsAll, markerIndex, blockedIds])

  return {
    messages,
    /** Something lies before or after the drawn messages, on this device or on the server. */
    hasMore: history.hasMore || start > 0,
    hasMoreNewer: history.hasMoreNewer || messages.at(-1) !== all.at(-1),
    /** Held messages lie before or after the drawn ones. */
    startsLate: start > 0,
    endsEarly: end < all.length,
    paged: drawn.paged,
    turnovers: drawn.turnovers,
    isBefore: (messageId: string) => all.slice(0, start).some(({ id }) => id === messageId),
    showOlder: useStable(() => (start > 0 ? move(withOlder) : history.onLoadOlder())),
    showNewer: useStable(() => {
      move(withNewer)
      if (end === all.length) history.onLoadNewer()
    }),
    showNewest: useStable(() => end < all.length && move(() => newestRows(all))),
    /** Draws that message, now or when it arrives. Without an id, the message is no longer waited for. */
    want: useStable((wantedId?: string) => setDrawn((latest) => ({ ...latest, wantedId }))),
  }
}

function updated(drawn: Drawn, { messages: all, hasMoreNewer: parked }: ThreadHistory, options: DrawnOptions): Drawn {
  const { markerId, openOnIds } = options
  let next = drawn

  if (drawn.rows.all.length === 0 && all.length > 0) {
    const index = [...openOnIds, markerId].map((id) => indexOfId(all, id)).find((found) => found >= 0)
    const rows = index === undefined ? newestRows(all) : rowsAround(all, index)
    next = { ...drawn, rows, parked, paged: all.length > 1, markerSeen: markerId !== undefined }
  } else if (drawn.rows.all !== all && drawn.rows.all.length > 0) {
    const carried = carriedOver(drawn.rows, all, options.isFollowing(), options.keptId)
    const rows = carried ?? newestRows(all)
    const grewAbove = (all[rows.start]?.ts ?? 0) < (drawn.rows.all[drawn.rows.start]?.ts ?? 0)
    const turnovers = carried ? drawn.turnovers : drawn.turnovers + 1
    next = { ...drawn, rows, parked, paged: grewAbove || parked || drawn.parked, turnovers }
  }

  if (markerId !== undefined && !next.markerSeen) {
    next = { ...next, markerSeen: true, wantedId: next.wantedId ?? (options.isFollowing() ? markerId : undefined) }
  }
  const wanted = indexOfId(all, next.wantedId)
  return wanted < 0 ? next : { ...next, rows: including(next.rows, wanted), wantedId: undefined, paged: true }
}
