// The time facts that a company's calendar draws beside its events.
import { useCallback, useMemo } from 'react'
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import { rangeContaining, rangeHolds } from '../../../shared/time/calendar-days.ts'
import { scheduleForDay } from '../../../shared/time/hours/day-hours.ts'
import { useSameRecord } from '../../ground/state/latest.ts'
import { useChannelPerms } from '../communities/index.ts'
import { holidayBars, useMyTime, useTimeApi, useTimeInbox } from '../time/index.ts'
import { useTeamAbsenceRead } from './team-absences.ts'

/** Keep `visible` by identity. The year view passes `drawsOut` false. */
export function useCalendarData(
  community: CommunityRecord,
  selfId: string,
  visible: readonly string[],
  drawsOut: boolean,
) {
  const t = useMyTime(community, selfId)
  const { isCompany, schedules, daysOf, holidayOf, nameOf } = t
  const known = useTimeApi((api) =>
    rangeContaining(api.scheduleDeviations[community.id]?.[selfId], t.window.earliestDay),
  )
  const blocksFor = useCallback(
    (day: string) => (schedules && known && rangeHolds(known, day) ? (daysOf(day, day)[0]?.blocks ?? null) : null),
    [schedules, known, daysOf],
  )
  const zoneFor = useCallback((day: string) => scheduleForDay(schedules ?? [], day)?.zone ?? null, [schedules])
  const holidays = useMemo(() => holidayBars(visible, holidayOf), [visible, holidayOf])

  const [from, to] = [visible[0], visible.at(-1)]
  const absences = useTeamAbsenceRead(community, selfId, drawsOut && from && to ? { from, to } : null)

  const { items: inbox, loaded, failed, retry: retryInbox } = useTimeInbox(community)
  const pending = useMemo(() => inbox.flatMap((item) => (item.kind === 'leave' ? item.leave : [])), [inbox])
  const unloaded = failed ? 'failed' : 'loading'
  const { canApproveLeave } = useChannelPerms(community.id)

  return useSameRecord({
    isCompany,
    t,
    blocksFor,
    zoneFor,
    holidays,
    out: absences.out,
    outState: absences.state,
    outCovers: absences.covers,
    pending,
    inbox,
    inboxState: loaded ? 'loaded' : unloaded,
    retryInbox,
    canApproveLeave: isCompany && canApproveLeave,
    nameOf,
  } as const)
}

export type CalendarData = ReturnType<typeof useCalendarData>
