/*
 * Runs the estimator on written-out times, without a clock or timer, and reads the rounded
 * estimate after the last step.
 */
import { expect, test } from 'vitest'
import { probeDeadlineMs, RttEstimator } from './rtt-estimator.ts'

/** Steps such as "ping 0", "pong 100" and "socket". */
function estimateAfter(steps: string): number | null {
  const rtt = new RttEstimator()
  for (const [kind, at] of steps.split(', ').map((step) => step.split(' '))) {
    if (kind === 'ping') rtt.pingSent(Number(at))
    else if (kind === 'pong') rtt.pong(Number(at))
    else rtt.newSocket()
  }
  return rtt.srttMs
}

// A sample of 180 moves 100 by 80 / 8, to 110. After the lost pong the trips are 6100 and 100, and
// the one nearer the estimate wins. The ninth ping pushes out the first, so 100 - 1 gives 99.
test.each([
  ['a pong without a ping', 'pong 50', null],
  ['a later sample moves it by an eighth', 'ping 0, pong 100, ping 1000, pong 1180', 110],
  ['a lost pong', 'ping 0, pong 100, ping 6000, ping 12000, pong 12100, pong 13000', 100],
  ['a trip longer than the interval', 'ping 0, ping 6000, pong 8000, ping 12000, pong 14000, pong 20000', 8000],
  ['a sample across a sleep', 'ping 0, pong 31000, ping 32000, pong 32100', 100],
  ['a clock set back', 'ping 500, pong 100', null],
  ['a new socket', 'ping 0, pong 100, ping 1000, socket, pong 5000', 100],
  ['a ninth ping', 'ping 0, ping 1, ping 2, ping 3, ping 4, ping 5, ping 6, ping 7, ping 8, pong 100', 99],
])('the estimate after %s', (_name, steps, expected) => {
  expect(estimateAfter(steps)).toBe(expected)
})

test('the probe deadline follows the round trip within its bounds', () => {
  // 800 gives 2 × 800 + 2000 = 3600, while 2200 is raised to 3000 and 14,000 cut to 12,000.
  expect([null, 100, 800, 6000].map(probeDeadlineMs)).toEqual([3000, 3000, 3600, 12_000])
})
