import type { Clock } from '../../../shared/clock.ts'

const INPUT_BURST = 300
const INPUT_REFILL_PER_SEC = 300

/** Returns the function that takes a token, and tells whether there was one. */
export function createTokenBucket(clock: Clock): () => boolean {
  let tokens = INPUT_BURST
  let filledAt = clock.monotonic()
  return () => {
    const now = clock.monotonic()
    tokens = Math.min(INPUT_BURST, tokens + ((now - filledAt) * INPUT_REFILL_PER_SEC) / 1000)
    filledAt = now
    if (tokens < 1) return false
    tokens--
    return true
  }
}
