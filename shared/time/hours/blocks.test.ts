import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { DayBlocks } from '../../frames/index.ts'
import { formatMinutes, minutesToHhmm, minutesToHours, parseHhmm, signedMinutes } from '../minutes.ts'
import { blocks, contract } from '../test-blocks.ts'
import {
  dayMidpointMinute,
  extendDayBlocks,
  intersectDayBlocks,
  mergeDayBlocks,
  subtractDayBlocks,
  trimDayBlocks,
  unionDayBlocks,
  validateDayBlocks,
} from './blocks.ts'
import { hoursChangeText, hoursDecideSummary, overlongDay, restViolations } from './changes.ts'
import { validateWeekBlocks, validateWeekSum } from './weeks.ts'

const anyBlocks = fc.array(fc.record({ startMinute: fc.nat(40), minutes: fc.nat(12) }), { maxLength: 6 })
const anyDay = anyBlocks.map(mergeDayBlocks)
const minutesOf = (day: DayBlocks) =>
  day.flatMap(({ startMinute, minutes }) => Array.from({ length: minutes }, (_, at) => startMinute + at))

test('overlap, removal and union agree with sets of minutes, and give valid days', () => {
  fc.assert(
    fc.property(anyDay, anyBlocks, (a, unsorted) => {
      const b = mergeDayBlocks(unsorted)
      const [inA, inB] = [minutesOf(a), minutesOf(unsorted)]
      const days = [intersectDayBlocks(a, b), subtractDayBlocks(a, unsorted), unionDayBlocks(a, unsorted)]
      expect(days.map(minutesOf)).toEqual([
        inA.filter((minute) => inB.includes(minute)),
        inA.filter((minute) => !inB.includes(minute)),
        [...new Set([...inA, ...inB])].sort((x, y) => x - y),
      ])
      expect(days.map((day) => validateDayBlocks(day))).toEqual([null, null, null])
    }),
  )
})

test('shortening takes the first or the last minutes of work', () => {
  fc.assert(
    fc.property(anyDay, fc.integer({ min: -5, max: 60 }), (day, minutes) => {
      const [all, cut] = [minutesOf(day), Math.max(0, minutes)]
      expect(minutesOf(trimDayBlocks(day, minutes, 'start'))).toEqual(all.slice(cut))
      expect(minutesOf(trimDayBlocks(day, minutes, 'end'))).toEqual(all.slice(0, Math.max(0, all.length - cut)))
    }),
  )
})

test('merging joins blocks that touch, and leaves its input alone', () => {
  const day = blocks('13-14 9-12 12-13')
  expect([mergeDayBlocks(day), day]).toEqual([blocks('9-14'), blocks('13-14 9-12 12-13')])
})

test('a day is lengthened only up to midnight', () => {
  const longer = ['9-12 20-23', '20-23.5', ''].map((day) => extendDayBlocks(blocks(day), 60))
  expect(longer).toEqual([blocks('9-12 20-24'), null, null])
})

test('the midpoint halves the work, and falls before a break', () => {
  expect(['9-12 13-16', '9-12 13-17', ''].map((day) => dayMidpointMinute(blocks(day)))).toEqual([720, 810, null])
})

test.each([
  [[{ startMinute: 1.5, minutes: 60 }], 'a time block must be whole minutes.'],
  [[{ startMinute: -5, minutes: 0 }], 'a time block must be at least a minute long.'],
  [[{ startMinute: -5, minutes: 10 }], 'a time block cannot start before midnight.'],
  [blocks('23-25'), 'a time block cannot run past midnight — split it across the two days.'],
  [blocks('10-12 8-9'), 'two time blocks overlap.'],
])('a week whose Monday is %j is refused', (monday, problem) => {
  expect(validateWeekBlocks(contract().blocks.with(1, monday))).toBe(`Day 2: ${problem}`)
})

test('a week must add up to its contract', () => {
  expect([2400, 2520, 2340].map((minutes) => validateWeekSum(contract().blocks, minutes))).toEqual([
    null,
    '2h of the contracted week is still unplaced.',
    'The week is 1h over the contracted hours.',
  ])
})

const change = (from: string, to: string, dayKey = '2026-03-02') => ({ dayKey, from: blocks(from), to: blocks(to) })

test.each([
  ['9-17', '9-23', [{ fromDay: '2026-03-02', toDay: '2026-03-03', restMinutes: 540 }]],
  ['9-17', '3-11', [{ fromDay: '2026-03-01', toDay: '2026-03-02', restMinutes: 600 }]],
  ['9-17', '9-21', []],
  ['9-23.5', '9-23', []],
  ['9-23', '', []],
])('changing %s to %s between days of 8-17 warns only of a rest that gets too short', (from, to, violations) => {
  expect(restViolations([change(from, to)], () => blocks('8-17'))).toEqual(violations)
})

test('a day is too long only when the member makes it longer', () => {
  const grown = change('9-17', '8-20.25')
  const passing = [change('7-20', '7-19.5'), change('9-17', '8-20'), { ...grown, revert: true }]
  expect([overlongDay(passing), overlongDay([grown]), overlongDay([grown], '2026-03-03')]).toEqual([
    null,
    '2026-03-02',
    null,
  ])
})

test('a change is told by what its days lose', () => {
  const [lost, gained] = [change('9-17', '9-15'), change('', '9-11')]
  expect(hoursDecideSummary({ changes: [lost, gained] })).toBe('2h across 2 days')
  expect(hoursChangeText(gained)).toBe('not working → 09:00–11:00')
})

test('times and lengths as texts', () => {
  expect([' 7:05 ', '24:00', '24:30', '9:5', '0930', '9:60'].map(parseHhmm)).toEqual([
    425,
    1440,
    null,
    null,
    null,
    null,
  ])
  expect([-5, 1440, 1500].map(minutesToHhmm)).toEqual(['00:00', '24:00', '24:00'])
  expect([0, 61, -90, 59.5].map(formatMinutes)).toEqual(['0m', '1h 1m', '1h 30m', '1h'])
  expect([0, -90, 60].map(signedMinutes)).toEqual(['0m', '−1h 30m', '+1h'])
  expect([2400, 2310, 2410].map(minutesToHours)).toEqual(['40', '38.5', '40.17'])
})
