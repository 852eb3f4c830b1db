/*
 * Checks when a reverted day counts as landed and which days are offered for owed hours, using
 * hand-made ranges and facts.
 */
import { expect, test } from 'vitest'
import { blocks } from '../../../../shared/time/test-blocks.ts'
import { daysHold, makeUpSlots } from './hours-plan.ts'

test.each([
  ['2026-03-08', true],
  ['2026-03-03', false],
])('with the days held until %s, a revert of the 4th has landed: %s', (toDay, landed) => {
  // Neither case has a deviation on the 4th, so the reach of the range alone decides.
  const range = { fromDay: '2026-03-02', toDay, deviations: [], corrections: [] }
  const revert = { dayKey: '2026-03-04', from: [], to: [{ startMinute: 540, minutes: 480 }], revert: true }
  expect(daysHold(range, [revert])).toBe(landed)
})

test('owed hours are never to be made up inside one’s own leave', () => {
  const facts = {
    ...{ firstDay: '2026-03-02', lastDay: '2026-03-31', canManageOwnSchedule: false },
    // Leave takes the afternoon of the 4th.
    effectiveFor: (day: string) => blocks(day === '2026-03-04' ? '9-13' : '9-17'),
    isTimeOff: (day: string) => day === '2026-03-04',
    standardFor: () => blocks('9-17'),
    rulesFor: () => null,
    labelFor: String,
  }
  // The search starts on the 4th, which still has hours but is skipped as time off. The next two
  // days each take the 60 minutes at their end, turning 9–17 into 9–18.
  expect(makeUpSlots(facts, [], '2026-03-03', 60, '2026-03-02')).toEqual([
    { dayKey: '2026-03-05', blocks: blocks('9-18') },
    { dayKey: '2026-03-06', blocks: blocks('9-18') },
  ])
})
