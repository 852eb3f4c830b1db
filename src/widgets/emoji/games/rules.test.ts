/*
 * Checks the rules of the games as plain functions, without drawing anything. The cases sit on the
 * borders where an outcome changes, and include values that a game doesn't give.
 */
import { expect, test } from 'vitest'
import { dartHit, decodeSlot, OUTCOMES, pinsDown } from './rules.ts'

test.each([
  ['die', 6, undefined],
  ['dart', 5, undefined],
  ['dart', 6, { text: 'Bullseye!', won: true }],
  ['bowl', 1, { text: 'Gutter', won: false }],
  ['bowl', 6, { text: 'Strike!', won: true }],
  ['bowl', 7, undefined],
  ['basketball', 3, { text: 'Miss', won: false }],
  ['basketball', 4, { text: 'Score!', won: true }],
  ['soccer', 2, { text: 'Saved!', won: false }],
  ['soccer', 3, { text: 'GOAL!', won: true }],
] as const)('%s with %i ends in %j', (kind, value, outcome) => {
  expect(OUTCOMES[kind](value)).toEqual(outcome)
})

test('the slot machine has four wins, and a value that no machine gives is none', () => {
  // -63, 0 and 1.5 decode to three different symbols and so can't win.
  const values = [-63, 0, 1.5, ...Array.from({ length: 64 }, (_, index) => index + 1)]
  const wins = values.filter(OUTCOMES.slot).map((value) => `${value} ${OUTCOMES.slot(value)?.text}`)
  expect(wins).toEqual(['1 JACKPOT!', '22 Winner!', '43 Winner!', '64 JACKPOT!'])
  // 66 decodes like 2, because each reel wraps around after four symbols: 65 is 1 + 0 * 4 + 4 *
  // 16, and 4 wraps to 0.
  expect([2, 66].map(decodeSlot)).toEqual([
    [1, 0, 0],
    [1, 0, 0],
  ])
})

test('pins fall from the bowler’s end, left first', () => {
  expect(pinsDown(2)).toEqual([6, 7, 8])
  // 0 and 7 lie outside the table of counts and knock down nothing.
  expect([0, 1, 3, 6, 7].map((value) => pinsDown(value).length)).toEqual([0, 0, 5, 10, 0])
})

test('a better dart lands nearer to the bull', () => {
  // The distance is (6 - value) / 6 * 40, so a 1 lies 33.3 from the centre.
  const distances = [6, 3, 1].map(dartHit).map(({ x, y }) => Math.round(Math.hypot(x - 50, y - 50)))
  expect(distances).toEqual([0, 20, 33])
})
