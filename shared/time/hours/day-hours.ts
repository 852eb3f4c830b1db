// Which hours a member works on a day. Null means unknown, and is never a day off.
import type { DayBlocks, HolidayDayRecord, ScheduleBody } from '../../frames/index.ts'
import { isCalendarDay, weekdayOfDayKey } from '../calendar-days.ts'
import { calendarDayInZone, zoneOrDevice } from '../zones.ts'

interface MemberDay {
  dayKey: string
  /** In any order. */
  schedules: readonly ScheduleBody[]
  deviations?: ReadonlyMap<string, DayBlocks>
}

/** The name of a calendar's holiday on a day, or null. */
type HolidayLookup = (calendarId: string, dayKey: string) => string | null

export interface CompanyHolidays {
  defaultCalendarId: string | null
  holidays: HolidayLookup
}

/** The contract in force. Of two that start on the same day, the first listed counts. */
export function scheduleForDay<Contract extends { effectiveFrom: string }>(
  schedules: readonly Contract[],
  dayKey: string,
): Contract | null {
  if (!isCalendarDay(dayKey)) return null
  let inForce: Contract | null = null
  for (const contract of schedules) {
    const from = contract.effectiveFrom
    if (from <= dayKey && from > (inForce?.effectiveFrom ?? '') && isCalendarDay(from)) inForce = contract
  }
  return inForce
}

export interface WithContractToday {
  scheduleToday?: Pick<ScheduleBody, 'zone'> | null
}

/** The member's day at this moment: in the zone of their contract, else in the device's. */
export const todayNow = ({ scheduleToday }: WithContractToday, now = Date.now()): string =>
  calendarDayInZone(now, zoneOrDevice(scheduleToday?.zone))

/** The day's deviation, else the contract's hours. Holidays aren't applied. */
function effectiveDayBlocks({ dayKey, schedules, deviations }: MemberDay): DayBlocks | null {
  if (!isCalendarDay(dayKey)) return null
  return deviations?.get(dayKey) ?? scheduleForDay(schedules, dayKey)?.blocks[weekdayOfDayKey(dayKey)] ?? null
}

/** Build it once for each list of days. */
export function holidayLookupOf(days: readonly HolidayDayRecord[]): HolidayLookup {
  const names = new Map(days.filter((day) => !day.removed).map((day) => [`${day.calendarId}|${day.dayKey}`, day.name]))
  return (calendarId, dayKey) => names.get(`${calendarId}|${dayKey}`) ?? null
}

/** Without a contract in force, a member follows no calendar. */
function calendarForDay(schedules: readonly ScheduleBody[], dayKey: string, defaultCalendarId: string | null) {
  const contract = scheduleForDay(schedules, dayKey)
  return contract && (contract.holidayCalendarId ?? defaultCalendarId)
}

export function holidayNameForDay({ dayKey, schedules, defaultCalendarId, holidays }: MemberDay & CompanyHolidays) {
  const calendarId = calendarForDay(schedules, dayKey, defaultCalendarId)
  return calendarId ? holidays(calendarId, dayKey) : null
}

/** A holiday empties the contract's day, but a deviation wins over both. Without `deviations`: the standard day. */
export function holidayDayBlocks(day: MemberDay & CompanyHolidays): DayBlocks | null {
  const deviation = day.deviations?.get(day.dayKey)
  if (deviation) return deviation
  const contracted = effectiveDayBlocks(day)
  return contracted && holidayNameForDay(day) !== null ? [] : contracted
}
