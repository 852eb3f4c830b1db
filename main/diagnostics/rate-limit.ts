const WINDOW_MS = 60_000

/** Answers, for each call, whether it is still among the minute's first `perMinute`. */
export function makeRateLimiter(perMinute: number, now: () => number): () => boolean {
  let windowStart = Number.NEGATIVE_INFINITY
  let count = 0
  return () => {
    if (now() - windowStart > WINDOW_MS) {
      windowStart = now()
      count = 0
    }
    count += 1
    return count <= perMinute
  }
}
