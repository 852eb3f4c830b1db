/*
 * Names the sick report reads that apply, hands them to `useTimeReads` and selects the answers
 * from the time state. Nothing is read unless the connection offers the feature and the community
 * is a company, and the open list also needs one of two leave rights.
 */
import { useMemo } from 'react'
import { isCompanyCommunity } from '../../../shared/communities/kinds.ts'
import type { CommunityRecord, SickReportRecord } from '../../../shared/frames/index.ts'
import { isSickReportOpen } from '../../../shared/time/sick.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useChannelPerms } from '../communities/index.ts'
import { useTimeReads } from './reads.ts'
import { useTimeApi } from './sync.ts'

/**
 * One shared array, because a new `[]` from the selector would differ at every run and defeat the
 * memos below.
 */
const NO_REPORTS: readonly SickReportRecord[] = []

/** The member's own reports, and the company's open ones for those who handle leave. */
export function useSickReports(community: CommunityRecord | undefined) {
  const communityId = community?.id ?? ''
  const offered = useConnectionApi((api) => api.features.sickReports === true)
  const enabled = offered && community !== undefined && isCompanyCommunity(community.kind)
  const { canApproveLeave, canManageLeave } = useChannelPerms(communityId)
  const wantsOpen = enabled && (canApproveLeave || canManageLeave)

  const { failed, retry } = useTimeReads([
    enabled && { type: 'sick-reports-req', communityId, scope: 'mine' },
    wantsOpen && { type: 'sick-reports-req', communityId, scope: 'open' },
  ])
  const mine = useTimeApi((api) => (enabled ? api.sickReports[communityId]?.mine : undefined))
  const open = useTimeApi((api) => (wantsOpen && api.sickReports[communityId]?.open) || NO_REPORTS)
  const unacked = useMemo(() => open.filter(({ ackedBy }) => !ackedBy), [open])
  // An acknowledged report stays listed as long as it has steps.
  const listed = useMemo(() => open.filter(({ ackedBy, steps }) => !ackedBy || steps?.length), [open])

  // A failure, even of the open list, is reported only while the member's own list isn't held.
  return { enabled, mine, current: mine?.find(isSickReportOpen), open, unacked, listed, failed: failed && !mine, retry }
}
