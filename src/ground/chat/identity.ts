// Screens compare by identity, and the server sends whole lists again: what it repeats keeps the object it had.

/** For records as they come in frames. Two that differ only in the order of their keys cost one needless redraw. */
export const keptIfEqual = <Value>(held: Value | undefined, fresh: Value): Value =>
  held !== undefined && (held === fresh || JSON.stringify(held) === JSON.stringify(fresh)) ? held : fresh

/** `fresh`, with the held object for every unchanged item; the held list itself when all is as it was. */
export function reconciled<Item>(
  held: readonly Item[] | undefined,
  fresh: readonly Item[],
  keyOf: (item: Item) => string,
): readonly Item[] {
  if (!held) return fresh
  const heldByKey = new Map(held.map((item) => [keyOf(item), item]))
  const items = fresh.map((item) => keptIfEqual(heldByKey.get(keyOf(item)), item))
  return hasSameItems(held, items) ? held : items
}

export function mapKept<Item>(list: readonly Item[], change: (item: Item) => Item): readonly Item[] {
  const changed = list.map(change)
  return hasSameItems(list, changed) ? list : changed
}

export function filterKept<Item>(list: readonly Item[], keep: (item: Item) => boolean): readonly Item[] {
  const kept = list.filter(keep)
  return kept.length === list.length ? list : kept
}

const hasSameItems = <Item>(a: readonly Item[], b: readonly Item[]) =>
  a.length === b.length && a.every((item, index) => item === b[index])
