// The days of a member whose hours somebody else edits.
import { DAY_MS } from '../../../shared/days.ts'
import type { DayBlocks, DayWrite, ScheduleDeviation, ScheduleRecord } from '../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayFromDayNumber, rangeHolds } from '../../../shared/time/calendar-days.ts'
import { sameDayBlocks, sortDayBlocks } from '../../../shared/time/hours/blocks.ts'
import { scheduleForDay } from '../../../shared/time/hours/day-hours.ts'
import type { DeviationRange } from '../../../shared/time/hours/deviation-ranges.ts'
import { calendarDayInZone, zoneOrDevice } from '../../../shared/time/zones.ts'

const MEMBER_READ_PAD_DAYS = 28
const ROW_KINDS = ['leave', 'request', 'flex'] as const

export type MemberDayKind = (typeof ROW_KINDS)[number] | 'unknown' | 'changed' | 'noContract' | 'holiday' | 'standard'

export const earliestContract = (history: readonly ScheduleRecord[]): ScheduleRecord | undefined =>
  history.toSorted((a, b) => a.effectiveFrom.localeCompare(b.effectiveFrom))[0]

/** Today in the zone of the member's contract; in the device's without a contract, or for a zone that it doesn't know. */
export function subjectToday(history: readonly ScheduleRecord[] | undefined, now: number) {
  const utcDay = calendarDayFromDayNumber(Math.floor(now / DAY_MS))
  const zone = zoneOrDevice(history && (scheduleForDay(history, utcDay) ?? earliestContract(history))?.zone)
  return { todayKey: calendarDayInZone(now, zone), zone }
}

/** Hours in another zone reach into the neighbouring days. More is asked for, so that paging needs no new read. */
export function memberReadRange(first: string, last: string) {
  const widened = (days: number) => ({ fromDay: addCalendarDays(first, -days), toDay: addCalendarDays(last, days) })
  return { need: widened(1), ask: widened(1 + MEMBER_READ_PAD_DAYS) }
}

interface DayFacts {
  covered: boolean
  blocks: DayBlocks | null
  row?: ScheduleDeviation
  holiday?: string | null
}

export function memberDayKind({ covered, blocks, row, holiday }: DayFacts): MemberDayKind {
  if (!covered) return 'unknown'
  if (row) return ROW_KINDS.find((kind) => kind === row.source) ?? 'changed'
  if (!blocks) return 'noContract'
  return holiday ? 'holiday' : 'standard'
}

export interface SentDayWrite extends DayWrite {
  /** The range that held the day when the write was sent. */
  against: DeviationRange | undefined
}

export function dayWriteLanded(range: DeviationRange | undefined, { dayKey, blocks, against }: SentDayWrite): boolean {
  if (!range || range === against || !rangeHolds(range, dayKey)) return false
  const row = range.deviations.find((deviation) => deviation.dayKey === dayKey)
  return blocks && row ? sameDayBlocks(sortDayBlocks(row.blocks), sortDayBlocks(blocks)) : !blocks && !row
}
