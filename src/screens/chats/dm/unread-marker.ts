import { useMemo, useRef, useState } from 'react'
import type { Messages } from '../../../ground/chat/history.ts'
import type { ScrollReport } from '../../../widgets/thread/index.ts'

const MARKER_SELECTOR = '.unread-divider'

/**
 * Where the unread stretch begins, by account and conversation, until the reader has reached its end. It is a time, not
 * a message, so that the divider outlasts the deletion of that message and stays out of older history.
 */
const savedMarkers = new Map<string, number>()

interface MarkerOptions {
  key: string
  selfId: string
  messages: Messages
  /** As it stood when the conversation was opened. */
  unreadCount: number
  /** A page of history has come since the last reconnect, and the messages reach the present. */
  complete: boolean
}

/** The time of the first unread message; null for none; undefined while that can't be told. */
function resolveUnreadMarker({ key, messages, unreadCount, complete }: MarkerOptions): number | null | undefined {
  const saved = savedMarkers.get(key)
  if (saved !== undefined || unreadCount <= 0) return saved ?? null
  if (!complete) return undefined
  return (messages.at(-unreadCount) ?? messages[0])?.ts ?? null
}

/** The "new messages" divider: placed once for each opening, and kept while the reader reads. */
export function useUnreadMarker(options: MarkerOptions) {
  const { key, selfId, messages } = options
  const [unreadCount] = useState(options.unreadCount)
  const [isAbove, setAbove] = useState(false)
  const caughtUp = useRef(false)
  const decided = useRef<number | null>(undefined)
  if (decided.current === undefined) decided.current = resolveUnreadMarker({ ...options, unreadCount })
  const since = decided.current

  const unread = useMemo(
    () => messages.filter(({ ts, fromUserId }) => ts >= (since ?? Infinity) && fromUserId !== selfId),
    [messages, since, selfId],
  )

  function onScrollUpdate({ atTail, markerAbove }: ScrollReport) {
    if (typeof since !== 'number' || caughtUp.current) return
    caughtUp.current = atTail
    if (atTail) savedMarkers.delete(key)
    else savedMarkers.set(key, since)
    setAbove(!atTail && markerAbove)
  }

  const id = unread[0]?.id
  const place = id === undefined ? undefined : { id, selector: MARKER_SELECTOR }
  return { id, place, count: unread.length, isAbove, onScrollUpdate }
}
