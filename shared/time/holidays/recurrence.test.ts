import { Temporal } from '@js-temporal/polyfill'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { HolidayRecurrence, HolidayRuleSource } from '../../frames/index.ts'
import { companyDraftOf, companyRecurrenceOf } from './company-draft.ts'
import { nthWeekdayOfMonth, recurrenceRefusal } from './recurrence.ts'
import { describeRecurrence, whereItFalls } from './texts.ts'

const LAST_FRIDAY = { kind: 'nth', month: 5, weekday: 5, n: -1 } as const
const LEAP_DAY = { kind: 'fixed', month: 2, day: 29 } as const

test.each<[HolidayRecurrence, HolidayRuleSource, string | null]>([
  [LEAP_DAY, 'template', 'A day from the country list repeats every year, every few years, or never.'],
  [{ kind: 'every' }, 'company', 'A company day repeats on a date or a weekday, or happens once.'],
  [{ kind: 'everyN', n: 50, fromYear: 1900 }, 'template', null],
  [{ kind: 'everyN', n: 2.5, fromYear: 2026 }, 'template', '"Every N years" takes 2 to 50.'],
  [{ kind: 'everyN', n: 2, fromYear: 2201 }, 'template', 'That starting year is not one this can hold.'],
  [LEAP_DAY, 'company', null],
  [{ ...LEAP_DAY, day: 30 }, 'company', 'That is not a valid date.'],
  [{ ...LEAP_DAY, day: 1.5 }, 'company', 'That is not a valid date.'],
  [LAST_FRIDAY, 'company', null],
  [{ ...LAST_FRIDAY, month: 13 }, 'company', 'That is not a valid month.'],
  [{ ...LAST_FRIDAY, weekday: 7 }, 'company', 'That is not a valid weekday.'],
  [{ ...LAST_FRIDAY, n: 5 }, 'company', 'Pick the first to the fourth, or the last.'],
  [{ kind: 'once', dayKey: '' }, 'company', 'That is not a valid date.'],
])('%j of a %s rule: %s', (recurrence, source, refusal) => {
  expect(recurrenceRefusal(recurrence, source)).toBe(refusal)
})

test('the nth and the last weekday of a month are those found by walking through it', () => {
  const month = fc.record({ year: fc.integer({ min: 1900, max: 2999 }), month: fc.integer({ min: 1, max: 12 }) })
  fc.assert(
    fc.property(month, fc.nat(6), fc.constantFrom(1, 2, 3, 4, 5, -1), ({ year, month }, weekday, n) => {
      const first = new Temporal.PlainDate(year, month, 1)
      const days = Array.from({ length: first.daysInMonth }, (_, days) => first.add({ days }))
      const found = days.filter(({ dayOfWeek }) => dayOfWeek % 7 === weekday).at(n < 0 ? n : n - 1)
      expect(nthWeekdayOfMonth(year, month, weekday, n)).toBe(found?.toString() ?? null)
    }),
    { numRuns: 50 },
  )
})

test('a rule in words, and where it falls this year and next', () => {
  expect([LEAP_DAY, LAST_FRIDAY].map(describeRecurrence)).toEqual(['Every year on 29 February', 'The last Fri of May'])
  expect([2026, 2027].map((year) => whereItFalls(LEAP_DAY, Date.UTC(year, 5)))).toEqual([
    'Falls on no day this year or next.',
    'Falls on Tue, Feb 29, 2028.',
  ])
})

test('a draft keeps the fields of every kind, and sends only those of its own', () => {
  const draft = companyDraftOf(LAST_FRIDAY, new Date(2026, 2, 17).getTime())
  expect(companyRecurrenceOf(draft)).toEqual(LAST_FRIDAY)
  expect(companyRecurrenceOf({ ...draft, kind: 'fixed' })).toEqual({ kind: 'fixed', month: 5, day: 17 })
})
