// Sends a member's own change of hours, and waits until the server shows exactly that change.
import { useEffect, useState } from 'react'
import type { DayChange } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useInFlight } from '../../communities/index.ts'
import { useTimeApi } from '../sync.ts'
import { daysHold, requestArrived } from './hours-plan.ts'
import { HOURS_NOT_CONFIRMED } from './hours-texts.ts'
import type { MyHours } from './use-my-hours.ts'

interface Sent {
  direct: boolean
  changes: readonly DayChange[]
  requestsBefore: MyHours['mine']
}

export function useHoursSend(
  communityId: string,
  selfId: string,
  { mine, myDeviations }: MyHours,
  onLanded: (direct: boolean) => void,
) {
  const writeDays = useTimeApi((api) => api.setScheduleDeviations)
  const askForChange = useTimeApi((api) => api.requestScheduleChange)
  const write = useInFlight('schedule-deviation-set', selfId)
  const request = useInFlight('schedule-change-request')
  const [sent, setSent] = useState<Sent | null>(null)
  const tracker = sent?.direct ? write : request
  const pending = sent !== null && tracker.busy

  const landed =
    pending &&
    (sent.direct ? daysHold(myDeviations, sent.changes) : requestArrived(mine, sent.requestsBefore, sent.changes))
  const land = useStable(() => {
    tracker.settle()
    setSent(null)
    onLanded(sent?.direct === true)
  })
  useEffect(() => void (landed && land()), [landed, land])

  return {
    pending,
    /** A tracker that has stopped without a refusal has waited in vain. */
    error: sent && !pending ? (tracker.error ?? HOURS_NOT_CONFIRMED) : null,
    clearError: () => void (pending || setSent(null)),
    send(changes: readonly DayChange[], direct: boolean, note: string) {
      const days = changes.map(({ dayKey, to, revert }) => ({ dayKey, blocks: revert ? null : to }))
      setSent({ direct, changes, requestsBefore: mine })
      const tracking = direct ? write : request
      tracking.start()
      if (direct) writeDays(communityId, selfId, days)
      else askForChange(communityId, days, note.trim())
    },
  }
}
