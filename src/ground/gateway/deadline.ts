import type { Clock } from '../../../shared/clock.ts'

const FROZEN_LATE_MS = 2000 // a timer this late means that the page was suspended, not that the link is dead

interface DeadlineOptions {
  clock: Clock
  graceMs(): number
  onGrace?(): void
  onExpired(): void
}

/**
 * A time-out that survives sleep. Timers and monotonic time may stand still while the machine sleeps, so the time of
 * day is checked too. A deadline that is found far past due grants one short grace before it expires.
 */
export class Deadline {
  private readonly options: DeadlineOptions
  private running: { lateMs(): number; inGrace: boolean; cancel(): void } | null = null

  constructor(options: DeadlineOptions) {
    this.options = options
  }

  get pending(): boolean {
    return this.running !== null
  }

  get overdue(): boolean {
    return this.running !== null && this.running.lateMs() >= 0
  }

  start(ms: number): void {
    this.arm(ms, false)
  }

  clear(): void {
    this.running?.cancel()
    this.running = null
  }

  /** Does now what its timer would do. */
  fallDue(): void {
    if (!this.running) return
    const { graceMs, onGrace, onExpired } = this.options
    if (!this.running.inGrace && this.running.lateMs() > FROZEN_LATE_MS) {
      this.arm(graceMs(), true)
      onGrace?.()
      return
    }
    this.clear()
    onExpired()
  }

  private arm(ms: number, inGrace: boolean): void {
    const { clock } = this.options
    this.clear()
    const [dueAt, monotonicDueAt] = [clock.now() + ms, clock.monotonic() + ms]
    const lateMs = () => Math.max(clock.now() - dueAt, clock.monotonic() - monotonicDueAt)
    this.running = { lateMs, inGrace, cancel: clock.after(ms, () => this.fallDue()) }
  }
}
