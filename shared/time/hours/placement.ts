// Whether planned hours keep to the working rules, and whether a member's own change needs anyone's approval.
// `nowMinute` is given only for today: what has passed isn't judged, and can't be changed.
import type { CoreOverrides, DayBlocks, DayChange, WeekBlocks } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import { MINUTES_PER_DAY } from '../limits.ts'
import { formatBlockRange, formatDayBlocks, formatMinutes } from '../minutes.ts'
import {
  blockEnd,
  blocksBetween,
  dayBlockMinutes,
  intersectDayBlocks,
  mergeDayBlocks,
  sameWorkingTime,
  subtractDayBlocks,
} from './blocks.ts'
import { gainedMinutes } from './changes.ts'
import { type DayRules, dayRules, type WorkingRules } from './rule-sets.ts'

const NEEDS_REQUEST = 'Moving hours to another day needs a change request.'

const fromMinuteOn = (blocks: DayBlocks, minute: number) =>
  intersectDayBlocks(mergeDayBlocks(blocks), blocksBetween(minute, MINUTES_PER_DAY))

function keepsThePast(before: DayBlocks, after: DayBlocks, nowMinute: number | null): boolean {
  const passed = blocksBetween(0, nowMinute ?? 0)
  return sameWorkingTime(intersectDayBlocks(before, passed), intersectDayBlocks(after, passed))
}

export function placementRefusal(after: DayBlocks, rules: DayRules, nowMinute: number | null = null): string | null {
  const { window: allowed, core, maxBlocksPerDay, minBlockMinutes } = rules
  const [plan, now] = [mergeDayBlocks(after), nowMinute ?? 0]
  if (plan.length === 0) return null

  if (allowed && subtractDayBlocks(fromMinuteOn(plan, now), allowed).length > 0) {
    if (allowed.length === 0) return 'Your working rules allow no hours on this day.'
    return `Your hours must fall within ${formatDayBlocks(allowed)}.`
  }
  const missed = subtractDayBlocks(fromMinuteOn(core, now), plan)
  if (missed.length > 0) return `You need to be working during your core time ${formatDayBlocks(missed)}.`
  if (maxBlocksPerDay !== null && plan.length > maxBlocksPerDay)
    return `Your working rules allow at most ${plural(maxBlocksPerDay, 'block')} in a day.`

  const shortest = minBlockMinutes ?? 0
  const short = plan.find((block) => blockEnd(block) > now && block.minutes < shortest)
  if (!short) return null
  return `Each block must be at least ${formatMinutes(shortest)} long (${formatBlockRange(short)} is shorter).`
}

/** Of a member's own move of hours within one flexible day. */
export function flexRefusal(before: DayBlocks, after: DayBlocks, rules: DayRules, nowMinute: number | null = null) {
  const gained = dayBlockMinutes(after) - dayBlockMinutes(before)
  const [amount, budget] = [formatMinutes(gained), formatMinutes(dayBlockMinutes(before))]
  if (gained > 0) return `That is ${amount} more than your ${budget} for the day. ${NEEDS_REQUEST}`
  if (gained < 0) return `That leaves ${amount} of your ${budget} unplaced. ${NEEDS_REQUEST}`
  if (!keepsThePast(before, after, nowMinute)) return 'The part of today that has already passed cannot be changed.'
  return placementRefusal(after, rules, nowMinute)
}

interface OwnChange {
  /** Only the days that really change. */
  changes: readonly DayChange[]
  rulesFor(dayKey: string): DayRules | null
  /** The member holds `MANAGE_OWN_SCHEDULE`. */
  canManageOwn: boolean
  /** Both in the zone of the contract. */
  today: string
  nowMinute: number
}

interface OwnWritePlan {
  /** False: it is sent as a change request. */
  direct: boolean
  refusals: { dayKey: string; reason: string }[]
}

/** Only flexible days are ever refused here. */
export function planOwnWrite({ changes, rulesFor, canManageOwn, today, nowMinute }: OwnChange): OwnWritePlan {
  const flexible = changes.flatMap((change) => {
    const rules = rulesFor(change.dayKey)
    return rules?.flex ? [{ ...change, rules, now: change.dayKey === today ? nowMinute : null }] : []
  })
  const keepToTheirDays = flexible.every(
    (day) => day.dayKey >= today && gainedMinutes(day) === 0 && keepsThePast(day.from, day.to, day.now),
  )
  const direct = changes.length > 0 && keepToTheirDays && (canManageOwn || flexible.length === changes.length)

  const refusals = flexible.flatMap(({ dayKey, from, to, rules, now }) => {
    if (dayKey < today) return []
    const reason = direct ? flexRefusal(from, to, rules, now) : placementRefusal(to, rules, now)
    return reason ? [{ dayKey, reason }] : []
  })
  return { direct, refusals }
}

/** The weekdays of a contract that break its rule set, Sunday first. */
export const planBreaksRules = (week: WeekBlocks, set: WorkingRules, overrides?: CoreOverrides | null) =>
  week.flatMap((blocks, weekday) => {
    const reason = placementRefusal(blocks, dayRules(set, weekday, overrides))
    return reason ? [{ weekday, reason }] : []
  })
