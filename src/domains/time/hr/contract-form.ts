// What a contract's draft amounts to: what it inherits, whether it can be saved, and the body that a save writes.
import type { ScheduleBody, ScheduleRecord, ServerFeatures } from '../../../../shared/frames/index.ts'
import { addCalendarDays, isCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { type ContractDraft, NO_OVERRIDES } from '../../../../shared/time/hours/contracts.ts'
import { scheduleForDay } from '../../../../shared/time/hours/day-hours.ts'
import { hasCoreOverrides } from '../../../../shared/time/hours/rule-sets.ts'
import { DAY_NAMES, validateWeekBlocks, WEEK_DISPLAY_ORDER } from '../../../../shared/time/hours/weeks.ts'
import { hoursToMinutes } from '../../../../shared/time/minutes.ts'
import { calendarDayInZone, zoneOrDevice } from '../../../../shared/time/zones.ts'

/** The draft with the calendar and rules that it takes from the contract in force the day before. */
export function withInherited(draft: ContractDraft, history: readonly ScheduleRecord[]): ContractDraft {
  const { effectiveFrom, inherit, rulesInherit } = draft
  const before = isCalendarDay(effectiveFrom) ? scheduleForDay(history, addCalendarDays(effectiveFrom, -1)) : null
  return {
    ...draft,
    ...(inherit && { calendar: before?.holidayCalendarId ?? '' }),
    ...(rulesInherit && { rules: before?.workingRulesId ?? '', core: before?.coreOverrides ?? NO_OVERRIDES() }),
  }
}

export const payloadOf = (
  { effectiveFrom, mode, hours, zone, blocks, calendar, rules, core }: ContractDraft,
  { holidays, flexHours }: ServerFeatures,
): ScheduleBody => ({
  effectiveFrom,
  mode,
  contractedWeeklyMinutes: hoursToMinutes(hours),
  zone,
  blocks,
  ...(holidays && { holidayCalendarId: calendar || null }),
  ...(flexHours && { workingRulesId: rules || null, coreOverrides: hasCoreOverrides(core) ? core : null }),
})

/** The week's sum is told by the tally instead. */
export function draftError({ effectiveFrom, blocks }: ContractDraft): string | null {
  if (effectiveFrom === '') return 'Pick the first day this schedule applies.'
  if (!isCalendarDay(effectiveFrom)) return 'Enter the first day this schedule applies, as a date.'
  return validateWeekBlocks(blocks, DAY_NAMES)
}

const todayIn = (zone: string | undefined, now: number) => calendarDayInZone(now, zoneOrDevice(zone))

export const isUpcoming = ({ effectiveFrom, zone }: ScheduleRecord, now: number): boolean =>
  effectiveFrom > todayIn(zone, now)

export const contractInForce = (history: readonly ScheduleRecord[], now: number) =>
  scheduleForDay(history, todayIn(history.at(-1)?.zone, now))

/** Neighbouring days that break a rule in the same way are named together: "Mon–Wed". */
export function runsOf(breaks: readonly { weekday: number; reason: string }[]) {
  const runs: { first: number; last: number; reason?: string }[] = []
  for (const weekday of WEEK_DISPLAY_ORDER) {
    const [reason, run] = [breaks.find((day) => day.weekday === weekday)?.reason, runs.at(-1)]
    if (run && run.reason === reason) run.last = weekday
    else runs.push({ first: weekday, last: weekday, reason })
  }
  return runs.flatMap(({ first, last, reason }) =>
    reason ? { days: [...new Set([first, last])].map((day) => DAY_NAMES[day]).join('–'), reason } : [],
  )
}
