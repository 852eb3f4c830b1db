import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { takeNoClickBehind } from '../controls/index.ts'
import { happensByItself } from '../overlay/index.ts'
import { LongList, type LongListProps } from './LongList.tsx'
import { GAP, type StillRows, useStillRows } from './use-still-rows.ts'

interface StillListProps<Row> extends LongListProps<Row>, Pick<StillRows<Row>, 'isOwn'> {
  /** Those who may be listed. Whoever leaves `rows` but not these stays on the list for as long as the mouse is used. */
  among?: readonly Row[]
}

/** For rows with buttons that act on someone at once: no other row slides under the hand that is on its way to one. */
export function StillList<Row>({ rows, among = rows, isOwn, children, ...list }: StillListProps<Row>) {
  return (
    <LongList {...list} rows={useStillRows({ rows, among, isOwn, keyOf: list.keyOf })}>
      {(row) => <Place isEmpty={!among.includes(row)}>{children(row)}</Place>}
    </LongList>
  )
}

/** Empty, it is as high as before. */
function Place({ isEmpty, children }: { isEmpty: boolean; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  // The last row leaves no gap, and a new one may come to its place.
  useLayoutEffect(() => {
    const shown = place.current
    return () => void (shown && happensByItself() && takeNoClickBehind(shown))
  }, [])
  return (
    <div ref={place} {...(isEmpty && { ...GAP, style: { height: place.current?.offsetHeight } })}>
      {!isEmpty && children}
    </div>
  )
}
