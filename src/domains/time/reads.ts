// How every time screen gets what it draws: it names its reads, and they are asked for until their answers are fresh.
import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../ground/gateway/load-timeout.ts'
import { useReask } from '../../ground/gateway/reask.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { useStable } from '../../ground/state/latest.ts'
import { heldAnswer, readKey, readStatus, type TimeRead } from './freshness.ts'
import { TimeContext, useTimeApi } from './sync.ts'

export interface TimeReads {
  /** Every answer is held, though some may be stale. */
  held: boolean
  /** Every answer is held, and came on this connection. */
  fresh: boolean
  /** Not fresh after ten seconds. The re-asks go on. */
  timedOut: boolean
  /** Not fresh after the last re-ask. */
  failed: boolean
  /** Asks at once for what isn't fresh, and starts the waiting anew. */
  retry(): void
}

/** A read that doesn't apply is given as `false`, `null`, `undefined` or "". */
type Wanted = TimeRead | false | null | undefined | ''

/** True once `waiting` has lasted as long as a screen waits for an answer. A new `key` starts the clock anew. */
export function useLoadTimeout(waiting: boolean, key: string): boolean {
  const wait = waiting ? key : null
  const [overdue, setOverdue] = useState<string | null>(null)
  if (overdue !== null && overdue !== wait) setOverdue(null)
  useEffect(
    () => (wait === null ? undefined : systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => setOverdue(wait))),
    [wait],
  )
  return wait !== null && overdue === wait
}

/** With `refresh`, an answer that was held before the screen opened is drawn, but counts as stale. */
export function useTimeReads(wanted: readonly Wanted[], { refresh = false } = {}): TimeReads {
  const time = useDomain(TimeContext)
  const reads = wanted.flatMap((read) => read || [])
  const key = reads.map(readKey).join()

  const heldNow = () => ({ key, answers: refresh ? reads.map((read) => heldAnswer(time.get(), read)) : [] })
  const [before, setBefore] = useState(heldNow)
  if (before.key !== key) setBefore(heldNow())

  const connection = useTimeApi((api) => api.connection)
  const statuses = useTimeApi((api) =>
    reads.map((read, at) =>
      before.answers[at] && before.answers[at] === heldAnswer(api, read) ? 'stale' : readStatus(api, read),
    ),
  )
  const lacking = reads.filter((_, at) => statuses[at] !== 'fresh')
  const fresh = lacking.length === 0

  const [retries, setRetries] = useState(0)
  const round = `${connection}|${retries}|${key}`
  const { tick, failed } = useReask(!fresh, round)
  const timedOut = useLoadTimeout(!fresh, round)

  const ask = useStable((again: boolean) => {
    for (const read of lacking) time.get().askTime(read, again)
  })
  const asking = fresh ? null : `${round}|${tick}|${statuses.join()}`
  useEffect(() => void (asking && ask(false)), [asking, ask])

  const retry = useStable(() => {
    ask(true)
    setRetries(retries + 1)
  })
  return { held: !statuses.includes('missing'), fresh, timedOut, failed, retry }
}
