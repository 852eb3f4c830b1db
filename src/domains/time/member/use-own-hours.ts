import { useMemo } from 'react'
import { rangeContaining } from '../../../../shared/time/calendar-days.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useTimeApi } from '../sync.ts'
import { ownHoursOf } from './own-days.ts'

/** The member's held hours, with the deviations of the range that holds `firstDay`. The caller does the asking. */
export function useOwnHours(communityId: string, selfId: string, firstDay: string) {
  const holidaysOn = useConnectionApi((api) => api.features.holidays)
  const { schedules, range, calendars } = useTimeApi((api) => ({
    schedules: api.memberSchedules[communityId]?.[selfId],
    range: rangeContaining(api.scheduleDeviations[communityId]?.[selfId], firstDay),
    calendars: holidaysOn ? api.holidayCalendars[communityId] : undefined,
  }))
  const hours = useMemo(() => ownHoursOf(schedules, range, calendars), [schedules, range, calendars])
  const isKnown = schedules !== undefined && (calendars !== undefined || !holidaysOn)
  /** Every day up to this one is known; the empty text while none is. */
  const knownUntil = isKnown && range ? range.toDay : ''
  return { schedules, range, hours, knownUntil }
}
