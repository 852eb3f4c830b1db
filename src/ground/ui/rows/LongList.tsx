import { memo, type ReactNode } from 'react'
import { type RowsOfList, useRowsInView } from './use-rows-in-view.ts'

interface Drawing<Row> {
  /** What stands in the row's list item. */
  children(row: Row): ReactNode
}

interface LongListProps<Row> extends RowsOfList<Row>, Drawing<Row> {
  label?: string
  className?: string
}

/** Scrolling draws only the rows that come into view. */
const Content = memo(function Content<Row>({ row, children }: Drawing<Row> & { row: Row }) {
  return children(row)
})

/** A list that may have hundreds of rows. It, or what surrounds it, scrolls. */
export function LongList<Row>({ label, className, children, ...list }: LongListProps<Row>) {
  const { box, isLong, drawn, endGapPx, measure, touch } = useRowsInView<Row, HTMLUListElement>(list)
  return (
    // Its rows keep their places by themselves, and their gaps inside.
    <ul
      ref={box}
      className={className}
      aria-label={label}
      style={isLong ? { display: 'flow-root', overflowAnchor: 'none' } : undefined}
    >
      {drawn.map(({ row, key, index, gapPx }, at) => (
        <li
          key={key}
          {...(isLong && {
            ref: measure,
            'data-index': index,
            'aria-posinset': index + 1,
            'aria-setsize': list.rows.length,
            style: { marginTop: gapPx, marginBottom: at === drawn.length - 1 ? endGapPx : 0 },
            onFocus: () => touch(key),
          })}
        >
          <Content row={row}>{children}</Content>
        </li>
      ))}
    </ul>
  )
}
