// What leave costs, which is the minutes that the member would have worked, and which hours it holds.
import type { DayBlocks, LeaveDay, LeaveRequestRecord, LeaveSpan } from '../../frames/index.ts'
import {
  blockEnd,
  blocksBetween,
  dayBlockMinutes,
  dayMidpointMinute,
  intersectDayBlocks,
  mergeDayBlocks,
  subtractDayBlocks,
} from '../hours/blocks.ts'
import { MINUTES_PER_DAY } from '../limits.ts'
import { minutesToHhmm } from '../minutes.ts'
import { isWholeBetween, sumOf } from '../numbers.ts'

/** `unpriceable` is the first day whose hours are unknown. */
export type LeavePrice = { days: LeaveDay[]; minutes: number } | { unpriceable: string }

export interface LeaveSpanPresets {
  morning: LeaveSpan
  afternoon: LeaveSpan
}

export const isLeaveSpan = ({ startMinute, endMinute }: LeaveSpan, fromDay: string, toDay: string): boolean =>
  fromDay === toDay &&
  isWholeBetween(startMinute, 0, MINUTES_PER_DAY) &&
  isWholeBetween(endMinute, startMinute + 1, MINUTES_PER_DAY)

const leaveSpanBlocks = ({ startMinute, endMinute }: LeaveSpan): DayBlocks => blocksBetween(startMinute, endMinute)

export const formatLeaveSpan = ({ startMinute, endMinute }: LeaveSpan): string =>
  `${minutesToHhmm(startMinute)}–${minutesToHhmm(endMinute)}`

/** Halves the work, not the clock. Null for a day that is too short to split. */
export function leaveSpanPresets(blocks: DayBlocks): LeaveSpanPresets | null {
  const merged = mergeDayBlocks(blocks)
  const [first, last, middle] = [merged[0], merged.at(-1), dayMidpointMinute(merged)]
  if (!first || !last || middle === null || middle === first.startMinute) return null
  return {
    morning: { startMinute: first.startMinute, endMinute: middle },
    afternoon: { startMinute: middle, endMinute: blockEnd(last) },
  }
}

export function priceLeave(
  dayKeys: readonly string[],
  blocksOn: (dayKey: string) => DayBlocks | null,
  span?: LeaveSpan | null,
): LeavePrice {
  const taken = span && leaveSpanBlocks(span)
  const days: LeaveDay[] = []
  for (const dayKey of dayKeys) {
    const blocks = blocksOn(dayKey)
    if (!blocks) return { unpriceable: dayKey }
    if (taken) days.push({ dayKey, blocks, minutes: dayBlockMinutes(intersectDayBlocks(blocks, taken)), taken })
    else days.push({ dayKey, blocks, minutes: dayBlockMinutes(blocks) })
  }
  return { days, minutes: sumOf(days, ({ minutes }) => minutes) }
}

/** The work that the leave replaces. */
export function leaveTakenBlocks({ blocks, minutes, taken }: LeaveDay): DayBlocks {
  if (minutes === 0) return []
  return taken ? intersectDayBlocks(blocks, taken) : blocks
}

/** The time in which no other leave can be taken. */
export const leaveHeldBlocks = ({ minutes, taken }: LeaveDay): DayBlocks =>
  minutes === 0 ? [] : (taken ?? blocksBetween(0, MINUTES_PER_DAY))

/** The work that stays. */
export const leaveKeptBlocks = ({ blocks, taken }: LeaveDay): DayBlocks =>
  taken ? subtractDayBlocks(blocks, taken) : []

/** What the approved ones among a member's requests hold of each day. */
export function approvedLeaveCover(requests: readonly Pick<LeaveRequestRecord, 'state' | 'days'>[]) {
  const cover = new Map<string, DayBlocks>()
  for (const day of requests.flatMap(({ state, days }) => (state === 'approved' ? days : []))) {
    if (day.minutes > 0)
      cover.set(day.dayKey, mergeDayBlocks([...(cover.get(day.dayKey) ?? []), ...leaveHeldBlocks(day)]))
  }
  return cover
}

/** Without a span the whole day is asked for. Touching is no collision. */
export const leaveCollides = (cover: DayBlocks, span?: LeaveSpan | null): boolean =>
  (span ? intersectDayBlocks(cover, leaveSpanBlocks(span)) : cover).length > 0

/** What taking the leave back returns: its price, less what sick days have given back already. */
export const leaveChargedMinutes = ({ minutes, sickRefunded = [] }: LeaveRequestRecord): number =>
  minutes - sumOf(sickRefunded, (day) => day.minutes)

/** A type that isn't known counts as coming out of the balance. */
export const pendingLeaveMinutes = (
  requests: readonly LeaveRequestRecord[] | undefined,
  deducts: (typeId: string) => boolean | undefined,
): number =>
  sumOf(requests ?? [], ({ state, typeId, minutes }) =>
    state === 'pending' && deducts(typeId) !== false ? minutes : 0,
  )
