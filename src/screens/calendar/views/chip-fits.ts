// How many event chips a day of the month view has room for.
import { type RefObject, useLayoutEffect, useState } from 'react'

export const SPAN_LANES = 2
export const EVENT_CHIPS = 2
export const CELL_TOP_PX = 30
const CELL_BOTTOM_PX = 2
export const LANE_PX = 22
const CHIP_PITCH_PX = 17

/** The lowest week in which a cell has these lines under these lanes. */
export const weekHeight = (lanes: number, lines: number): number =>
  CELL_TOP_PX + CELL_BOTTOM_PX + lanes * LANE_PX + lines * CHIP_PITCH_PX

/** The lines of a cell under 0, 1, 2 and 3 lanes. */
export function chipFits(gridHeight: number, weeks: number): number[] | undefined {
  if (gridHeight === 0) return undefined
  const free = gridHeight / Math.max(weeks, 1) - 1 - CELL_TOP_PX - CELL_BOTTOM_PX + 1
  return [0, 1, 2, 3].map((lanes) => Math.max(0, Math.floor((free - lanes * LANE_PX) / CHIP_PITCH_PX)))
}

/** Undefined until the grid has been measured. */
export function useChipFits(grid: RefObject<HTMLElement | null>): readonly number[] | undefined {
  const [fits, setFits] = useState<readonly number[]>()
  useLayoutEffect(() => {
    const element = grid.current
    if (!element) return
    const measure = () => {
      const next = chipFits(element.clientHeight, element.childElementCount)
      setFits((held) => (held?.join() === next?.join() ? held : next))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [grid])
  return fits
}

export interface CellRoom {
  /** In lines. */
  room: number
  hasStrip: boolean
  hiddenBars: number
}

/** Where not all fit, the cell's last line goes to the "more" button. */
export function cellChips(events: number, { room, hasStrip, hiddenBars }: CellRoom) {
  const cap = Math.min(hasStrip ? 1 : EVENT_CHIPS, room)
  const chips = hiddenBars + events > cap && cap >= room ? Math.max(0, cap - 1) : cap
  return { chips, more: hiddenBars + Math.max(0, events - chips) }
}
