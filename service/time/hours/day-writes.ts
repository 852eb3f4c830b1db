// What every write of single days goes through, whoever makes it.
import type { DayChange, DayWrite } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import {
  addCalendarDays,
  calendarDayFromDayNumber,
  dayNumberFromCalendarDay,
  rangeHolds,
  weekdayOfDayKey,
  weekStartDayNumber,
} from '../../../shared/time/calendar-days.ts'
import { sameDayBlocks } from '../../../shared/time/hours/blocks.ts'
import { overlongDay, validateDayChanges, validateNeutral } from '../../../shared/time/hours/changes.ts'
import { scheduleForDay } from '../../../shared/time/hours/day-hours.ts'
import { byDay } from '../../../shared/time/hours/deviation-ranges.ts'
import { planOwnWrite } from '../../../shared/time/hours/placement.ts'
import { type DayRules, dayRules, rulesForContract } from '../../../shared/time/hours/rule-sets.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { zonedDateParts } from '../../../shared/time/zones.ts'
import { holdsAny } from '../../communities/access.ts'
import { id, orNull, shaped } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { absencesOf } from '../absences.ts'
import { copyBlocks, dayBlocks, list } from '../checks.ts'
import { horizonOf } from '../company.ts'
import { deviationsFor, type Person, plannedHours, sickRange, standardHours } from '../person.ts'
import { approvedLeaveOf, corrections, plannedDays, sickReports } from '../records.ts'
import type { Colleague } from '../rights.ts'
import { keyOf, whoOf } from '../tables.ts'
import { rulesFrame } from './views.ts'

/**
 * Null blocks put the day back to its contract, while an empty list makes it a free day.
 */
export const dayWrites = list(shaped<DayWrite>({ dayKey: id, blocks: orNull(dayBlocks) }))

/** In the order of their days; or the text of a refusal. */
export function changesOf(person: Person, writes: readonly DayWrite[]): DayChange[] | string {
  // A day put back is checked as if it were empty, since its hours come from the contract and not
  // from the writer.
  const misshapen = validateDayChanges(writes.map(({ dayKey, blocks }) => ({ dayKey, to: blocks ?? [] })))
  if (misshapen) return misshapen
  // Sorting makes a copy, so the frame's own list stays as it came. For a day planned as 7-15
  // under a 9-17 contract, null blocks give from 7-15, to 9-17 and revert.
  return writes.toSorted(byDay).map(({ dayKey, blocks }) => ({
    dayKey,
    from: plannedHours(person, dayKey) ?? [],
    to: blocks ? copyBlocks(blocks) : (standardHours(person, dayKey) ?? []),
    revert: blocks ? undefined : true,
  }))
}

/** No change may touch time off, nor make a working day of a free one inside leave. */
export function timeOffRefusal(
  ctx: Context,
  readerId: string,
  person: Person,
  changes: readonly DayChange[],
  coveredText = TIME_REFUSALS.dayCoveredByLeave,
) {
  // The reader is whoever makes the change. It decides which deviations are seen and which
  // absences count below.
  const isOwn = readerId === person.userId
  const deviations = deviationsFor(ctx, readerId, person)
  const covered = changes.find(({ dayKey }) => deviations.get(dayKey)?.source === 'leave')
  if (covered) return coveredText(covered.dayKey)
  const sick = sickReports.of(ctx, person).map((report) => sickRange(report, person.today))
  // A member's own change is held against approved leave. Someone else's is also held against sick
  // reports and other absences.
  const away = [...approvedLeaveOf(ctx, person), ...(isOwn ? [] : [...sick, ...absencesOf(ctx, person)])]
  // Emptying a day inside leave passes. With leave from Friday 16 to Monday 19 January, hours on
  // Friday are caught above as covered, and hours on the free Saturday are caught here.
  const inside = changes.find(({ dayKey, to }) => to.length > 0 && away.some((range) => rangeHolds(range, dayKey)))
  return inside && TIME_REFUSALS.dayInsideLeave(inside.dayKey)
}

/**
 * Null when flexible hours are switched off, when no contract covers the day, or when no rule set
 * applies to it.
 */
