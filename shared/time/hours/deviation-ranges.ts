// What the page holds of one member's deviations and corrections, and how an answer is folded in.
import type { ScheduleCorrection, ScheduleDeviation } from '../../frames/index.ts'
import { addCalendarDays, type DayRange, dayCount, rangeCovering, rangeHolds } from '../calendar-days.ts'

const MAX_DEVIATION_RANGES = 8

/** Complete for its days: one without a deviation follows the contract. Both lists are in the order of their days. */
export interface DeviationRange extends DayRange {
  deviations: readonly ScheduleDeviation[]
  corrections: readonly ScheduleCorrection[]
}

/** They overlap, or no day lies between them. */
const touches = (a: DayRange, b: DayRange): boolean =>
  b.fromDay <= addCalendarDays(a.toDay, 1) && b.toDay >= addCalendarDays(a.fromDay, -1)

export const byDay = (a: { dayKey: string }, b: { dayKey: string }): number =>
  Number(a.dayKey > b.dayKey) - Number(a.dayKey < b.dayKey)

const span = ({ fromDay, toDay }: DayRange) => dayCount(fromDay, toDay)

/** The incoming range decides about its own days. */
function mergeDeviationRange(held: DeviationRange, incoming: DeviationRange): DeviationRange {
  const merged = <Row extends { dayKey: string }>(old: readonly Row[], fresh: readonly Row[]) =>
    [...old.filter(({ dayKey }) => !rangeHolds(incoming, dayKey)), ...fresh].sort(byDay)
  return {
    ...rangeCovering(held, incoming),
    deviations: merged(held.deviations, incoming.deviations),
    corrections: merged(held.corrections, incoming.corrections),
  }
}

/**
 * The range that holds the incoming days comes last and is always a new record, which tells a writer that its day was
 * answered. The others keep their identity; of too many, the shortest go.
 */
export function mergeDeviationRanges(
  held: readonly DeviationRange[] | undefined,
  { fromDay, toDay, deviations, corrections }: DeviationRange,
): DeviationRange[] {
  let grown: DeviationRange = { fromDay, toDay, deviations, corrections }
  const absorb = (ranges: readonly DeviationRange[]) => {
    const apart: DeviationRange[] = []
    for (const range of ranges) {
      if (touches(range, grown)) grown = mergeDeviationRange(range, grown)
      else apart.push(range)
    }
    return apart
  }
  // The second pass takes in what touches the range only now that it has grown.
  const others = absorb(absorb(held ?? []).reverse()).reverse()
  const excess = Math.max(0, others.length + 1 - MAX_DEVIATION_RANGES)
  const dropped = others.toSorted((a, b) => span(a) - span(b)).slice(0, excess)
  return [...others.filter((range) => !dropped.includes(range)), grown]
}

export const correctionKey = ({ dayKey, correctedAt, correctedBy }: ScheduleCorrection): string =>
  `${dayKey}|${correctedAt}|${correctedBy}`

/** Newest first. Returns `held` itself when nothing is new, and starts no list: only a full answer does. */
export function foldRecentCorrections(
  held: readonly ScheduleCorrection[] | undefined,
  pushed: readonly ScheduleCorrection[],
  limit: number,
  cutOff: number,
): readonly ScheduleCorrection[] | undefined {
  if (!held) return undefined
  const known = new Set(held.map(correctionKey))
  const fresh = pushed.filter((correction) => correction.correctedAt >= cutOff && !known.has(correctionKey(correction)))
  if (fresh.length === 0) return held
  return [...fresh, ...held].sort((a, b) => b.correctedAt - a.correctedAt).slice(0, limit)
}
