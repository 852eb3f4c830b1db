import { useEffect, useState } from 'react'
import type { CommunityRecord, LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { useLoadTimeout } from '../reads.ts'
import { useSickReports } from '../sick-reports.ts'
import { useTimeApi } from '../sync.ts'

/** A member's sick reports, read again whenever their sick hours or their open report change. */
export function useSickHistory(community: CommunityRecord, { userId, sick }: LeaveSetupRow) {
  const communityId = community.id
  const history = useTimeApi((api) => api.sickHistory[communityId]?.[userId])
  const { askTime, connection } = useTimeApi(({ askTime, connection }) => ({ askTime, connection }))
  const open = useSickReports(community).open.filter((report) => report.userId === userId)
  const [retries, setRetries] = useState(0)

  const cause = [connection, retries, sick?.usedMinutes, open.map(({ id, recoveredDay }) => [id, recoveredDay])].join(
    '|',
  )
  const [asked, setAsked] = useState({ cause, before: history })
  if (asked.cause !== cause) setAsked({ cause, before: history })
  useEffect(
    () => void (cause && askTime({ type: 'sick-member-reports-req', communityId, userId }, true)),
    [cause, askTime, communityId, userId],
  )
  return { history, failed: useLoadTimeout(history === asked.before, cause), retry: () => setRetries(retries + 1) }
}
