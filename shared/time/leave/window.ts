// Leave years, and the days for which leave may be asked.
import { addCalendarDays, calendarDaysOf, dayCount, isCalendarDay } from '../calendar-days.ts'
import { LEAVE_YEAR_MAX, LEAVE_YEAR_MIN, MAX_LEAVE_REQUEST_DAYS, SCHEDULE_HORIZON_DEFAULT_DAYS } from '../limits.ts'

export interface LeaveWindow {
  earliestDay: string
  latestDay: string
}

export const isLeaveYear = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^\d{4}$/.test(value) &&
  Number(value) >= LEAVE_YEAR_MIN &&
  Number(value) <= LEAVE_YEAR_MAX

export const leaveYearOfDay = (dayKey: string): string => dayKey.slice(0, 4)

export const previousLeaveYear = (leaveYear: string): string => String(Number(leaveYear) - 1)

/** 1 January; but in January, the December before can still be settled. */
export function leaveEarliestDay(today: string): string {
  const year = leaveYearOfDay(today)
  return today.slice(5, 7) === '01' ? `${previousLeaveYear(year)}-12-01` : `${year}-01-01`
}

/** `today` is the member's own, in the zone of their contract. */
export const leaveWindow = (today: string, horizonDays = SCHEDULE_HORIZON_DEFAULT_DAYS): LeaveWindow => ({
  earliestDay: leaveEarliestDay(today),
  latestDay: addCalendarDays(today, horizonDays),
})

export function leaveWindowRefusal(fromDay: string, toDay: string, { earliestDay, latestDay }: LeaveWindow) {
  if (fromDay < earliestDay) return `Leave cannot be requested further back than ${earliestDay}.`
  return toDay > latestDay ? `Leave cannot be requested beyond ${latestDay}.` : null
}

/** Every day of a request. Null when it runs backwards, is too long, or names a day that doesn't exist. */
export function leaveSpanDays(fromDay: string, toDay: string, maxDays = MAX_LEAVE_REQUEST_DAYS): string[] | null {
  if (!isCalendarDay(fromDay) || !isCalendarDay(toDay) || toDay < fromDay) return null
  return dayCount(fromDay, toDay) > maxDays ? null : calendarDaysOf(fromDay, toDay)
}
