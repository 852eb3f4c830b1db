import { useMemo } from 'react'
import { MINUTE_MS } from '../../../shared/days.ts'
import type { CommunityRecord, HolidayCalendarsFrame, ScheduleRecord } from '../../../shared/frames/index.ts'
import { rangeContaining } from '../../../shared/time/calendar-days.ts'
import {
  type CompanyHolidays,
  holidayDayBlocks,
  holidayLookupOf,
  holidayNameForDay,
  scheduleForDay,
} from '../../../shared/time/hours/day-hours.ts'
import type { DeviationRange } from '../../../shared/time/hours/deviation-ranges.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useStable } from '../../ground/state/latest.ts'
import { memberReadRange, subjectToday } from './member-days.ts'
import { useTimeReads } from './reads.ts'
import { useTimeApi } from './sync.ts'

const companyHolidaysOf = (frame: HolidayCalendarsFrame | undefined): CompanyHolidays => ({
  defaultCalendarId: frame?.defaultCalendarId ?? null,
  holidays: holidayLookupOf(frame?.days ?? []),
})

/** A holiday is a bar of one day in the calendar. */
export const holidayBars = (days: readonly string[], holidayOf: (day: string) => string | null | undefined) =>
  days.flatMap((day) => {
    const label = holidayOf(day)
    return label ? { id: `holiday:${day}`, fromDay: day, toDay: day, label } : []
  })

/** The read of a member's days for a view that shows `first` to `last`. */
export function memberDaysRead(communityId: string, userId: string, first: string, last = first) {
  const { need, ask } = memberReadRange(first, last)
  return { type: 'schedule-deviation-list-req', communityId, userId, ...ask, need } as const
}

interface MemberHours {
  history: readonly ScheduleRecord[] | undefined
  ranges: readonly DeviationRange[] | undefined
  calendars: HolidayCalendarsFrame | undefined
  /** Without the calendars, a holiday would be drawn as a working day. */
  holidaysKnown: boolean
}

function dayLookups({ history, ranges, calendars, holidaysKnown }: MemberHours) {
  const rows = new Map(ranges?.flatMap(({ deviations }) => deviations.map((row) => [row.dayKey, row] as const)))
  const deviations = new Map([...rows].map(([day, row]) => [day, row.blocks]))
  const member = { schedules: history ?? [], deviations, ...companyHolidaysOf(calendars) }
  const cacheFor = (day: string) => rangeContaining(ranges, day)
  const knows = (day: string) => history !== undefined && holidaysKnown && cacheFor(day) !== undefined
  return {
    history,
    cacheFor,
    knows,
    rowFor: (day: string) => rows.get(day),
    blocksFor: (dayKey: string) => (knows(dayKey) ? holidayDayBlocks({ ...member, dayKey }) : null),
    zoneFor: (day: string) => scheduleForDay(member.schedules, day)?.zone ?? null,
    holidayOf: (dayKey: string) => holidayNameForDay({ ...member, dayKey }),
  }
}

/** The hours of a member whose calendar is being edited; null without a member. */
export function useMemberCalendar(
  { id: communityId }: CommunityRecord,
  userId: string | null | undefined,
  visible: readonly string[],
  now: number,
) {
  const holidaysOn = useConnectionApi((api) => api.features.holidays)
  const [first] = visible
  const daysRead = userId && first && memberDaysRead(communityId, userId, first, visible.at(-1))
  const { held, timedOut, retry } = useTimeReads([
    userId && { type: 'member-schedule-list-req', communityId, userId },
    daysRead,
    userId && holidaysOn && { type: 'holiday-calendars-req', communityId },
  ])
  const askTime = useTimeApi((api) => api.askTime)
  const reread = useStable(() => void (daysRead && askTime(daysRead, true)))

  const hours = useTimeApi((api) => ({
    history: api.memberSchedules[communityId]?.[userId ?? ''],
    ranges: api.scheduleDeviations[communityId]?.[userId ?? ''],
    calendars: holidaysOn ? api.holidayCalendars[communityId] : undefined,
    holidaysKnown: !holidaysOn || communityId in api.holidayCalendars,
  }))
  const lookups = useMemo(() => dayLookups(hours), [hours])
  const holidays = useMemo(() => holidayBars(visible, lookups.holidayOf), [visible, lookups])
  const minute = now - (now % MINUTE_MS)
  const { todayKey, zone } = useMemo(() => subjectToday(hours.history, minute), [hours.history, minute])
  const todayNow = useStable(() => subjectToday(hours.history, Date.now()).todayKey)
  const waiting = timedOut ? 'failed' : 'loading'
  const state: 'ready' | typeof waiting = held ? 'ready' : waiting

  return useMemo(
    () => (userId ? { userId, state, retry, reread, todayKey, zone, todayNow, holidays, ...lookups } : null),
    [userId, state, retry, reread, todayKey, zone, todayNow, holidays, lookups],
  )
}

export type MemberCalendar = NonNullable<ReturnType<typeof useMemberCalendar>>
