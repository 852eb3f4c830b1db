/*
 * Pins the waits between automatic retries and the states in which a failed load ends.
 */
import { expect, test } from 'vitest'
import { fileCardStateFor, mediaRetryDelayMs, mediaTileStateFor } from './attachment-states.ts'

// The hint is capped at 60 s, and a negative or NaN one leaves the built-in delay as it is.
test.each([
  [0, undefined, 2000],
  [0, 7000, 7000],
  [0, 300_000, 60_000],
  [2, -1, 15_000],
  [1, Number.NaN, 5000],
  [3, 7000, null],
])('retry %i after the hint %s waits %s ms', (retry, hint, delay) => {
  expect(mediaRetryDelayMs(retry, hint)).toBe(delay)
})

test('a passing failure ends in a state that offers another try', () => {
  expect([mediaTileStateFor('retry', false), mediaTileStateFor('retry', true)]).toEqual(['retrying', 'failed'])
  expect((['retry', 'requested', 'cancelled'] as const).map(fileCardStateFor)).toEqual(['failed', 'failed', 'idle'])
})
