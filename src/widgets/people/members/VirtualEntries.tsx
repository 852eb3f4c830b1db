/*
 * Keeps a long list cheap by mounting the rows near the viewport, plus the row that last took the
 * focus. A focus event stores that entry's key, the key is looked up again as an index whenever
 * the entries change, and the range extractor adds this index to what the virtualizer mounts. Each
 * mounted row is then measured, so the estimated height counts just until the real one is known.
 */
import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import styles from './MemberList.module.css'
import type { Entry } from './sections.ts'

const USUAL_ROW_PX = 40
const OVERSCAN_ROWS = 6

/** Draws the entries in view, and the one that last had the focus: scrolling takes neither focus nor menu away. */
export function VirtualEntries({ entries, draw }: { entries: readonly Entry[]; draw(entry: Entry): ReactNode }) {
  const scroller = useRef<HTMLDivElement>(null)
  // A key and not an index, so the same entry stays mounted when others are added, removed or
  // moved before it.
  const [focusedKey, setFocusedKey] = useState<string>()
  const focused = useMemo(() => entries.findIndex(({ key }) => key === focusedKey), [entries, focusedKey])
  const list = useVirtualizer({
    count: entries.length,
    overscan: OVERSCAN_ROWS,
    getScrollElement: () => scroller.current,
    estimateSize: () => USUAL_ROW_PX,
    getItemKey: useCallback((index: number) => entries[index]?.key ?? index, [entries]),
    rangeExtractor: useCallback(
      (range: Range) => {
        const inView = defaultRangeExtractor(range)
        // `focused` is -1 when nothing has had the focus or its entry has left the list. With rows
        // 4 to 26 in range and row 3 focused, the result is 3, 4 … 26: sorting keeps the DOM, and
        // with it the tab order, in list order.
        return focused < 0 || inView.includes(focused) ? inView : [...inView, focused].sort((a, b) => a - b)
      },
      [focused],
    ),
  })

  return (
    <div ref={scroller} className={styles.scroll}>
      <div className={styles.entries} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start }) => {
          const entry = entries[index]
          return (
            entry && (
              <div
                key={entry.key}
                ref={list.measureElement}
                data-index={index}
                style={{ top: start }}
                onFocusCapture={() => setFocusedKey(entry.key)}
              >
                {draw(entry)}
              </div>
            )
          )
        })}
      </div>
    </div>
  )
}
