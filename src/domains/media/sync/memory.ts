/*
 * Holds values by key in a `Map`, whose insertion order serves as age; entries are dropped during
 * `put` and `get`, without a timer.
 */
import type { Clock } from '../../../../shared/clock.ts'

/** Keeps the newest `max` entries, each for `keepMs`. */
export function createMemory<Value>(clock: Clock, max: number, keepMs = Number.POSITIVE_INFINITY) {
  const entries = new Map<string, { value: Value; at: number }>()
  return {
    put(key: string, value: Value) {
      // `set` alone would leave a known key in its old place, and it would be dropped as the
      // oldest although just renewed.
      entries.delete(key)
      entries.set(key, { value, at: clock.now() })
      const [oldest] = entries.keys()
      // Each `put` adds at most one entry, so removing one is enough to be back at `max`.
      if (entries.size > max && oldest !== undefined) entries.delete(oldest)
    },
    get(key: string): Value | undefined {
      const entry = entries.get(key)
      // An entry whose age is exactly `keepMs` is already too old.
      if (entry && clock.now() - entry.at < keepMs) return entry.value
      entries.delete(key)
      return undefined
    },
    delete: (key: string) => void entries.delete(key),
    clear: () => entries.clear(),
  }
}
