import { useState } from 'react'
import type { CommunityRecord, LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { useAsking } from '../../../ground/gateway/reask.ts'
import { useSickReports } from '../sick-reports.ts'
import { useTimeApi } from '../sync.ts'

/** A member's sick reports, read again whenever their sick hours or their open report change. */
export function useSickHistory(community: CommunityRecord, { userId, sick }: LeaveSetupRow) {
  const communityId = community.id
  // Selected inside a record: an empty list alone would pass for the empty one before it.
  const { history } = useTimeApi((api) => ({ history: api.sickHistory[communityId]?.[userId] }))
  const askTime = useTimeApi((api) => api.askTime)
  const open = useSickReports(community).open.filter((report) => report.userId === userId)
  const cause = [userId, sick?.usedMinutes, ...open.flatMap(({ id, recoveredDay }) => [id, recoveredDay])].join('|')

  /** Every answer is a new list. */
  const [before, setBefore] = useState(history)
  const ask = () => {
    setBefore(history)
    askTime({ type: 'sick-member-reports-req', communityId, userId }, true)
  }
  const { timedOut, retry } = useAsking(cause, ask, history === before)
  return { history, failed: timedOut, retry }
}
