// Whoever rings again at each refusal would cover the window, and leave no moment in which to block them.
import type { Clock } from '../../../shared/clock.ts'
import { startAge } from '../../ground/state/sleep.ts'

const AGAIN_MS = 2 * 60_000
const QUIET_MS = 30_000

export function createQuietCallers(clock: Clock) {
  /** The latest refusal of each friend. */
  const refusals = new Map<string, { age(): number; isSecond: boolean }>()

  return {
    refused(userId: string) {
      const before = refusals.get(userId)
      refusals.set(userId, { age: startAge(clock), isSecond: before !== undefined && before.age() < AGAIN_MS })
    },
    isQuiet(userId: string): boolean {
      const last = refusals.get(userId)
      return last?.isSecond === true && last.age() < QUIET_MS
    },
    /** The person wants to talk to them after all. */
    forgive: (userId: string) => void refusals.delete(userId),
    reset: () => refusals.clear(),
  }
}
