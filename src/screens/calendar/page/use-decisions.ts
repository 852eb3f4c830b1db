// Tells an approver what became of a decision: the row that showed it goes with its request.
import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { systemClock } from '../../../../shared/clock.ts'
import type { CalendarData } from '../../../domains/calendar/index.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'

/** A refusal that lost its row sooner hasn't been read. */
const READING_MS = 5000
/** A decision that crosses a withdrawal is refused a moment after the request has gone. */
const CROSSING_MS = 1000

interface Decision {
  userId: string
  approve: boolean
  isGone?: boolean
  refusal?: { reason: string; at: number; isInRow: boolean }
}

/** Returns what to call with each decision that is sent. */
export function useDecisions({ inbox, nameOf }: Pick<CalendarData, 'inbox' | 'nameOf'>, say: (text: string) => void) {
  const watchRefusals = useCommunitiesApi((api) => api.watchRefusals)
  const toast = useToast()
  const made = useRef(new Map<string, Decision>())

  useEffect(
    () =>
      watchRefusals(({ ref = '', error }, isInRow) => {
        const decision = made.current.get(ref)
        if (decision) decision.refusal = { reason: error, at: systemClock.monotonic(), isInRow }
      }),
    [watchRefusals],
  )

  const onGone = useStable((requestId: string, decision: Decision) => {
    const { userId, approve, refusal } = decision
    if (refusal?.isInRow && systemClock.monotonic() - refusal.at < READING_MS) toast(refusal.reason, 'error')
    systemClock.after(CROSSING_MS, () => {
      made.current.delete(requestId)
      if (!decision.refusal) say(`You ${approve ? 'approved' : 'declined'} ${isolate(nameOf(userId))}’s request.`)
    })
  })
  useEffect(() => {
    for (const [requestId, decision] of made.current) {
      if (decision.isGone || inbox.some(({ id }) => id === requestId)) continue
      decision.isGone = true
      onGone(requestId, decision)
    }
  }, [inbox, onGone])

  return useStable((requestId: string, approve: boolean) => {
    const request = inbox.find(({ id }) => id === requestId)
    if (request) made.current.set(requestId, { userId: request.userId, approve })
  })
}
