// When an event is, in days and in words.
import { dayKey, relativeRemaining, relativeUntil } from '../../../shared/days.ts'
import type { EventTimes } from '../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayLabel, type DayRange, dayCount } from '../../../shared/time/calendar-days.ts'
import { daySpanKeys, timeRangeLabel } from '../../../shared/time/local-days.ts'

const allDayRange = ({ allDay, startDay, endDay }: EventTimes): DayRange | undefined =>
  allDay && startDay && endDay ? { fromDay: startDay, toDay: endDay } : undefined

function touchedDays({ startsAt, endsAt }: EventTimes): DayRange {
  const fromDay = dayKey(startsAt)
  return { fromDay, toDay: daySpanKeys(startsAt, endsAt).at(-1) ?? fromDay }
}

export const eventDayRange = (event: EventTimes): DayRange => allDayRange(event) ?? touchedDays(event)

export const localMidnight = (day: string): number =>
  new Date(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, Number(day.slice(8, 10))).getTime()

export const allDayInstants = (startDay: string, endDay: string) => ({
  startsAt: localMidnight(startDay),
  endsAt: localMidnight(addCalendarDays(endDay, 1)),
})

function allDayRangeLabel(startDay: string, endDay: string, today?: string): string {
  const from = calendarDayLabel(startDay, today)
  return `${startDay === endDay ? from : `${from} – ${calendarDayLabel(endDay, today)}`} · All day`
}

export function eventWhenLabel(event: EventTimes, today?: string): string {
  const days = allDayRange(event)
  return days ? allDayRangeLabel(days.fromDay, days.toDay, today) : timeRangeLabel(event.startsAt, event.endsAt)
}

export function eventPhase(event: EventTimes, now: number): 'upcoming' | 'running' | 'over' {
  const days = allDayRange(event)
  if (days ? dayKey(now) > days.toDay : now > event.endsAt) return 'over'
  return (days ? dayKey(now) >= days.fromDay : now >= event.startsAt) ? 'running' : 'upcoming'
}

function allDayCountdown({ fromDay, toDay }: DayRange, today: string): string {
  if (today >= fromDay) return toDay === today ? 'Today' : `Until ${calendarDayLabel(toDay, today)}`
  const ahead = dayCount(today, fromDay) - 1
  if (ahead === 1) return 'Starts tomorrow'
  return ahead < 7 ? `Starts in ${ahead}d` : `Starts on ${calendarDayLabel(fromDay, today)}`
}

export function eventCountdown(event: EventTimes, now: number): string {
  const [phase, days] = [eventPhase(event, now), allDayRange(event)]
  if (phase === 'over') return 'Ended'
  if (days) return allDayCountdown(days, dayKey(now))
  return phase === 'running'
    ? relativeRemaining('Ends', event.endsAt, now)
    : relativeUntil('Starts', event.startsAt, now)
}
