// Nothing confirms a read, so a screen asks again while its answer is missing.
import { useCallback, useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { useStable } from '../state/latest.ts'
import { useLoadTimeout } from '../state/load-timeout.ts'
import { useConnectionApi } from './connection-context.ts'

export const REASK_MS = 4000
export const REASK_TRIES = 5

interface Reask {
  /** Grows with every re-ask and retry. List it among the inputs of the effect that sends the read. */
  tick: number
  /** The answer is overdue. The re-asks go on. */
  timedOut: boolean
  /** Every re-ask was made, and the answer is still missing. */
  failed: boolean
  /** Asks at once, and starts the waiting anew. */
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

  // A retry moves the start, and a re-ask doesn't.
  const start = count.tick - count.tries
  const timedOut = useLoadTimeout(read && `${read}|${start}`)
  const retry = useCallback(() => setCount((held) => ({ ...held, tries: 0, tick: held.tick + 1 })), [])
  return { tick: count.tick, timedOut, failed: count.tries >= REASK_TRIES, retry }
}

/**
 * How a screen gets what it draws: it asks at once, after every reconnect, and again while the answer is `missing`.
 * A new `key` is another read; null asks for nothing.
 */
export function useAsking(key: string | null, send: () => void, missing = true): Omit<Reask, 'tick'> {
  const online = useConnectionApi((connection) => connection.authed)
  const { tick, ...waiting } = useReask(key !== null && missing, `${online}|${key}`)
  const ask = useStable(send)
  const asking = online && key !== null && `${key}|${tick}`
  useEffect(() => void (asking && ask()), [asking, ask])
  return waiting
}

/** Sends a read at once and after every reconnect: what changed during the outage isn't announced afterwards. */
export function useRead(ask: () => void): void {
  const online = useConnectionApi((connection) => connection.authed)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another connection needs another read
  useEffect(() => void ask(), [ask, online])
}
