// A member's days as the held contracts, deviations, holidays and approved leave make them.
import type {
  DayBlocks,
  HolidayCalendarsFrame,
  LeaveRequestRecord,
  LeaveSpan,
  ScheduleRecord,
} from '../../../../shared/frames/index.ts'
import { unionDayBlocks } from '../../../../shared/time/hours/blocks.ts'
import {
  holidayDayBlocks,
  holidayLookupOf,
  holidayNameForDay,
  scheduleForDay,
} from '../../../../shared/time/hours/day-hours.ts'
import type { DeviationRange } from '../../../../shared/time/hours/deviation-ranges.ts'
import {
  approvedLeaveCover,
  leaveSpanPresets,
  leaveTakenBlocks,
  priceLeave,
} from '../../../../shared/time/leave/pricing.ts'
import { leaveSpanDays } from '../../../../shared/time/leave/window.ts'

export interface OwnDay {
  dayKey: string
  /** Null where no contract is in force. */
  blocks: DayBlocks | null
  /** The day has a deviation. */
  changed: boolean
  /** Approved leave falls on the day, and holds `leaveCover` of it. */
  leave: boolean
  leaveCover: DayBlocks
  holiday?: string
}

export function ownHoursOf(
  schedules: readonly ScheduleRecord[] = [],
  range: DeviationRange | undefined,
  calendars: Pick<HolidayCalendarsFrame, 'days' | 'defaultCalendarId'> | undefined,
) {
  const deviations: ReadonlyMap<string, DayBlocks> = new Map(range?.deviations.map((day) => [day.dayKey, day.blocks]))
  const [holidays, defaultCalendarId] = [holidayLookupOf(calendars?.days ?? []), calendars?.defaultCalendarId ?? null]
  const standard = (dayKey: string) => ({ dayKey, schedules, holidays, defaultCalendarId })
  const ownHoliday = (dayKey: string) => holidayNameForDay(standard(dayKey)) ?? undefined
  return {
    deviations,
    ownHoliday,
    blocksOn: (dayKey: string) => holidayDayBlocks({ ...standard(dayKey), deviations }),
    standardOn: (dayKey: string) => holidayDayBlocks(standard(dayKey)) ?? [],
    /** Without a contract in force, the company's own holidays are shown. */
    holidayOf(dayKey: string): string | undefined {
      if (scheduleForDay(schedules, dayKey)) return ownHoliday(dayKey)
      return (defaultCalendarId && holidays(defaultCalendarId, dayKey)) || undefined
    },
  }
}

type OwnHours = ReturnType<typeof ownHoursOf>

/** `pricedTo` is the last day whose hours are held; null while some are missing. */
export function ownLeaveDaysOf(hours: OwnHours, mine: readonly LeaveRequestRecord[] = [], pricedTo: string | null) {
  const approvedCover: ReadonlyMap<string, DayBlocks> = approvedLeaveCover(mine)
  const approvedDays: ReadonlySet<string> = new Set(approvedCover.keys())
  const isHeld = (day: string) => pricedTo !== null && day <= pricedTo
  const takenOn = (day: string) =>
    mine
      .flatMap(({ state, days }) => (state === 'approved' ? days.filter(({ dayKey }) => dayKey === day) : []))
      .flatMap(leaveTakenBlocks)

  return {
    approvedCover,
    approvedDays,
    priceSpan(fromDay: string, toDay: string, span?: LeaveSpan) {
      const days = isHeld(toDay) && leaveSpanDays(fromDay, toDay)
      return days ? priceLeave(days, hours.blocksOn, span) : undefined
    },
    /** A day that is half on leave already still splits in the middle of its whole working time. */
    presetsFor(day: string) {
      const blocks = isHeld(day) && hours.blocksOn(day)
      return blocks ? leaveSpanPresets(unionDayBlocks(blocks, takenOn(day))) : null
    },
    daysOf: (fromDay: string, toDay: string): OwnDay[] =>
      (leaveSpanDays(fromDay, toDay) ?? []).map((dayKey) => {
        const holiday = hours.ownHoliday(dayKey)
        return {
          dayKey,
          blocks: hours.blocksOn(dayKey),
          changed: hours.deviations.has(dayKey),
          leave: approvedDays.has(dayKey),
          leaveCover: approvedCover.get(dayKey) ?? [],
          ...(holiday && { holiday }),
        }
      }),
  }
}
