import type { Clock } from '../../../shared/clock.ts'

const FROZEN_LATE_MS = 2000 // later than this, it was the page that stood still, not the link

interface DeadlineOptions {
  clock: Clock
  graceMs(): number
  onGrace?(): void
  onExpired(): void
}

/**
 * A time-out that survives sleep. Timers stand still while the machine sleeps, so it also knows its time by the wall
 * clock; and found far past due, it grants one short grace before it expires.
 */
export class Deadline {
  private readonly options: DeadlineOptions
  private running: { dueAt: number; inGrace: boolean; cancel(): void } | null = null

  constructor(options: DeadlineOptions) {
    this.options = options
  }

  get pending(): boolean {
    return this.running !== null
  }

  get overdue(): boolean {
    return this.running !== null && this.options.clock.now() >= this.running.dueAt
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
    const { clock, graceMs, onGrace, onExpired } = this.options
    if (!this.running.inGrace && clock.now() - this.running.dueAt > FROZEN_LATE_MS) {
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
    this.running = { dueAt: clock.now() + ms, inGrace, cancel: clock.after(ms, () => this.fallDue()) }
  }
}
