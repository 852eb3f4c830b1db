// The readers that all frames of company time share. Days are "YYYY-MM-DD", and time is counted in minutes.
import { isCalendarDay } from '../time/calendar-days.ts'
import { MINUTES_PER_DAY } from '../time/limits.ts'
import { between, listOf, oneOf, orElse, type Reader, recordOf, UNSOUND } from './readers.ts'

/** Every frame of company time names its company. */
export type InCompany<Frame> = Frame extends unknown ? Frame & { communityId: string } : never

/** One stretch of working time. It never runs past midnight. */
export interface DayBlock {
  startMinute: number
  minutes: number
}

/** A day's working time, in order and without overlap. Empty for a day off; where hours are unknown, null is used. */
export type DayBlocks = readonly DayBlock[]

/** Seven days, Sunday first. */
export type WeekBlocks = readonly DayBlocks[]

export const calendarDay: Reader<string> = (value) =>
  typeof value === 'string' && isCalendarDay(value) ? value : UNSOUND

/** Four digits, as a text. */
export const leaveYear: Reader<string> = (value) =>
  typeof value === 'string' && /^\d{4}$/.test(value) ? value : UNSOUND

export const signed = between(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)
export const minuteOfDay = between(0, MINUTES_PER_DAY)

export const DAY_RANGE = { fromDay: calendarDay, toDay: calendarDay }

/** Unsound when one item is: leaving it out would change someone's hours, or move the weekdays after it. */
export const wholeListOf =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (value) => {
    const items = listOf(read)(value)
    return Array.isArray(value) && items !== UNSOUND && items.length === value.length ? items : UNSOUND
  }

export const dayBlocks = wholeListOf(recordOf<DayBlock>({ startMinute: minuteOfDay, minutes: minuteOfDay }))
export const weekBlocks = wholeListOf(dayBlocks)

/** One's own requests, or those that wait for one's decision. */
export type RequestScope = 'mine' | 'pending'

export const requestScope = orElse(oneOf('pending'), 'mine')
