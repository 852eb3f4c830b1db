// Which days a view shows, how it is paged and what it is called.
import { DEFAULT_FIRST_WEEKDAY, dayKey, fullDate, monthYear } from '../../../../shared/days.ts'
import {
  addCalendarDays,
  calendarDayFromDayNumber,
  calendarDaysOf,
  dayNumberFromCalendarDay,
  weekStartDayNumber,
} from '../../../../shared/time/calendar-days.ts'
import { addMonthsClamped, calendarRangeTitle, monthGridDays } from '../../../../shared/time/local-days.ts'
import { localMidnight } from '../event-days.ts'

export const CALENDAR_VIEWS = [
  { view: 'day', label: 'Day', key: 'd' },
  { view: 'week', label: 'Week', key: 'w' },
  { view: 'month', label: 'Month', key: 'm' },
  { view: 'year', label: 'Year', key: 'y' },
  { view: 'schedule', label: 'Schedule', key: 'a' },
  { view: 'team', label: 'Team', key: 'p' },
] as const

export type CalendarViewEntry = (typeof CALENDAR_VIEWS)[number]
export type CalendarView = CalendarViewEntry['view']

const TEAM_DAYS = 14
export const SCHEDULE_DAYS = 30

const weekStartKey = (day: string, firstWeekday = DEFAULT_FIRST_WEEKDAY): string =>
  calendarDayFromDayNumber(weekStartDayNumber(dayNumberFromCalendarDay(day), firstWeekday))

export const fullDayLabel = (day: string): string => fullDate(localMidnight(day))

const run = (first: string, count: number) => calendarDaysOf(first, addCalendarDays(first, count - 1))
const byDays = (count: number) => (anchor: string, sign: number) => addCalendarDays(anchor, sign * count)
const byMonths = (count: number) => (anchor: string, sign: number) =>
  dayKey(addMonthsClamped(localMidnight(anchor), sign * count))
const yearOf = (day: string) => day.slice(0, 4)

interface Paging {
  days(anchor: string): string[]
  step(anchor: string, sign: number): string
  title?(anchor: string): string
}

const PAGING: Record<CalendarView, Paging> = {
  day: { days: (anchor) => [anchor], step: byDays(1), title: fullDayLabel },
  week: { days: (anchor) => run(weekStartKey(anchor), 7), step: byDays(7) },
  month: {
    days: (anchor) => monthGridDays(localMidnight(anchor)).map((midnight) => dayKey(midnight)),
    step: byMonths(1),
    title: (anchor) => monthYear(localMidnight(anchor)),
  },
  year: {
    days: (anchor) => calendarDaysOf(`${yearOf(anchor)}-01-01`, `${yearOf(anchor)}-12-31`),
    step: byMonths(12),
    title: yearOf,
  },
  schedule: { days: (anchor) => run(anchor, SCHEDULE_DAYS), step: byDays(SCHEDULE_DAYS) },
  team: { days: (anchor) => run(weekStartKey(anchor), TEAM_DAYS), step: byDays(7) },
}

export const viewDays = (view: CalendarView, anchor: string): string[] => PAGING[view].days(anchor)

export const stepAnchor = (view: CalendarView, anchor: string, direction: 1 | -1): string =>
  PAGING[view].step(anchor, direction)

export const viewTitle = (view: CalendarView, anchor: string, days: readonly string[]): string =>
  PAGING[view].title?.(anchor) ??
  calendarRangeTitle(localMidnight(days[0] ?? anchor), localMidnight(days.at(-1) ?? anchor))
