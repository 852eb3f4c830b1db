import { expect, test } from 'vitest'
import { daysHold } from './hours-plan.ts'

test.each([
  ['2026-03-08', true],
  ['2026-03-03', false],
])('with the days held until %s, a revert of the 4th has landed: %s', (toDay, landed) => {
  const range = { fromDay: '2026-03-02', toDay, deviations: [], corrections: [] }
  const revert = { dayKey: '2026-03-04', from: [], to: [{ startMinute: 540, minutes: 480 }], revert: true }
  expect(daysHold(range, [revert])).toBe(landed)
})
