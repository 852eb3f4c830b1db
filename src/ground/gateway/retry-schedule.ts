import type { Clock } from '../../../shared/clock.ts'

const BACKOFF_FLOOR_MS = 1000
const BACKOFF_CAP_MS = 30_000
const RECONNECT_FLOOR_MS = 3000 // from the start of one attempt to a prompt next one

/** Decides when the next connect attempt starts. At most one retry is pending. */
export class RetrySchedule {
  private readonly clock: Clock
  private readonly connect: () => void
  private retry: { dueAt: number; cancel(): void } | null = null
  private backoff = BACKOFF_FLOOR_MS
  private lastConnectAt = -Infinity
  private lastNudgeAt = -Infinity

  constructor(clock: Clock, connect: () => void) {
    this.clock = clock
    this.connect = connect
  }

  now(): void {
    this.cancel()
    this.lastConnectAt = this.clock.monotonic()
    this.connect()
  }

  afterBackoff(): void {
    if (this.retry) return
    this.retryIn(this.backoff)
    this.lengthenBackoff()
  }

  /** Skips the back-off but not the floor. The attempt counts like any other, unless a healthy socket just ended. */
  promptly(afterHealthyLife: boolean): void {
    const now = this.clock.monotonic()
    const wait = Math.max(0, this.lastConnectAt + RECONNECT_FLOOR_MS - now)
    if (!this.retry && !afterHealthyLife) this.lengthenBackoff()
    if (wait === 0) this.now()
    else if (!this.retry || this.retry.dueAt > now + wait) this.retryIn(wait)
  }

  /** Something waits to be sent: brings a pending retry forward, but not for every key press. */
  nudge(): void {
    const now = this.clock.monotonic()
    if (!this.retry || now - this.lastNudgeAt < this.backoff / 2) return
    this.lastNudgeAt = now
    this.promptly(false)
  }

  resetBackoff(): void {
    this.backoff = BACKOFF_FLOOR_MS
  }

  cancel(): void {
    this.retry?.cancel()
    this.retry = null
  }

  private retryIn(ms: number): void {
    this.cancel()
    this.retry = { dueAt: this.clock.monotonic() + ms, cancel: this.clock.after(ms, () => this.now()) }
  }

  private lengthenBackoff(): void {
    this.backoff = Math.min(BACKOFF_CAP_MS, this.backoff * 2)
  }
}
