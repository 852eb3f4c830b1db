import { type NavPlace, samePlace } from './places.ts'
import type { SavedThreadScroll } from './thread-places.ts'

const NAV_HISTORY_CAP = 50

/** Where someone was reading before a jump. `anchor` is a message id or the tail's anchor. */
interface ReadingPosition {
  kind: 'position'
  place: NavPlace
  anchor: string
  offset: number
}

/** A place that was left. `scroll` is where its thread stood, unless that was following the newest message. */
interface Visit {
  kind: 'visit'
  place: NavPlace
  scroll: SavedThreadScroll | null
}

export type NavEntry = Visit | ReadingPosition

const anchorOf = (entry: NavEntry) => (entry.kind === 'position' ? entry.anchor : null)

const sameEntry = (a: NavEntry, b: NavEntry) => anchorOf(a) === anchorOf(b) && samePlace(a.place, b.place)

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
