import { type NavPlace, samePlace } from './places.ts'

export const NAV_HISTORY_CAP = 50

/** Where someone was reading before a jump. `anchor` is a message id or the tail's anchor. */
interface ReadingPosition {
  kind: 'position'
  place: NavPlace
  anchor: string
  offset: number
}

export type NavEntry = NavPlace | ReadingPosition

export const placeOf = (entry: NavEntry): NavPlace => (entry.kind === 'position' ? entry.place : entry)

const anchorOf = (entry: NavEntry) => (entry.kind === 'position' ? entry.anchor : null)

const sameEntry = (a: NavEntry, b: NavEntry) => anchorOf(a) === anchorOf(b) && samePlace(placeOf(a), placeOf(b))

type Test = (entry: NavEntry) => boolean

export function createNavHistory() {
  /** Oldest first. */
  let entries: readonly NavEntry[] = []
  return {
    push(entry: NavEntry) {
      const newest = entries.at(-1)
      if (!newest || !sameEntry(newest, entry)) entries = [...entries, entry].slice(-NAV_HISTORY_CAP)
    },
    /** Also discards the unusable entries that it passes. */
    pop(usable: Test): NavEntry | undefined {
      const at = entries.findLastIndex(usable)
      const found = entries[at]
      entries = entries.slice(0, Math.max(at, 0))
      return found
    },
    peek: (usable: Test) => entries.findLast(usable),
    prune(drop: Test) {
      entries = entries.filter((entry) => !drop(entry))
    },
    clear() {
      entries = []
    },
  }
}
