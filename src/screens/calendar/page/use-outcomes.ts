// Tells a screen reader what has come back of the person's own deeds: on the screen only the picture changes.
import { useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityEvent } from '../../../../shared/frames/index.ts'
import type { CalendarData } from '../../../domains/calendar/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useDecisions } from './use-decisions.ts'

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

export function useOutcomes(selfId: string, data: CalendarData, events: List<CommunityEvent>) {
  const { mine } = data.t
  /** Numbered, since the same words may be due twice in a row. */
  const [said, setSaid] = useState({ text: '', count: 0 })
  const say = useStable((text: string) => setSaid(({ count }) => ({ text, count: count + 1 })))

  const before = useRef({ events, mine })
  useEffect(() => {
    const event = newcomers(before.current.events, events).find(({ createdBy }) => createdBy === selfId)
    const request = newcomers(before.current.mine, mine).find(({ requestedBy }) => requestedBy === selfId)
    before.current = { events, mine }
    if (event) say(`${isolate(event.title)} is scheduled.`)
    if (request) say('Your request for time off was sent.')
  }, [selfId, events, mine, say])

  return { said, onDecide: useDecisions(data, say) }
}
