import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual'
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'

const WHOLE_LIST_ROWS = 50 // as many are drawn in no time
const OVERSCAN_ROWS = 6
const GUESSED_ROW_PX = 40

/** The element itself or what surrounds it. */
function scrollerOf(element: HTMLElement | null): HTMLElement | null {
  for (let near = element; near; near = near.parentElement)
    if (/auto|scroll/.test(getComputedStyle(near).overflowY)) return near
  return null
}

export interface RowsOfList<Row> {
  rows: readonly Row[]
  /** Keeps its identity. */
  keyOf(row: Row): string
  /** The key of a row that is always drawn. */
  keptKey?: string
}

/**
 * A long list draws the rows in view and those that were touched: they may hold the focus, an open menu, typed text or
 * a running write.
 */
export function useRowsInView<Row, Box extends HTMLElement>({ rows, keyOf, keptKey }: RowsOfList<Row>) {
  /** Holds the rows; it scrolls, or something around it does. */
  const box = useRef<Box>(null)
  const scroller = useRef<HTMLElement>(null)
  const [above, setAbove] = useState(0)
  const [touched, setTouched] = useState<ReadonlySet<string>>(() => new Set(keptKey && [keptKey]))
  const kept = useMemo(() => rows.flatMap((row, at) => (touched.has(keyOf(row)) ? at : [])), [rows, keyOf, touched])
  const isLong = rows.length > WHOLE_LIST_ROWS
  const rowPx = useRef(GUESSED_ROW_PX)

  const list = useVirtualizer<HTMLElement, Element>({
    enabled: isLong,
    count: rows.length,
    overscan: OVERSCAN_ROWS,
    initialRect: { width: 0, height: innerHeight },
    scrollMargin: above,
    getScrollElement: () => (scroller.current ??= scrollerOf(box.current)),
    estimateSize: () => rowPx.current,
    getItemKey: useCallback((at: number) => (rows[at] ? keyOf(rows[at]) : at), [rows, keyOf]),
    rangeExtractor: useCallback(
      (range: Range) => [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b),
      [kept],
    ),
  })

  // Rows that were never drawn are taken to be as high as the first.
  useLayoutEffect(() => {
    rowPx.current = (isLong && list.getVirtualItems()[0]?.size) || GUESSED_ROW_PX
    if (rowPx.current !== GUESSED_ROW_PX) list.measure({ keepMeasured: true })
  }, [list, isLong])

  // What stands above may have changed with every draw.
  useLayoutEffect(() => {
    const { scrollElement } = list
    if (!isLong || !box.current || !scrollElement || box.current === scrollElement) return
    const fromTop = box.current.getBoundingClientRect().top - scrollElement.getBoundingClientRect().top
    setAbove(Math.round(fromTop + scrollElement.scrollTop))
  })

  const items = isLong ? list.getVirtualItems() : rows.map((_, index) => ({ index, start: 0, end: 0 }))
  const top = isLong ? above : 0
  return {
    box,
    isLong,
    /** Each with the height of the rows left out before it. */
    drawn: items.flatMap(({ index, start }, at) => {
      const row = rows[index]
      return row ? { row, key: keyOf(row), index, gapPx: start - (items[at - 1]?.end ?? top) } : []
    }),
    endGapPx: top + list.getTotalSize() - (items.at(-1)?.end ?? top),
    measure: list.measureElement,
    touch: (key: string) => void (touched.has(key) || setTouched(new Set(touched).add(key))),
  }
}
