// A client that missed the answer to a write sends it again under the same nonce; it must be applied once.

import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { dropOldest, storedTable } from '../store/table.ts'

const NONCE_LIFE_MS = 24 * 3_600_000 // as long as a client keeps a send in its queue

/** Remembers the outcome of each person's nonces. */
export function nonceMemory<Outcome>(name: string) {
  const rows = storedTable<{ at: number; outcome: Outcome }>(name)
  return {
    recall(ctx: Context, userId: string, nonce: string): Frozen<Outcome> | undefined {
      dropOldest(rows(ctx), ({ at }) => ctx.clock.now() - at > NONCE_LIFE_MS)
      return rows(ctx).get(`${userId}:${nonce}`)?.outcome
    },
    remember(ctx: Context, userId: string, nonce: string, outcome: Frozen<Outcome>): void {
      rows(ctx).set(`${userId}:${nonce}`, { at: ctx.clock.now(), outcome })
    },
  }
}
