import type { Clock } from '../../../../shared/clock.ts'
import { progressGate } from '../progress-gate.ts'

const PROGRESS_EVERY_MS = 150
const ETA_QUIET_MS = 4000
const SAMPLE_MS = 1000
const FIRST_ESTIMATE_MS = 2000
const NEW_SAMPLE_WEIGHT = 0.3

/** For one attempt. The estimator returns the seconds left, or null while it can't tell. */
export function etaEstimator(totalBytes: number): (fraction: number, now: number) => number | null {
  let startedAt = 0
  let sample: { at: number; bytes: number } | undefined
  let rate: number | undefined

  return (fraction, now) => {
    const bytes = Math.min(1, Math.max(0, fraction)) * totalBytes
    if (!sample) {
      startedAt = now
      sample = { at: now, bytes }
    } else if (now - sample.at >= SAMPLE_MS) {
      const instant = (Math.max(0, bytes - sample.bytes) * 1000) / (now - sample.at)
      rate = rate === undefined ? instant : (1 - NEW_SAMPLE_WEIGHT) * rate + NEW_SAMPLE_WEIGHT * instant
      sample = { at: now, bytes }
    }
    return rate && now - startedAt >= FIRST_ESTIMATE_MS ? (totalBytes - bytes) / rate : null
  }
}

/** Passes a transfer's progress on at a pace that can be read, and withdraws the estimate when nothing moves. */
export function progressReporter(
  clock: Clock,
  totalBytes: number,
  show: (fraction: number, eta: number | null) => void,
) {
  const estimate = etaEstimator(totalBytes)
  const passes = progressGate(clock, PROGRESS_EVERY_MS)
  let stopQuietTimer = () => {}
  return {
    report(fraction: number) {
      const eta = estimate(fraction, clock.monotonic())
      stopQuietTimer()
      if (fraction < 1) stopQuietTimer = clock.after(ETA_QUIET_MS, () => show(fraction, null))
      if (passes(fraction)) show(fraction, eta === null ? null : Math.round(eta))
    },
    stop: () => stopQuietTimer(),
  }
}
