// Reads are not queued and not confirmed, so a screen asks again while its answer is missing.
import { useCallback, useEffect, useState } from 'react'
import { type Clock, systemClock } from '../../../shared/clock.ts'
import { useConnectionApi } from './connection-context.ts'

export const REASK_MS = 4000
export const REASK_TRIES = 5
const IN_FLIGHT_MS = 3000

interface Reask {
  /** Grows with every re-ask and retry. List it among the inputs of the effect that sends the read. */
  tick: number
  /** Every re-ask was made, and the answer is still missing. */
  failed: boolean
  /** Asks at once, and allows all re-asks again. */
  retry(): void
}

/** A new `resetKey` is another read, which gets its own re-asks. */
export function useReask(missing: boolean, resetKey: string): Reask {
  const read = missing ? resetKey : null
  const [count, setCount] = useState({ read, tries: 0, tick: 0 })
  if (count.read !== read) setCount({ read, tries: 0, tick: count.tick })

  useEffect(() => {
    if (count.read === null || count.tries >= REASK_TRIES) return
    return systemClock.after(REASK_MS, () => setCount({ ...count, tries: count.tries + 1, tick: count.tick + 1 }))
  }, [count])

  const retry = useCallback(() => setCount((held) => ({ ...held, tries: 0, tick: held.tick + 1 })), [])
  return { tick: count.tick, failed: count.tries >= REASK_TRIES, retry }
}

/** Sends a read at once and after every reconnect: what changed during the outage isn't announced afterwards. */
export function useRead(ask: () => void): void {
  const online = useConnectionApi((connection) => connection.authed)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another connection needs another read
  useEffect(() => void ask(), [ask, online])
}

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
