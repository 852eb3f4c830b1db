import { isolate } from '../../../../shared/bidi.ts'
import { calendarDayLabel, type DayRange } from '../../../../shared/time/calendar-days.ts'
import { timeRangeLabel } from '../../../../shared/time/local-days.ts'
import type { TimedEventItem } from '../../../domains/calendar/index.ts'
import type { EventDecor } from './view-props.ts'

export const dotted = (...parts: (string | undefined)[]): string =>
  parts.flatMap((part) => (part ? isolate(part) : [])).join(' · ')

export const dayOfMonth = (day: string): number => Number(day.slice(8))

export const eventRange = ({ startsAt, endsAt }: TimedEventItem): string => timeRangeLabel(startsAt, endsAt)

export const eventTooltip = (item: TimedEventItem, decor?: EventDecor): string =>
  dotted(item.event.title, eventRange(item), decor?.label, decor?.note)

/** `oneDay` stands for a range of a single day. */
export const daysLabel = ({ fromDay, toDay }: DayRange, today: string, oneDay = 'all day'): string =>
  fromDay === toDay ? oneDay : `${calendarDayLabel(fromDay, today)} – ${calendarDayLabel(toDay, today)}`