export function rulesOn(ctx: Context, person: Person, dayKey: string): DayRules | null {
  const contract = ctx.settings.features.flexHours ? scheduleForDay(person.schedules, dayKey) : null
  const set = contract && rulesForContract(contract.workingRulesId, rulesFrame(ctx, person))
  // The contract's own core times go along with the rule set, so two members on one set can have
  // different core times.
  return set && dayRules(set, weekdayOfDayKey(dayKey), contract.coreOverrides)
}

/** This week up to the horizon. The page goes by its device's today, which may be a day off the contract's. */
function ownWindow({ today }: Person, member: Colleague) {
  // Taking a day off today before finding the week's start matters on the first day of a week: the
  // window then opens a whole week earlier, for a device that is still on yesterday.
  const fromDay = calendarDayFromDayNumber(weekStartDayNumber(dayNumberFromCalendarDay(today) - 1))
  return { fromDay, toDay: addCalendarDays(today, horizonOf(member.community) + 1) }
}

/**
 * The order decides which text a member sees when several rules are broken: window, missing
 * contract, time off, unbalanced hours, then length.
 */
function ownDaysRefusal(ctx: Context, member: Colleague, person: Person, changes: readonly DayChange[]) {
  const allowed = ownWindow(person, member)
  if (changes.some(({ dayKey }) => !rangeHolds(allowed, dayKey)))
    return 'That day is outside the window a schedule change may cover.'
  // A free day under a contract has an empty list, which passes. What is refused is a day without
  // any hours to compare with.
  if (changes.some(({ dayKey }) => !plannedHours(person, dayKey)))
    return 'You have no working schedule on that day, so there is nothing to change there.'
  // Reported last. Moving 9-17 on two days to 9-12 and 6-19 balances, with 5 hours off one and 5
  // onto the other, and is then refused for its 13-hour day.
  const long = overlongDay(changes, person.today)
  return (
    timeOffRefusal(ctx, person.userId, person, changes, TIME_REFUSALS.ownDayCoveredByLeave) ??
    validateNeutral(changes) ??
    (long && TIME_REFUSALS.dayTooLong(long))
  )
}

/** A member's own change, judged as their page judges it; or the text of its refusal. */
export function planOwnChange(ctx: Context, member: Colleague, person: Person, writes: readonly DayWrite[]) {
  // All days are judged first, and those that change nothing are dropped afterwards. An unchanged
  // day outside the window therefore still refuses the write.
  const all = changesOf(person, writes)
  if (typeof all === 'string') return all
  const refusal = ownDaysRefusal(ctx, member, person, all)
  if (refusal) return refusal

  const changes = all.filter(({ from, to }) => !sameDayBlocks(from, to))
  // The time of day is taken in the person's zone, to match person.today. 14:30 there becomes
  // minute 870.
  const { hour, minute } = zonedDateParts(ctx.clock.now(), person.zone)
  const { direct, refusals } = planOwnWrite({
    changes,
    rulesFor: (dayKey) => rulesOn(ctx, person, dayKey),
    canManageOwn: holdsAny(member, PERM.MANAGE_OWN_SCHEDULE),
    today: person.today,
    nowMinute: hour * 60 + minute,
  })
  // Just the first refusal is told, with its day in front. Otherwise the caller gets the real
  // changes and whether they may be stored without approval.
  return refusals[0] ? `${refusals[0].dayKey}: ${refusals[0].reason}` : { changes, direct }
}

/** A day keeps its row even when it equals the contract. A day that has passed is logged as a correction. */
export function storeDay(ctx: Context, person: Person, change: DayChange, source: string, correctedBy: string): void {
  // The caller has to judge the change first, as nothing is refused here.
  const { dayKey, from: before, to: after } = change
  const [key, now] = [keyOf(person, dayKey), ctx.clock.now()]
  // Grows with each write even if the clock hasn't moved: a row last written at 1000 gets 1001
  // when now is still 1000.
  const updatedAt = Math.max(now, (person.planned.get(dayKey)?.updatedAt ?? 0) + 1)
  if (change.revert) plannedDays.delete(ctx, key)
  else plannedDays.set(ctx, key, { ...whoOf(person), dayKey, blocks: after, source, updatedAt })
  // Putting a past day back is logged as well if its hours differ. A write that leaves the hours
  // alone isn't.
  if (dayKey < person.today && !sameDayBlocks(before, after))
    corrections.set(ctx, newId(ctx, 'dc'), {
      ...whoOf(person),
      dayKey,
      before,
      after,
      correctedAt: updatedAt,
      correctedBy,
    })
}
