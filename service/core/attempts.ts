import { dropOldest, transientTable } from '../store/table.ts'
import type { Context } from './context.ts'

const WINDOW_MS = 60_000

/** Counts tries for each key, and starts afresh a minute after the first. */
export function attemptLimit(perMinute: number) {
  const windows = transientTable<{ since: number; count: number }>()
  return {
    /** Counts this try; false when it is one too many. */
    allows(ctx: Context, key: string): boolean {
      const now = ctx.clock.now()
      dropOldest(windows(ctx), ({ since }) => now - since >= WINDOW_MS)
      const { since, count } = windows(ctx).get(key) ?? { since: now, count: 0 }
      windows(ctx).set(key, { since, count: count + 1 })
      return count < perMinute
    },
    forget: (ctx: Context, key: string) => void windows(ctx).delete(key),
  }
}
