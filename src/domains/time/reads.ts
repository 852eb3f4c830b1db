// How every time screen gets what it draws: it names its reads, and they are asked for until their answers are fresh.
import { useState } from 'react'
import { useAsking } from '../../ground/gateway/reask.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { useStable } from '../../ground/state/latest.ts'
import { heldAnswer, readKey, readStatus, type TimeRead } from './freshness.ts'
import { TimeContext, useTimeApi } from './sync.ts'

export interface TimeReads {
  /** Every answer is held, though some may be stale. */
  held: boolean
  /** Every answer is held, and came on this connection. */
  fresh: boolean
  /** For ten seconds nothing came of what isn't fresh. The re-asks go on. */
  timedOut: boolean
  /** Not fresh after the last re-ask. */
  failed: boolean
  /** Asks at once for what isn't fresh, and starts the waiting anew. */
  retry(): void
}

/** A read that doesn't apply is given as `false`, `null`, `undefined` or "". */
type Wanted = TimeRead | false | null | undefined | ''

/** With `refresh`, an answer that was held before the screen opened is drawn, but counts as stale. */
export function useTimeReads(wanted: readonly Wanted[], { refresh = false } = {}): TimeReads {
  const time = useDomain(TimeContext)
  const reads = wanted.flatMap((read) => read || [])
  const key = reads.map(readKey).join()

  const heldNow = () => ({ key, answers: refresh ? reads.map((read) => heldAnswer(time.get(), read)) : [] })
  const [before, setBefore] = useState(heldNow)
  if (before.key !== key) setBefore(heldNow())

  const statuses = useTimeApi((api) =>
    reads.map((read, at) =>
      before.answers[at] && before.answers[at] === heldAnswer(api, read) ? 'stale' : readStatus(api, read),
    ),
  )
  const lacking = reads.filter((_, at) => statuses[at] !== 'fresh')
  const ask = (again: boolean) => {
    for (const read of lacking) time.get().askTime(read, again)
  }
  const { timedOut, failed, retry } = useAsking(lacking.map(readKey).join() || null, () => ask(false))
  return {
    held: !statuses.includes('missing'),
    fresh: lacking.length === 0,
    timedOut,
    failed,
    retry: useStable(() => {
      ask(true)
      retry()
    }),
  }
}
