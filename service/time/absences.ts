// What colleagues may know of someone's time: when they work and when they are away, never why.
import type {
  AbsenceSpan,
  AbsenceWindow,
  DayBlocks,
  RosterMember,
  WorkingHoursProjection,
} from '../../shared/frames/index.ts'
import { addCalendarDays, calendarDaysOf, type DayRange, rangeHolds } from '../../shared/time/calendar-days.ts'
import { blockEnd } from '../../shared/time/hours/blocks.ts'
import { calendarDayTs } from '../../shared/time/wall-clock.ts'
import type { Context } from '../core/context.ts'
import {
  compareDays,
  daysIn,
  expectedSickRange,
  type Person,
  personOf,
  plannedHours,
  workedHours,
  zoneOn,
} from './person.ts'
import { approvedLeaveOf, contracts, sickReports } from './records.ts'
import type { Who } from './tables.ts'

const PROJECTED_DAYS = 7

export const timeOn = (person: Person, dayKey: string, minute: number): number =>
  calendarDayTs(dayKey, minute, zoneOn(person, dayKey))

/** Leave is asked for up to a Friday, and sickness lasts until the Sunday: free days at the ends would tell which. */
export function withoutFreeEnds(person: Person, range: DayRange): DayRange[] {
  const days = daysIn(range)
  const isWorked = (day: string) => Boolean(plannedHours(person, day)?.length)
  const [fromDay, toDay] = [days.find(isWorked), days.findLast(isWorked)]
  return fromDay && toDay ? [{ fromDay, toDay }] : []
}

export function joined(ranges: readonly DayRange[]): DayRange[] {
  const runs: DayRange[] = []
  for (const { fromDay, toDay } of ranges.toSorted((a, b) => compareDays(a.fromDay, b.fromDay))) {
    const last = runs.at(-1)
    if (!last || fromDay > addCalendarDays(last.toDay, 1)) runs.push({ fromDay, toDay })
    else if (toDay > last.toDay) last.toDay = toDay
  }
  return runs
}

/** Oldest first. Whole days are joined, so that nothing shows where leave ends and sickness begins. */
export function absencesOf(ctx: Context, person: Person): AbsenceSpan[] {
  const leave = approvedLeaveOf(ctx, person)
  const sick = sickReports.of(ctx, person).map((report) => expectedSickRange(report, person.today))
  const whole = joined(
    [...leave.filter(({ span }) => !span), ...sick].flatMap((range) => withoutFreeEnds(person, range)),
  )
  const parts = leave.flatMap(({ fromDay, toDay, span }) => {
    if (!span || whole.some((range) => rangeHolds(range, fromDay))) return []
    const [startTs, endTs] = [timeOn(person, fromDay, span.startMinute), timeOn(person, fromDay, span.endMinute)]
    return { fromDay, toDay, startTs, endTs }
  })
  return [...whole, ...parts].sort((a, b) => compareDays(a.fromDay, b.fromDay))
}

/** Colleagues hear of no older ones: one that goes with its deleted sick report would tell what it was. */
export const isRecent = ({ today }: Person, { toDay }: AbsenceSpan): boolean => toDay >= addCalendarDays(today, -1)

/** Expected sick days still have their hours, and leave has none: showing them would tell the two apart. */
export function shownHours(
  ctx: Context,
  person: Person,
  absences: readonly AbsenceSpan[],
): (dayKey: string) => DayBlocks | null {
  const worked = workedHours(ctx, person)
  const away = absences.filter(({ startTs }) => startTs === undefined)
  return (dayKey) => (away.some((span) => rangeHolds(span, dayKey)) ? [] : worked(dayKey))
}

export function isAwayToday(ctx: Context, who: Who): boolean {
  const person = personOf(ctx, who)
  return absencesOf(ctx, person).some((span) => span.startTs === undefined && rangeHolds(span, person.today))
}

function nextAbsence(ctx: Context, person: Person, absences: readonly AbsenceSpan[]): AbsenceWindow | undefined {
  return absences
    .filter(({ toDay }) => toDay >= person.today)
    .map(({ fromDay, toDay, startTs, endTs }) => ({
      startsAt: startTs ?? timeOn(person, fromDay, 0),
      endsAt: endTs ?? timeOn(person, addCalendarDays(toDay, 1), 0),
      lastDay: toDay,
    }))
    .sort((a, b) => a.startsAt - b.startsAt)
    .find(({ endsAt }) => endsAt > ctx.clock.now())
}

function projection(ctx: Context, person: Person, absences: readonly AbsenceSpan[]): WorkingHoursProjection {
  const [now, lastDay] = [ctx.clock.now(), addCalendarDays(person.today, PROJECTED_DAYS)]
  const hoursOn = shownHours(ctx, person, absences)
  const changes = calendarDaysOf(person.today, lastDay).flatMap((day) =>
    (hoursOn(day) ?? []).flatMap((block) => [
      { at: timeOn(person, day, block.startMinute), working: true },
      { at: timeOn(person, day, blockEnd(block)), working: false },
    ]),
  )
  // Where two blocks touch, the work goes on.
  const real = changes.filter(({ at }, index) => at !== changes[index - 1]?.at && at !== changes[index + 1]?.at)
  return {
    working: real.findLast(({ at }) => at <= now)?.working ?? false,
    transitions: real.filter(({ at }) => at > now),
    until: timeOn(person, addCalendarDays(lastDay, 1), 0) - 1,
    zone: person.zone,
  }
}

/** For the roster and the profile. Nothing for someone without a contract. */
export function timeFactsOf(ctx: Context, who: Who): Pick<RosterMember, 'workingHours' | 'absentUntil'> {
  if (contracts.of(ctx, who).length === 0) return {}
  const person = personOf(ctx, who)
  const absences = absencesOf(ctx, person)
  return { workingHours: projection(ctx, person, absences), absentUntil: nextAbsence(ctx, person, absences) }
}
