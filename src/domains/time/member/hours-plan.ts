// A member's plan to move their own hours: what it changes, whether it may be sent, and whether it has arrived.
import type { DayBlocks, DayChange, DayWrite, HoursChangeRequestRecord } from '../../../../shared/frames/index.ts'
import {
  addCalendarDays,
  calendarDayFromDayNumber,
  calendarDaysOf,
  dayNumberFromCalendarDay,
  rangeHolds,
  weekStartDayNumber,
} from '../../../../shared/time/calendar-days.ts'
import { extendDayBlocks, sameDayBlocks } from '../../../../shared/time/hours/blocks.ts'
import {
  changeSummary,
  netMinutesOf,
  overlongDay,
  restViolations,
  validateDayChanges,
} from '../../../../shared/time/hours/changes.ts'
import { byDay, type DeviationRange } from '../../../../shared/time/hours/deviation-ranges.ts'
import { placementRefusal, planOwnWrite } from '../../../../shared/time/hours/placement.ts'
import type { DayRules } from '../../../../shared/time/hours/rule-sets.ts'
import {
  MAX_CHANGE_DAYS,
  MAX_DEVIATION_RANGE_DAYS,
  SCHEDULE_HORIZON_DEFAULT_DAYS,
} from '../../../../shared/time/limits.ts'
import { hoursTallyText } from './hours-texts.ts'

const MAKE_UP_SLOTS = 2
const MAKE_UP_WITHIN_DAYS = 14

interface HoursWindow {
  firstDay: string
  lastDay: string
}

/** What a plan is judged against. */
interface HoursFacts extends HoursWindow {
  effectiveFor(dayKey: string): DayBlocks | null
  standardFor(dayKey: string): DayBlocks
  rulesFor(dayKey: string): DayRules | null
  labelFor(dayKey: string): string
  /** Leave may hold only a part of the day, which then still has hours. */
  isTimeOff(dayKey: string): boolean
  canManageOwnSchedule: boolean
}

/** In the zone of the contract. */
export interface RulesNow {
  today: string
  nowMinute: number
}

/** From this week's Monday to the horizon, and no longer than one read of deviations. */
export function hoursEditWindow(todayKey: string, horizonDays = SCHEDULE_HORIZON_DEFAULT_DAYS): HoursWindow {
  const today = dayNumberFromCalendarDay(todayKey)
  const first = weekStartDayNumber(today)
  const last = Math.min(today + horizonDays, first + MAX_DEVIATION_RANGE_DAYS - 1)
  return { firstDay: calendarDayFromDayNumber(first), lastDay: calendarDayFromDayNumber(last) }
}

export const upsertEdit = (edits: readonly DayWrite[], dayKey: string, blocks: DayBlocks | null): DayWrite[] =>
  [...edits.filter((edit) => edit.dayKey !== dayKey), { dayKey, blocks }].sort(byDay)

export const hasDay = (days: readonly { dayKey: string }[], day: string | null | undefined): boolean =>
  days.some(({ dayKey }) => dayKey === day)

const outsideWindow = ({ firstDay, lastDay }: HoursWindow, day: string) =>
  day < firstDay || day > lastDay ? 'That day is outside the window a schedule change may cover.' : null

export function addDayRefusal(facts: HoursFacts, edits: readonly DayWrite[], day: string): string | null {
  const outside = outsideWindow(facts, day)
  if (outside) return outside
  if (hasDay(edits, day)) return 'That day is already in this change.'
  if (edits.length >= MAX_CHANGE_DAYS) return `A schedule change can cover at most ${MAX_CHANGE_DAYS} days.`
  return facts.effectiveFor(day)
    ? null
    : 'You have no working schedule on that day, so there is nothing to change there.'
}

export const shortenRefusal = (facts: HoursFacts, day: string): string | null =>
  outsideWindow(facts, day) ??
  (facts.effectiveFor(day)?.length ? null : 'You do not work that day, so there is nothing to make shorter.')

export function judgeHours(facts: HoursFacts, edits: readonly DayWrite[], now: RulesNow) {
  const changes = edits.flatMap(({ dayKey, blocks }): DayChange[] => {
    const from = facts.effectiveFor(dayKey)
    return from ? [{ dayKey, from, to: blocks ?? facts.standardFor(dayKey), revert: blocks === null }] : []
  })
  const touched = changes.filter(({ from, to }) => !sameDayBlocks(from, to))
  const { rulesFor, canManageOwnSchedule: canManageOwn } = facts
  const { direct, refusals } = planOwnWrite({ changes: touched, rulesFor, canManageOwn, ...now })
  const [net, hasRealChange] = [netMinutesOf(changes), touched.length > 0]
  const shapeError = changes.length > 0 ? validateDayChanges(changes) : null
  const longDay = overlongDay(touched, now.today)
  // A day whose contract has gone since it was added yields no change, and holds the others back.
  const isWhole = changes.length === edits.length

  return {
    touched,
    net,
    direct,
    shapeError,
    longDay,
    ruleErrors: refusals.map(({ dayKey, reason }) => `${facts.labelFor(dayKey)}: ${reason}`),
    restWarnings: restViolations(touched, facts.effectiveFor),
    sameDayAsk: !direct && hasDay(touched, now.today),
    tally: hoursTallyText(hasRealChange, net, changeSummary(changes)),
    sendable: hasRealChange && isWhole && net === 0 && !shapeError && !longDay && refusals.length === 0,
  }
}

/** The first days after `anchorDay` that can each take all the owed minutes at their end. */
export function makeUpSlots(
  facts: HoursFacts,
  edits: readonly DayWrite[],
  anchorDay: string,
  owed: number,
  today: string,
) {
  const first = anchorDay < today ? today : addCalendarDays(anchorDay, 1)
  const slotOn = (dayKey: string) => {
    const isFree = dayKey <= facts.lastDay && !hasDay(edits, dayKey) && !facts.isTimeOff(dayKey)
    const from = isFree ? facts.effectiveFor(dayKey) : null
    const to = from && extendDayBlocks(from, owed)
    if (!from || !to || overlongDay([{ dayKey, from, to }])) return []
    const rules = facts.rulesFor(dayKey)
    return rules?.flex && placementRefusal(to, rules) ? [] : [{ dayKey, blocks: to }]
  }
  return calendarDaysOf(first, addCalendarDays(first, MAKE_UP_WITHIN_DAYS - 1))
    .flatMap(slotOn)
    .slice(0, MAKE_UP_SLOTS)
}

/** Every day holds what was sent. A day that leave has emptied meanwhile was not written by the member. */
export const daysHold = (range: DeviationRange | undefined, sent: readonly DayChange[]): boolean =>
  range !== undefined &&
  sent.every(({ dayKey, to, revert }) => {
    const row = range.deviations.find((day) => day.dayKey === dayKey)
    if (revert) return !row && rangeHolds(range, dayKey)
    return row !== undefined && row.source !== 'leave' && sameDayBlocks(row.blocks, to)
  })

type Requests = readonly HoursChangeRequestRecord[] | undefined

/** A new request carries exactly these changes; or a pending one does, into which the server has merged them. */
export function requestArrived(mine: Requests, before: Requests, sent: readonly DayChange[]): boolean {
  if (!mine || mine === before) return false
  const isNew = (id: string) => before?.every((request) => request.id !== id)
  const carries = (changes: readonly DayChange[]) =>
    changes.length === sent.length &&
    sent.every(({ dayKey, to }) => changes.some((change) => change.dayKey === dayKey && sameDayBlocks(change.to, to)))
  return mine.some(({ id, state, changes }) => (isNew(id) || state === 'pending') && carries(changes))
}
