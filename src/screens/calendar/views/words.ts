import { isolate } from '../../../../shared/bidi.ts'
import { dayKey, timeLabel } from '../../../../shared/days.ts'
import type { EventTimes } from '../../../../shared/frames/index.ts'
import { calendarDayLabel, type DayRange } from '../../../../shared/time/calendar-days.ts'
import { timeRangeLabel } from '../../../../shared/time/local-days.ts'
import type { TimedEventItem } from '../../../domains/calendar/index.ts'
import type { EventDecor } from './view-props.ts'

export const dotted = (...parts: (string | undefined)[]): string =>
  parts.flatMap((part) => (part ? isolate(part) : [])).join(' · ')

export const dayOfMonth = (day: string): number => Number(day.slice(8))

export const eventRange = ({ startsAt, endsAt }: TimedEventItem): string => timeRangeLabel(startsAt, endsAt)

/** "22:00", or "– 01:00" on the day after: there, the start alone would name a time that is still to come. */
export const timeOnDay = (day: string, { startsAt, endsAt }: EventTimes): string =>
  dayKey(startsAt) === day ? timeLabel(startsAt) : `– ${timeLabel(endsAt)}`

export const eventTooltip = (item: TimedEventItem, decor?: EventDecor): string =>
  dotted(item.event.title, eventRange(item), decor?.label, decor?.note)

/** `oneDay` stands for a range of a single day. */
export const daysLabel = ({ fromDay, toDay }: DayRange, today: string, oneDay = 'all day'): string =>
  fromDay === toDay ? oneDay : `${calendarDayLabel(fromDay, today)} – ${calendarDayLabel(toDay, today)}`
