import type { Clock } from '../../../shared/clock.ts'

/** Returns a test that passes each new whole percent, and the same percent again after `minMs`. */
export function progressGate(clock: Clock, minMs: number): (fraction: number) => boolean {
  let last: { percent: number; at: number } | undefined
  return (fraction) => {
    const next = { percent: Math.floor(fraction * 100), at: clock.monotonic() }
    if (last?.percent === next.percent && next.at - last.at < minMs) return false
    last = next
    return true
  }
}
