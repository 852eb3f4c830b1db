// Packs all-day bars into lanes.
import { type DayRange, dayCount } from '../../../../shared/time/calendar-days.ts'

export interface Clipped {
  /** The index of the first day that is shown of it. */
  col: number
  /** How many of its days are shown. */
  span: number
  clippedStart: boolean
  clippedEnd: boolean
}

export interface PlacedSpan<Item> extends Clipped {
  item: Item
  lane: number
}

/** Undefined for a range that is outside the consecutive `days`, or runs backwards. */
export function clipToDays({ fromDay, toDay }: DayRange, days: readonly string[]): Clipped | undefined {
  const [first, last] = [days[0], days.at(-1)]
  if (!first || !last || toDay < first || fromDay > last || fromDay > toDay) return undefined
  const [clippedStart, clippedEnd] = [fromDay < first, toDay > last]
  const start = clippedStart ? first : fromDay
  return { col: dayCount(first, start) - 1, span: dayCount(start, clippedEnd ? last : toDay), clippedStart, clippedEnd }
}

/** Places every item. One in a lane from `maxLanes` on counts as hidden on each of its days. */
export function packSpans<Item extends DayRange & { id: string }>(
  items: readonly Item[],
  days: readonly string[],
  maxLanes = Number.POSITIVE_INFINITY,
) {
  const shown = items.flatMap((item) => {
    const clipped = clipToDays(item, days)
    return clipped ? { ...clipped, item } : []
  })
  shown.sort((a, b) => a.col - b.col || b.span - a.span || (a.item.id < b.item.id ? -1 : 1))

  const laneEnds: number[] = []
  const placed = shown.map((bar): PlacedSpan<Item> => {
    const free = laneEnds.findIndex((end) => end < bar.col)
    const lane = free < 0 ? laneEnds.length : free
    laneEnds[lane] = bar.col + bar.span - 1
    return { ...bar, lane }
  })
  const beyond = placed.filter(({ lane }) => lane >= maxLanes)
  const hidden = days.map((_, at) => beyond.filter(({ col, span }) => col <= at && at < col + span).length)
  return { placed, lanes: Math.min(laneEnds.length, maxLanes), hidden }
}
