import { useDeferredValue, useMemo, useRef } from 'react'
import { eventsByDay, type TimedEventItem } from '../../../domains/calendar/index.ts'
import { patched } from '../../../ground/state/records.ts'

export const NONE: readonly never[] = []

type Lists<Item> = ReadonlyMap<string, readonly Item[]>

const sameItems = <Item extends object>(a: readonly Item[], b: readonly Item[]) =>
  a.length === b.length && a.every((item, at) => patched(item, b[at] ?? {}) === item)

/** A list whose items have the same fields as before stays the same object, so that its day or row isn't redrawn. */
export function useKeptLists<Item extends object>(lists: Lists<Item>): Lists<Item> {
  const kept = useRef(lists)
  return useMemo(() => {
    const keep = ([key, list]: [string, readonly Item[]]) => {
      const before = kept.current.get(key)
      return [key, before && sameItems(before, list) ? before : list] as const
    }
    kept.current = new Map([...lists].map(keep))
    return kept.current
  }, [lists])
}

/** How many rows of a long list to draw: at first those that fill the screen, and the rest without holding the page up. */
export const useRowLimit = (atFirst: number): number => useDeferredValue(Number.POSITIVE_INFINITY, atFirst)

export const useEventsByDay = (events: readonly TimedEventItem[]) =>
  useKeptLists(useMemo(() => eventsByDay(events), [events]))
