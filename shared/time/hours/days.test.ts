/*
 * Pins down the rules for hours, held ranges, saves and drafts with small March and June 2026
 * examples. The first table sends each day through `holidayDayBlocks` with one shared set of
 * contracts, holidays and deviations, so a row differs only in its day. The range and correction
 * tests check identity as well as content, because the merge functions promise to hand back
 * untouched records. The last tests compare a stored contract with a sent one, a draft with its
 * record, and the wording of a list of names.
 */
import { describe, expect, test } from 'vitest'
import { namesList } from '../phrases.ts'
import { blocks, contract } from '../test-blocks.ts'
import { confirmsSave, draftFrom, NO_OVERRIDES } from './contracts.ts'
import { holidayDayBlocks, holidayLookupOf } from './day-hours.ts'
import { type DeviationRange, foldRecentCorrections, mergeDeviationRanges } from './deviation-ranges.ts'

test.each([
  ['before the first contract, though a holiday', '2025-12-25', null],
  ['that does not exist', '2026-02-30', null],
  ['of the weekend', '2026-03-01', []],
  ['that is a holiday of the default calendar', '2026-03-02', []],
  ['whose holiday was removed', '2026-03-03', blocks('9-17')],
  ['that is a holiday with a deviation', '2026-03-04', blocks('10-12')],
  ['that a deviation made free', '2026-03-05', []],
  ['under a later contract with another calendar', '2026-06-01', blocks('9-17')],
  ['that is a holiday of that calendar', '2026-06-02', []],
])('the hours of a day %s', (_, dayKey, hours) => {
  // Two of these holidays must have no effect: on 2025-12-25 no contract is in force yet, and on
  // 2026-06-01 the contract follows the other calendar.
  const days = ['2025-12-25', '2026-03-02', '2026-03-03', '2026-03-04', '2026-06-01']
  const holidays = holidayLookupOf([
    ...days.map((day) => ({ calendarId: 'default', dayKey: day, name: 'Feast', removed: day === '2026-03-03' })),
    { calendarId: 'other', dayKey: '2026-06-02', name: 'Feast' },
  ])
  // The later contract is listed first, since `scheduleForDay` must pick by start date and not by
  // position.
  const schedules = [contract({ effectiveFrom: '2026-06-01', holidayCalendarId: 'other' }), contract()]
  // The empty list is a real deviation: it makes 2026-03-05 free instead of falling through to the
  // contract's hours.
  const deviations = new Map(Object.entries({ '2026-03-04': blocks('10-12'), '2026-03-05': [] }))
  expect(holidayDayBlocks({ dayKey, schedules, deviations, holidays, defaultCalendarId: 'default' })).toEqual(hours)
})

describe('held ranges', () => {
  const march = (day: number) => `2026-03-${String(day).padStart(2, '0')}`
  // Days inside the range that aren't in `deviating` are known to follow the contract, which is
  // different from not being held.
  const range = (from: number, to: number, ...deviating: number[]): DeviationRange => ({
    fromDay: march(from),
    toDay: march(to),
    deviations: deviating.map((day) => ({ dayKey: march(day), blocks: [], updatedAt: 1 })),
    corrections: [],
  })

  // Days 10 and 11 adjoin, so those ranges join; between 10 and 12 lies day 11, about which
  // nothing is known, so they stay apart. In the last row the answer for day 3 has no deviation,
  // which deletes the held one and leaves day 4 alone.
  test.each([
    ['next to it is joined', [range(1, 10, 3)], range(11, 20, 12), [range(1, 20, 3, 12)]],
    ['a day apart stays apart', [range(1, 10)], range(12, 20), [range(1, 10), range(12, 20)]],
    ['between two joins both', [range(10, 15, 11), range(1, 5, 2)], range(6, 9, 7), [range(1, 15, 2, 7, 11)]],
    ['without a held deviation removes it', [range(1, 10, 3, 4)], range(3, 3), [range(1, 10, 4)]],
  ])('an answer %s', (_, held, incoming, merged) => {
    expect(mergeDeviationRanges(held, incoming)).toEqual(merged)
  })

  test('a ninth range pushes out the first of the shortest, and the others keep their identity', () => {
    // Eight ranges with a free day or more between them, so nothing joins. The first spans two
    // days and the others one, which makes day 4, at index 1, the first of the shortest.
    const held = [range(1, 2), ...[4, 6, 8, 10, 12, 14, 16].map((day) => range(day, day))]
    // `indexOf` compares by identity: the kept ranges are found at their old places, and -1 is the
    // new record for the incoming day.
    expect(mergeDeviationRanges(held, range(20, 20)).map((kept) => held.indexOf(kept))).toEqual([
      0, 2, 3, 4, 5, 6, 7, -1,
    ])
  })

  test('pushed corrections join only a list that was read, once each, newest first', () => {
    const at = (correctedAt: number) => ({ dayKey: march(1), before: [], after: [], correctedAt, correctedBy: 'ada' })
    const held = [at(30), at(10)]
    expect(foldRecentCorrections(undefined, held, 3, 0)).toBeUndefined()
    // 30 is already known and 4 lies before the cut-off of 5, so the very same list must come
    // back.
    expect(foldRecentCorrections(held, [at(30), at(4)], 3, 5)).toBe(held)
    // 40, 30, 20 and 10 are sorted together, and the limit of 3 drops 10.
    expect(foldRecentCorrections(held, [at(20), at(40)], 3, 5)).toEqual([at(40), at(30), at(20)])
  })
})

// Each row gives what is stored, what was sent and whether that confirms the save. A cleared
// calendar is sent as null, which is compared, while a field left undefined takes the stored
// value.
test.each([
  ['its zone under another name', { zone: 'Asia/Calcutta' }, { zone: 'Asia/Kolkata' }, true],
  ['a calendar that was not sent', { holidayCalendarId: 'a' }, {}, true],
  ['a calendar that was cleared', { holidayCalendarId: 'a' }, { holidayCalendarId: null }, false],
  ['no overrides for seven nulls', {}, { coreOverrides: NO_OVERRIDES() }, true],
  ['no overrides for a day without core time', {}, { coreOverrides: NO_OVERRIDES().with(1, []) }, false],
  ['the same hours in other blocks', {}, { blocks: contract().blocks.with(1, blocks('9-12 12-17')) }, false],
])('whether a stored contract with %s confirms the save', (_, stored, sent, confirms) => {
  expect(confirmsSave(contract(stored), contract(sent))).toBe(confirms)
})

test('a draft shares no block with its record, and only a new one inherits', () => {
  const record = contract()
  expect(draftFrom(record, 'UTC')).toMatchObject({
    inherit: false,
    hours: '40',
    zone: record.zone,
    blocks: record.blocks,
  })
  // Equal content isn't enough here: a shared block would let an edit of the draft change the
  // record.
  expect(draftFrom(record, 'UTC').blocks[1]?.[0]).not.toBe(record.blocks[1]?.[0])
  expect(draftFrom(null, 'UTC', '2026-05-01')).toMatchObject({
    inherit: true,
    zone: 'UTC',
    effectiveFrom: '2026-05-01',
  })
})

// The ids go in backwards, so the expected texts also fix the order of the names.
test('a list of names gives two and counts the rest', () => {
  const lists = ['', 'BA', 'CBA', 'DCBA'].map((ids) => namesList([...ids], (id) => id))
  expect(lists).toEqual(['', 'A or B', 'A, B or 1 other', 'A, B or 2 others'])
})
