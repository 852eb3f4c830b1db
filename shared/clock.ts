/** Time as a dependency, so that tests can let hours pass at once. Each timer answers its own cancel. */
export interface Clock {
  now(): number
  after(ms: number, run: () => void): () => void
  every(ms: number, run: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
  every(ms, run) {
    const timer = setInterval(run, ms)
    return () => clearInterval(timer)
  },
}

/** A longer timer would fire at once. */
export const MAX_TIMER_MS = 2 ** 31 - 1
