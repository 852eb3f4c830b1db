// For a longer search, or to look at one run: PALVORIN_SEEDS=1-5000 npx vitest run e2e/simulation -t decide
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { simulateDecisions } from './decisions/run.ts'
import { simulate } from './run.ts'

const USUAL_SEEDS = '1-25'
/** A change to the moves makes other runs of these, so each fault also has a test beside the rule that it broke. */
const SEEDS_THAT_FOUND_FAULTS = [
  145, // a read that died with its socket was never reported again
  102, // after an outage, a thread that had been empty couldn't be scrolled back
]

function seedsIn(range: string): number[] {
  const [from = 1, to = from] = range.split('-').map(Number)
  return Array.from({ length: to - from + 1 }, (_, index) => from + index)
}

const asked = process.env.PALVORIN_SEEDS
const usual = seedsIn(asked ?? USUAL_SEEDS)

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // The connection logs what a slice throws, and carries on.
  const thrown = vi.mocked(console.warn).mock.calls.filter((call) => call.some((part) => part instanceof Error))
  vi.restoreAllMocks()
  expect(thrown).toEqual([])
})

test.each(asked ? usual : [...usual, ...SEEDS_THAT_FOUND_FAULTS])(
  'after bad network every device equals the service: seed %i',
  { timeout: 30_000 },
  simulate,
)

test.each(usual)('what people decide holds, or they are told: seed %i', simulateDecisions)
