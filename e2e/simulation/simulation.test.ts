// For a longer search, or to look at one run: PALVORIN_SEEDS=1-5000 npx vitest run e2e/simulation
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { simulate } from './run.ts'

const USUAL_SEEDS = '1-25'
/** A change to the moves makes other runs of these, so each fault also has a test beside the rule that it broke. */
const SEEDS_THAT_FOUND_FAULTS = [
  145, // a read that died with its socket was never reported again
  102, // after an outage, a thread that had been empty couldn't be scrolled back
  40, // repeated pongs made an edit on a dead socket count as delivered
]

function seedsIn(range: string): number[] {
  const [from = 1, to = from] = range.split('-').map(Number)
  return Array.from({ length: to - from + 1 }, (_, index) => from + index)
}

const asked = process.env.PALVORIN_SEEDS
const seeds = asked ? seedsIn(asked) : [...seedsIn(USUAL_SEEDS), ...SEEDS_THAT_FOUND_FAULTS]

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

test.each(seeds)('after bad network every device equals the service: seed %i', { timeout: 30_000 }, async (seed) => {
  await simulate(seed)
  // The connection logs what a slice throws, and carries on.
  expect(vi.mocked(console.warn).mock.calls.filter((call) => call.some((part) => part instanceof Error))).toEqual([])
})
