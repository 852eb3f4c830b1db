// Which colleagues are away in the days that a calendar shows. Past days are never read.
import { useCallback, useMemo } from 'react'
import { isCompanyCommunity } from '../../../shared/communities/kinds.ts'
import { todayKey } from '../../../shared/days.ts'
import type { AbsenceSpan, CommunityRecord } from '../../../shared/frames/index.ts'
import { addCalendarDays, firstDaysOf, rangeCovers, sharedDays } from '../../../shared/time/calendar-days.ts'
import { MAX_TEAM_ABSENCE_RANGE_DAYS, SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../../shared/time/limits.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { usePeople } from '../communities/index.ts'
import { useTimeApi, useTimeReads } from '../time/index.ts'

interface ColleagueAway extends AbsenceSpan {
  /** Differs for two parts of one day. */
  id: string
  userId: string
}

type Want = { from: string; to: string } | null

function absencesRead(
  { id: communityId, scheduleHorizonDays = SCHEDULE_HORIZON_DEFAULT_DAYS }: CommunityRecord,
  want: Want,
) {
  const today = todayKey()
  const horizon = { fromDay: today, toDay: addCalendarDays(today, scheduleHorizonDays) }
  const needed = want && sharedDays({ fromDay: want.from, toDay: want.to }, horizon)
  if (!needed) return null
  const ask = firstDaysOf({ ...needed, toDay: horizon.toDay }, MAX_TEAM_ABSENCE_RANGE_DAYS)
  return {
    type: 'team-absences-req',
    communityId,
    ...ask,
    need: firstDaysOf(needed, MAX_TEAM_ABSENCE_RANGE_DAYS),
  } as const
}

const awayOf = (userId: string, span: AbsenceSpan): ColleagueAway => ({
  ...span,
  userId,
  id: `out:${userId}:${span.fromDay}${span.startTs === undefined ? '' : `:${span.startTs}`}`,
})

export function useTeamAbsenceRead(community: CommunityRecord, selfId: string, want: Want) {
  const available = useConnectionApi((api) => isCompanyCommunity(community.kind) && api.features.teamAbsences === true)
  const read = available && absencesRead(community, want)
  const reads = useTimeReads([read])
  const held = useTimeApi((api) => (available ? api.teamAbsences[community.id] : undefined))
  const people = usePeople(community.id)

  const out = useMemo(
    () =>
      Object.entries(held?.byUser ?? {})
        .filter(([userId]) => userId !== selfId && (!people || people.has(userId)))
        .flatMap(([userId, spans]) => spans.map((span) => awayOf(userId, span))),
    [held, people, selfId],
  )
  const covers = useCallback(
    (fromDay: string, toDay: string) => held !== undefined && rangeCovers(held, { fromDay, toDay }),
    [held],
  )

  function stateOf() {
    if (!read) return 'off'
    if (reads.held) return 'ready'
    return reads.failed ? 'failed' : 'loading'
  }
  return { available, out, covers, state: stateOf() } as const
}
