/** Time as a dependency, so that tests can let hours pass at once. Each timer returns the function that cancels it. */
export interface Clock {
  /** The time of day, for dates and stamps. The person or the system can set it back or forward. */
  now(): number
  /** For measuring waits: never set back. Only differences have a meaning, and it may stand still during sleep. */
  monotonic(): number
  after(ms: number, run: () => void): () => void
  every(ms: number, run: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
  every(ms, run) {
    const timer = setInterval(run, ms)
    return () => clearInterval(timer)
  },
}

export const pause = (clock: Clock, ms: number) => new Promise<void>((resolve) => clock.after(ms, resolve))

/** A longer timer would fire at once. */
export const MAX_TIMER_MS = 2 ** 31 - 1
