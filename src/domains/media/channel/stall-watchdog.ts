import type { Clock } from '../../../../shared/clock.ts'
import type { Side } from './types.ts'

const STALL_CHECK_MS = 5000
const STALL_TIMEOUT_MS = 60_000
/** A sample that comes this late means that the computer slept. */
const SLEPT_MS = 3 * STALL_CHECK_MS

/** Reports when no byte has moved for a minute. Returns the function that stops it. */
export function watchForStall(
  clock: Clock,
  side: Pick<Side, 'moved' | 'isComplete'>,
  onStall: (seconds: number) => void,
): () => void {
  let mark = side.moved()
  let changedAt = clock.now()
  let sampledAt = changedAt

  const stop = clock.every(STALL_CHECK_MS, () => {
    if (side.isComplete()) return stop()
    const now = clock.now()
    if (Math.abs(now - sampledAt) > SLEPT_MS || side.moved() !== mark) {
      mark = side.moved()
      changedAt = now
    }
    sampledAt = now
    if (now - changedAt >= STALL_TIMEOUT_MS) onStall(Math.round((now - changedAt) / 1000))
  })
  return stop
}
