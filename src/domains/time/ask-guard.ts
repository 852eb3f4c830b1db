import { type Clock, systemClock } from '../../../shared/clock.ts'

const IN_FLIGHT_MS = 3000

/** One for each reader, so that views which mount together ask once. */
export function createAskGuard(clock: Clock = systemClock) {
  const askedAt = new Map<string, number>()
  return {
    askOnce(key: string, send: () => void): void {
      if (clock.monotonic() - (askedAt.get(key) ?? Number.NEGATIVE_INFINITY) < IN_FLIGHT_MS) return
      askedAt.set(key, clock.monotonic())
      send()
    },
    /** The next ask with one of these keys goes out at once. */
    forget(...keys: string[]): void {
      for (const key of keys) askedAt.delete(key)
    },
  }
}
