/*
 * Checks the day limits of sick reports and the wording of a sick balance. Today is passed in as
 * 2026-01-15, so no result depends on the real clock.
 */
import { expect, test } from 'vitest'
import { describeSickBalance, sickRecoveredRefusal, sickReportRefusal } from './sick.ts'
import { contract } from './test-blocks.ts'

// The rows sit on both sides of each limit: 2027-01-15 is 365 days after today and passes, one day
// later does not. The row with "soon" shows that the first day is judged before the day back.
test.each([
  ['2025-12-01', '2027-01-15', null],
  ['2026-01-15', '', null],
  ['', undefined, 'That is not a valid date.'],
  ['2026-01-16', 'soon', 'A sick report starts today or earlier.'],
  ['2025-11-30', undefined, 'A sick report can reach back to 2025-12-01 at the earliest.'],
  ['2026-01-15', '2026-01-15', 'The day you expect to be back is after the first sick day.'],
  ['2026-01-15', '2027-01-16', 'The day you expect to be back is 2027-01-15 at the latest.'],
])('a report from %s, back on %s', (from, back, refusal) =>
  expect(sickReportRefusal(from, back, '2026-01-15')).toBe(refusal),
)

// The 10th is the first sick day itself and the 16th is tomorrow; both ends pass.
test('the first day back lies between the first sick day and tomorrow', () => {
  const passes = (day: string) => sickRecoveredRefusal('2026-01-10', `2026-01-${day}`, '2026-01-15') === null
  expect(['09', '10', '16', '17'].map(passes)).toEqual([false, true, true, false])
})

// The full-day rows count 480 minutes to a day, so 600 minutes are 1.25 days and read as 1.3.
test.each([
  [0, null, 'fullDays', '', undefined],
  [0, 0, 'partialDays', '0h of 0h', undefined],
  [600, 4800, 'fullDays', '≈ 1.3 of 10 days', '10h of 80h'],
  [480, null, 'fullDays', '≈ 1 day', '8h'],
  [5280, 4800, 'fullDays', '≈ 11 days · 1 day over', '88h'],
  [5400, 4800, 'partialDays', '90h · 10h over', undefined],
] as const)('%s of %s minutes, counted in %s', (usedMinutes, allowanceMinutes, mode, figure, secondary) => {
  const told = describeSickBalance({ usedMinutes, allowanceMinutes, allowanceFrom: 'default' }, contract({ mode }))
  expect([told.figure, told.secondary]).toEqual([figure, secondary])
})
