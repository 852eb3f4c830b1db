// A table's rows by group. An index lives in memory: it is built on first use and then follows the table's changes.
import { type PerService, perService, type Table } from './table.ts'

type Index<Rows> = (ctx: Parameters<PerService<unknown>>[0], group: string) => Rows

/** How many rows at the front of the list pass the test. No later row may pass it. */
export function countLeading<Row>(rows: readonly Row[], passes: (row: Row) => boolean): number {
  let low = 0
  let high = rows.length
  while (low < high) {
    const middle = (low + high) >> 1
    const row = rows[middle]
    if (row !== undefined && passes(row)) low = middle + 1
    else high = middle
  }
  return low
}

function buildIndex<Row>(table: Table<Row>, groupOf: (row: Row) => string, rankOf: (row: Row) => number) {
  const groups = new Map<string, Row[]>()
  const placeAfter = (rows: Row[], row: Row) => countLeading(rows, (each) => rankOf(each) <= rankOf(row))

  function add(row: Row) {
    const rows = groups.get(groupOf(row)) ?? []
    rows.splice(placeAfter(rows, row), 0, row)
    groups.set(groupOf(row), rows)
  }

  function replace(before: Row, after: Row | undefined) {
    const rows = groups.get(groupOf(before)) ?? []
    const place = rows.lastIndexOf(before, placeAfter(rows, before) - 1)
    if (after !== undefined && groupOf(after) === groupOf(before) && rankOf(after) === rankOf(before)) {
      rows[place] = after
      return
    }
    rows.splice(place, 1)
    if (rows.length === 0) groups.delete(groupOf(before))
    if (after !== undefined) add(after)
  }

  for (const row of table.values()) add(row)
  table.onChange((before, after) => {
    if (before !== undefined) replace(before, after)
    else if (after !== undefined) add(after)
  })
  return groups
}

/** For long lists, by rising rank. Returns the index's own list: copy it before changing the table in a loop over it. */
export function orderedIndex<Row>(
  table: PerService<Table<Row>>,
  groupOf: (row: Row) => string,
  rankOf: (row: Row) => number,
): Index<readonly Row[]> {
  const groups = perService((store) => buildIndex(table({ store }), groupOf, rankOf))
  return (ctx, group) => groups(ctx).get(group) ?? []
}

/** For short lists, in the order of adding. Returns a copy. */
export function groupIndex<Row>(table: PerService<Table<Row>>, groupOf: (row: Row) => string): Index<Row[]> {
  const index = orderedIndex(table, groupOf, () => 0)
  return (ctx, group) => [...index(ctx, group)]
}
