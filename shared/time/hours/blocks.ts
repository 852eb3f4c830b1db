// The arithmetic of one day's working time.
import type { DayBlock, DayBlocks } from '../../frames/index.ts'
import { MINUTES_PER_DAY } from '../limits.ts'
import { sumOf } from '../numbers.ts'

export const blockEnd = ({ startMinute, minutes }: DayBlock): number => startMinute + minutes

/** One block, or none unless the end is after the start. */
export const blocksBetween = (start: number, end: number): DayBlock[] =>
  end > start ? [{ startMinute: start, minutes: end - start }] : []

export const sortDayBlocks = (blocks: DayBlocks): DayBlock[] => blocks.toSorted((a, b) => a.startMinute - b.startMinute)

export const dayBlockMinutes = (blocks: DayBlocks): number => sumOf(blocks, ({ minutes }) => minutes)

const overlapOf = (a: DayBlock, b: DayBlock) =>
  blocksBetween(Math.max(a.startMinute, b.startMinute), Math.min(blockEnd(a), blockEnd(b)))

/** The time that lies in both. Pieces that touch aren't joined. */
export const intersectDayBlocks = (a: DayBlocks, b: DayBlocks): DayBlock[] =>
  sortDayBlocks(a.flatMap((x) => b.flatMap((y) => overlapOf(x, y))))

function without(piece: DayBlock, cut: DayBlock): DayBlock[] {
  if (blockEnd(cut) <= piece.startMinute || cut.startMinute >= blockEnd(piece)) return [piece]
  return [...blocksBetween(piece.startMinute, cut.startMinute), ...blocksBetween(blockEnd(cut), blockEnd(piece))]
}

/** The time of `a` that lies in no block of `b`. */
export const subtractDayBlocks = (a: DayBlocks, b: DayBlocks): DayBlock[] =>
  sortDayBlocks(b.reduce<DayBlocks>((pieces, cut) => pieces.flatMap((piece) => without(piece, cut)), a))

/** Sorted copies, with empty blocks dropped and those that touch or overlap joined. */
export function mergeDayBlocks(blocks: DayBlocks): DayBlock[] {
  const merged: DayBlock[] = []
  for (const block of sortDayBlocks(blocks.filter(({ minutes }) => minutes > 0))) {
    const last = merged.at(-1)
    if (!last || block.startMinute > blockEnd(last)) merged.push({ ...block })
    else last.minutes = Math.max(last.minutes, blockEnd(block) - last.startMinute)
  }
  return merged
}

export const unionDayBlocks = (a: DayBlocks, b: DayBlocks): DayBlock[] => mergeDayBlocks([...a, ...b])

/** Block by block, as they are written. */
export const sameDayBlocks = (a: DayBlocks, b: DayBlocks): boolean =>
  a.length === b.length &&
  a.every(({ startMinute, minutes }, at) => startMinute === b[at]?.startMinute && minutes === b[at]?.minutes)

/** The same minutes, however they are cut into blocks. */
export const sameWorkingTime = (a: DayBlocks, b: DayBlocks): boolean =>
  sameDayBlocks(mergeDayBlocks(a), mergeDayBlocks(b))

/** The minute at which half the day's work is done. At a break, that is the start of the break. */
export function dayMidpointMinute(blocks: DayBlocks): number | null {
  const merged = mergeDayBlocks(blocks)
  let half = Math.floor(dayBlockMinutes(merged) / 2)
  for (const { startMinute, minutes } of merged) {
    if (half <= minutes) return startMinute + half
    half -= minutes
  }
  return null
}

function blockProblem(block: DayBlock, previousEnd: number): string | null {
  const { startMinute, minutes } = block
  if (!Number.isInteger(startMinute) || !Number.isInteger(minutes)) return 'a time block must be whole minutes.'
  if (minutes < 1) return 'a time block must be at least a minute long.'
  if (startMinute < 0) return 'a time block cannot start before midnight.'
  if (blockEnd(block) > MINUTES_PER_DAY) return 'a time block cannot run past midnight — split it across the two days.'
  return startMinute < previousEnd ? 'two time blocks overlap.' : null
}

/** The first problem, or null. Blocks that are out of order count as overlapping. */
export function validateDayBlocks(blocks: DayBlocks, label = 'a day'): string | null {
  let previousEnd = -1
  for (const block of blocks) {
    const problem = blockProblem(block, previousEnd)
    if (problem) return `${label}: ${problem}`
    previousEnd = blockEnd(block)
  }
  return null
}

export function trimDayBlocks(blocks: DayBlocks, minutes: number, from: 'start' | 'end'): DayBlock[] {
  let left = Math.max(0, Math.round(minutes))
  const trim = (block: DayBlock) => {
    const cut = Math.min(left, block.minutes)
    left -= cut
    const start = from === 'start' ? block.startMinute + cut : block.startMinute
    return blocksBetween(start, start + block.minutes - cut)
  }
  return from === 'start' ? blocks.flatMap(trim) : blocks.toReversed().flatMap(trim).reverse()
}

/** Lengthens the last block. Null for an empty day, for nothing to add, and when the day would run past midnight. */
export function extendDayBlocks(blocks: DayBlocks, minutes: number): DayBlock[] | null {
  const [last, added] = [blocks.at(-1), Math.round(minutes)]
  if (!last || !(added > 0) || blockEnd(last) + added > MINUTES_PER_DAY) return null
  return blocks.with(-1, { startMinute: last.startMinute, minutes: last.minutes + added })
}

/** The block that a day editor adds next. */
export function nextBlockSeed(blocks: DayBlocks): DayBlock {
  const last = blocks.at(-1)
  return last
    ? { startMinute: Math.min(blockEnd(last), 23 * 60), minutes: 60 }
    : { startMinute: 9 * 60, minutes: 8 * 60 }
}
