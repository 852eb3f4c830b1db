// Someone who plans hours and isn't told of sickness sees it as leave. A change of contract treats it so too, since the
// difference would tell.
import type { DayRange } from '../../../shared/time/calendar-days.ts'
import { dayBlockMinutes } from '../../../shared/time/hours/blocks.ts'
import { type Access, holdsAny } from '../../communities/access.ts'
import type { Context } from '../../core/context.ts'
import { joined, withoutFreeEnds } from '../absences.ts'
import type { Repricing } from '../leave/reprice.ts'
import { daysIn, expectedSickRange, type Person, plannedHours } from '../person.ts'
import { sickReports } from '../records.ts'
import { HANDLES_LEAVE } from '../sick/views.ts'

const minutesOn = (person: Person, dayKey: string) => dayBlockMinutes(plannedHours(person, dayKey) ?? [])

/** Nothing for those who are told. */
export const sicknessAsLeave = (ctx: Context, reader: Access, person: Person): DayRange[] =>
  holdsAny(reader, HANDLES_LEAVE)
    ? []
    : sickReports.of(ctx, person).map((report) => expectedSickRange(report, person.today))

/** The first day of time off that would be left without a contract. */
export function lostDay(before: Person, after: Person, repricings: readonly Repricing[], sickness: DayRange[]) {
  const charged = repricings.flatMap((repricing) => repricing.before.days.filter(({ minutes }) => minutes > 0))
  const sickDays = sickness.flatMap(daysIn).filter((day) => minutesOn(before, day) > 0)
  return [...charged.map(({ dayKey }) => dayKey), ...sickDays].sort().find((day) => !plannedHours(after, day))
}

/** The time off that a change re-prices, for someone who can't do that. Ids and free days at the ends would tell its kind. */
export function repricedTimeOff(before: Person, after: Person, repriced: readonly Repricing[], sickness: DayRange[]) {
  const hasOtherHours = (day: string) => minutesOn(before, day) !== minutesOn(after, day)
  const sick = sickness.filter((range) => daysIn(range).some(hasOtherHours))
  const shown = [...repriced.map((repricing) => repricing.before), ...sick].map(
    (range) => withoutFreeEnds(before, range)[0] ?? range,
  )
  // Leave never overlaps leave.
  const ranges = sick.length > 0 ? joined(shown) : shown
  return ranges.map(({ fromDay, toDay }, at) => ({ id: String(at), fromDay, toDay }))
}
