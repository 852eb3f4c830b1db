/*
 * Reads a three-day window of marks around the current day and returns a lookup that picks a
 * single day and hour from it per member. The clock hook moves the window on when the day turns.
 */
import { useMemo } from 'react'
import { dayKey } from '../../../shared/days.ts'
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import { calendarDayFromDayNumber, dayNumberFromCalendarDay } from '../../../shared/time/calendar-days.ts'
import { type WorkLocation, workLocationNow } from '../../../shared/time/work-location.ts'
import { calendarDayInZone, canonicalTimeZone, deviceTimeZone, zonedDateParts } from '../../../shared/time/zones.ts'
import type { Roster } from '../communities/index.ts'
import { useQuarterHourNow } from './clocks.ts'
import { useWorkLocationRead } from './work-locations/read.ts'

/** Where each member works at this moment, by the day and hour of their own zone. */
export function useWorkToday(community: CommunityRecord | undefined, roster?: Roster) {
  const now = useQuarterHourNow(community !== undefined)
  // As a number the day compares equal from one clock tick to the next, so `days` is rebuilt only
  // when the date changes.
  const today = dayNumberFromCalendarDay(dayKey(now))
  // Today in any zone is among these three days.
  const days = useMemo(
    () => ({ from: calendarDayFromDayNumber(today - 1), to: calendarDayFromDayNumber(today + 1) }),
    [today],
  )
  const read = useWorkLocationRead(community, community && days, roster)

  function markOf(userId: string, memberZone?: string): WorkLocation | null {
    if (!read.enabled) return null
    const zone = canonicalTimeZone(memberZone) ?? deviceTimeZone()
    // At 23:30 on 2 March in London it's 08:30 on 3 March in Tokyo, so a member there is looked up
    // under the 3rd at hour 8.
    const day = calendarDayInZone(now, zone)
    return read.covers(day, day) ? workLocationNow(read.dayOf(userId, day), zonedDateParts(now, zone).hour) : null
  }
  return { markOf, offices: read.offices }
}
