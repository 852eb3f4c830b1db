import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual'
import { useCallback, useMemo, useRef, useState } from 'react'
import type { LeaveSetupRow } from '../../../../shared/frames/index.ts'

/** Every row holds a form, so a longer table scrolls in a box of its own, which draws the rows in view. */
const WHOLE_TABLE_ROWS = 50
const USUAL_ROW_PX = 52
const OVERSCAN_ROWS = 6

/** Rows that were touched stay, since they may hold typed text or a running write. So does the viewer's own. */
export function useRowsInView(rows: readonly LeaveSetupRow[], selfId: string) {
  const scroller = useRef<HTMLDivElement>(null)
  const [touched, setTouched] = useState<ReadonlySet<string>>(new Set([selfId]))
  const kept = useMemo(() => rows.flatMap(({ userId }, at) => (touched.has(userId) ? at : [])), [rows, touched])
  const isLong = rows.length > WHOLE_TABLE_ROWS
  const list = useVirtualizer({
    enabled: isLong,
    count: rows.length,
    overscan: OVERSCAN_ROWS,
    getScrollElement: () => scroller.current,
    estimateSize: () => USUAL_ROW_PX,
    getItemKey: useCallback((at: number) => rows[at]?.userId ?? at, [rows]),
    rangeExtractor: useCallback(
      (range: Range) => [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b),
      [kept],
    ),
  })

  const items = isLong ? list.getVirtualItems() : rows.map((_, index) => ({ index, start: 0, end: 0 }))
  return {
    scroller,
    isLong,
    /** Each with the height of the rows left out before it. */
    drawn: items.flatMap(({ index, start }, at) => {
      const row = rows[index]
      return row ? { row, index, gapPx: start - (items[at - 1]?.end ?? 0) } : []
    }),
    endGapPx: list.getTotalSize() - (items.at(-1)?.end ?? 0),
    measure: list.measureElement,
    touch: (userId: string) => void (touched.has(userId) || setTouched(new Set(touched).add(userId))),
  }
}
