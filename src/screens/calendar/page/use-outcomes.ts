// Tells a screen reader what has come back of the person's own deeds: on the screen only the picture changes.
import { useEffect, useRef, useState } from 'react'
import type { CommunityEvent } from '../../../../shared/frames/index.ts'
import type { CalendarData } from '../../../domains/calendar/index.ts'
import { useStable } from '../../../ground/state/latest.ts'

type List<Item> = readonly Item[] | undefined

interface Listed {
  id: string
  seriesId?: string
}

/** The server adds sittings to a series as time passes. */
const keyOf = ({ id, seriesId }: Listed) => seriesId ?? id

/** Nothing while either list isn't known: the first one to arrive is no news. */
function newcomers<Item extends Listed>(before: List<Item>, now: List<Item>): Item[] {
  if (!before || !now || before === now) return []
  const known = new Set(before.map(keyOf))
  return now.filter((item) => !known.has(keyOf(item)))
}

export function useOutcomes(
  selfId: string,
  { inbox, t: { mine }, nameOf }: CalendarData,
  events: List<CommunityEvent>,
) {
  const [said, setSaid] = useState('')
  const before = useRef({ events, mine })
  useEffect(() => {
    const event = newcomers(before.current.events, events).find(({ createdBy }) => createdBy === selfId)
    const request = newcomers(before.current.mine, mine).find(({ requestedBy }) => requestedBy === selfId)
    before.current = { events, mine }
    if (event) setSaid(`${event.title} is scheduled.`)
    if (request) setSaid('Your request for time off was sent.')
  }, [selfId, events, mine])

  const decided = useRef(new Map<string, string>())
  useEffect(() => {
    for (const [requestId, userId] of decided.current) {
      if (inbox.some(({ id }) => id === requestId)) continue
      decided.current.delete(requestId)
      setSaid(`${nameOf(userId)}’s request is decided.`)
    }
  }, [inbox, nameOf])
  return {
    said,
    onDecide: useStable((requestId: string, userId: string) => void decided.current.set(requestId, userId)),
  }
}
