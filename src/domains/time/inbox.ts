// The requests that wait for an approver's decision.
import { useMemo } from 'react'
import { isCompanyCommunity } from '../../../shared/communities/kinds.ts'
import { DAY_MS, shortDate, startOfDay } from '../../../shared/days.ts'
import type { CommunityRecord, HoursChangeRequestRecord, LeaveRequestRecord } from '../../../shared/frames/index.ts'
import type { DayRange } from '../../../shared/time/calendar-days.ts'
import { hoursRequestSpan } from '../../../shared/time/hours/changes.ts'
import { LEAVE_DECISION_DAYS } from '../../../shared/time/limits.ts'
import { askedPhrase, requestAgeDays } from '../../../shared/time/requests.ts'
import { useChannelPerms } from '../communities/index.ts'
import { useTimeReads } from './reads.ts'
import { useSickReports } from './sick-reports.ts'
import { useTimeApi } from './sync.ts'

export type DecisionClock = 'none' | 'running' | 'overdue'

/** Both days are empty for a change of hours that lists none. */
interface Waiting extends DayRange {
  id: string
  userId: string
  createdAt: number
  ageDays: number
  /** Runs only for leave that comes out of the balance. */
  clock: DecisionClock
  decideBy?: number
}

export type TimeInboxItem = Waiting &
  ({ kind: 'leave'; leave: LeaveRequestRecord } | { kind: 'hours'; hours: HoursChangeRequestRecord })

interface MergeContext {
  now: number
  deducts(typeId: string): boolean | undefined
}

const NO_DAYS: DayRange = { fromDay: '', toDay: '' }
const isPending = ({ state }: { state: string }) => state === 'pending'

/** Oldest first. */
export function mergeTimeInbox(
  leaveList: readonly LeaveRequestRecord[] | undefined,
  hoursList: readonly HoursChangeRequestRecord[] | undefined,
  { now, deducts }: MergeContext,
): TimeInboxItem[] {
  const waiting = (
    { id, userId, createdAt }: LeaveRequestRecord | HoursChangeRequestRecord,
    { fromDay, toDay }: DayRange,
  ): Waiting => ({ id, userId, createdAt, ageDays: requestAgeDays(createdAt, now), clock: 'none', fromDay, toDay })

  function leaveItem(leave: LeaveRequestRecord): TimeInboxItem {
    const item = { ...waiting(leave, leave), kind: 'leave', leave } as const
    if (deducts(leave.typeId) === false) return item
    const clock = item.ageDays >= LEAVE_DECISION_DAYS ? 'overdue' : 'running'
    return { ...item, clock, decideBy: leave.createdAt + LEAVE_DECISION_DAYS * DAY_MS }
  }
  const hoursItem = (hours: HoursChangeRequestRecord): TimeInboxItem => ({
    ...waiting(hours, hoursRequestSpan(hours.changes) ?? NO_DAYS),
    kind: 'hours',
    hours,
  })

  return [
    ...(leaveList ?? []).filter(isPending).map(leaveItem),
    ...(hoursList ?? []).filter(isPending).map(hoursItem),
  ].sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1))
}

export function inboxAgeLine({ ageDays, clock, decideBy }: TimeInboxItem): string {
  if (clock === 'overdue') return `${ageDays} days — under Dutch law this now counts as granted. Decide it.`
  return decideBy === undefined ? askedPhrase(ageDays) : `${askedPhrase(ageDays)} · decide by ${shortDate(decideBy)}`
}

export function useTimeInbox(community: CommunityRecord | undefined) {
  const communityId = community?.id ?? ''
  const perms = useChannelPerms(communityId)
  const isCompany = community !== undefined && isCompanyCommunity(community.kind)
  const wantsLeave = isCompany && perms.canApproveLeave
  const wantsHours = isCompany && perms.canApproveSchedule

  const { fresh, failed, retry } = useTimeReads([
    wantsLeave && { type: 'leave-request-list-req', communityId, scope: 'pending' },
    wantsHours && { type: 'schedule-request-list-req', communityId, scope: 'pending' },
  ])
  const { leave, hours, types } = useTimeApi((api) => ({
    leave: wantsLeave ? api.leaveRequests[communityId]?.pending : undefined,
    hours: wantsHours ? api.scheduleRequests[communityId]?.pending : undefined,
    types: api.leaveTypes[communityId],
  }))
  const today = startOfDay(Date.now())
  const items = useMemo(() => {
    const deducts = (typeId: string) => types?.find(({ id }) => id === typeId)?.deductsFromBalance
    return mergeTimeInbox(leave, hours, { now: Math.max(today, Date.now()), deducts })
  }, [leave, hours, types, today])

  return { items, loaded: fresh, failed, retry }
}

/** The requests that wait for this person's decision, plus the unacknowledged sick reports that they may handle. */
export const useCalendarWaiting = (community: CommunityRecord): number =>
  useTimeInbox(community).items.length + useSickReports(community).unacked.length
