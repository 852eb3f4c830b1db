/*
 * Checks leave from the days that may be asked for, through the price of a request, to the balance
 * and its carried hours in words. Pricing cases pass the result of `priceLeave` on to the
 * functions that tell taken, kept and held time apart. The pot cases share one builder, whose
 * carried part is overridden case by case, and compare the split of a charge with a slow model
 * that hands out single minutes. Day keys are ISO dates, so their order as text is that of the
 * calendar.
 */
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import type { CarriedBatch, CarriedPot, LeavePots } from '../../frames/index.ts'
import { blocks, contract } from '../test-blocks.ts'
import { describeLeaveBalance, formatApproxDays } from './balance.ts'
import { describeLeaveCarryExpiry, describeLeaveCarryExtraExpiry } from './carry-policy.ts'
import { carriedLotRows, describeCarriedExpiry, describeCarriedPot, describeEntitlementSplit } from './pot-texts.ts'
import { carriedClosedBy, carriedLapsingBy, carriedRoomOn, splitLeaveCharge } from './pots.ts'
import { approvedLeaveCover, leaveKeptBlocks, leaveSpanPresets, leaveTakenBlocks, priceLeave } from './pricing.ts'
import { isLeaveYear, leaveSpanDays, leaveWindow } from './window.ts'

test('December can be asked for until the end of January', () => {
  // Both latest days lie 90 days ahead, the default horizon. On 31 January the window still opens
  // in the December before; by March it opens on 1 January.
  expect(['2026-01-31', '2026-03-02'].map((today) => leaveWindow(today))).toEqual([
    { earliestDay: '2025-12-01', latestDay: '2026-05-01' },
    { earliestDay: '2026-01-01', latestDay: '2026-05-31' },
  ])
  // '2e3' would convert to 2000, so it is the pattern of four digits that turns it away; the
  // number 2025 fails for not being a string.
  expect(['2000', '2200', '1999', '2201', '2e3', 2025].filter(isLeaveYear)).toEqual(['2000', '2200'])
})

test('a request covers one to 92 real days', () => {
  // 1 January to 2 April is 31 + 28 + 31 + 2 = 92 days, the longest allowed. The others are a day
  // too long, backwards, not a real date, and empty.
  const lasts = ['2026-01-01', '2026-04-02', '2026-04-03', '2025-12-31', '2026-02-30', '']
  expect(lasts.map((last) => leaveSpanDays('2026-01-01', last)?.length ?? null)).toEqual([
    1,
    92,
    null,
    null,
    null,
    null,
  ])
})

describe('pricing', () => {
  test('a day with unknown hours is never free', () => {
    // An empty list means a known day off, which costs nothing. 'c' and 'd' have no entry, so
    // their hours are unknown; the first of them stops the pricing and is named.
    const hours = new Map(Object.entries({ a: blocks('9-17'), b: [] }))
    const price = (...days: string[]) => priceLeave(days, (day) => hours.get(day) ?? null)
    expect([price('a', 'b'), price('a', 'c', 'd')]).toMatchObject([{ minutes: 480 }, { unpriceable: 'c' }])
  })

  test('two hours over a half-hour break cost 90 minutes, and hold only those hours', () => {
    // The span is 12:00–14:00. Work fills 12:00–12:30 and 13:00–14:00 of it, so 30 + 60 = 90
    // minutes are charged.
    const price = priceLeave(['day'], () => blocks('9-12.5 13-17'), { startMinute: 720, endMinute: 840 })
    // Narrows the union for the type checker. A price that failed would give an empty list, and
    // the expectation below would then fail.
    const days = 'days' in price ? price.days : []
    expect(days.map((day) => [day.minutes, leaveTakenBlocks(day), leaveKeptBlocks(day)])).toEqual([
      [90, blocks('12-12.5 13-14'), blocks('9-12 14-17')],
    ])
    const whole = (dayKey: string, minutes: number) => ({ dayKey, blocks: [], minutes })
    const cover = approvedLeaveCover([
      { state: 'approved', days },
      { state: 'approved', days: [whole('worked', 480), whole('free', 0)] },
      { state: 'pending', days: [whole('day', 480)] },
    ])
    // Cover holds the span asked for, break included, and not just the work: 12-14 is one block. A
    // day without a span is held for all 24 hours, a day that cost nothing is absent, and the
    // pending request adds nothing to 'day'.
    expect(Object.fromEntries(cover)).toEqual({ day: blocks('12-14'), worked: blocks('0-24') })
  })

  test('morning and afternoon halve the work', () => {
    // Seven hours of work halve at 3h 30m: three before noon and 30 minutes after 13:00, which is
    // 810. A single minute can't be halved and an empty day has nothing to halve.
    expect([blocks('9-12 13-17'), [{ startMinute: 540, minutes: 1 }], []].map(leaveSpanPresets)).toEqual([
      { morning: { startMinute: 540, endMinute: 810 }, afternoon: { startMinute: 810, endMinute: 1020 } },
      null,
      null,
    ])
  })
})

test.each([
  [null, contract(), 'Your leave has not been set up yet', undefined],
  [-720, contract(), 'You are ≈ 1.5 days over', '12h'],
  [480, contract({ mode: 'partialDays' }), 'You have 8h left', '≈ 1 day'],
  [0, contract({ blocks: [] }), 'You have 0m left', undefined],
])('a balance of %s minutes in words', (remainingMinutes, week, headline, secondary) => {
  const told = describeLeaveBalance({ remainingMinutes }, week)
  expect([told.headline, told.secondary]).toEqual([headline, secondary])
})

test('days that round to zero have no sign', () => {
  expect([-0.04, -0.96].map(formatApproxDays)).toEqual(['≈ 0 days', '≈ −1 day'])
})

describe('pots', () => {
  // The carried part can be overridden, the year's cannot. Without `lots` the whole carried pot is
  // treated as one batch.
  const pots = (carried: Partial<CarriedPot>): LeavePots => ({
    year: { entitlementMinutes: 1200, statutoryMinutes: 900, remainingMinutes: 1200 },
    carried: { inMinutes: 2400, cappedMinutes: 600, takenMinutes: 0, remainingMinutes: 300, ...carried },
  })
  const APRIL = { remainingMinutes: 300, atRiskMinutes: 300, expiresOn: '2026-04-01' }
  const statutory: CarriedBatch = { kind: 'statutory', fromYear: '2025', ...APRIL }
  const extra: CarriedBatch = { kind: 'extra', fromYear: '2024', remainingMinutes: 60, expiresOn: null }

  test('a charge is split as if the preferred pot were emptied minute by minute, and only the year is overdrawn', () => {
    // Rooms may be negative, which must count as no room, and the year's may be null, as for a
    // balance that isn't set up.
    const room = fc.record({
      carried: fc.integer({ min: -5, max: 20 }),
      year: fc.option(fc.integer({ min: -5, max: 20 })),
    })
    fc.assert(
      fc.property(
        fc.integer({ min: -5, max: 50 }),
        fc.constantFrom('carried', 'year'),
        room,
        (minutes, preferred, room) => {
          const charged = { carried: 0, year: 0 }
          // Naming the preferred pot twice is harmless, because `find` stops at the first pot with
          // room.
          const order = [preferred, 'carried', 'year'] as const
          // With 5 minutes, carried preferred, and room for 3 carried and 1 in the year, the loop
          // gives 3 to carried and 2 to the year, one of them overdrawn. A charge of zero or less
          // never enters the loop.
          for (let done = 0; done < minutes; done++)
            charged[order.find((pot) => charged[pot] < (room[pot] ?? 0)) ?? 'year']++
          expect(splitLeaveCharge(minutes, preferred, room)).toEqual(charged)
        },
      ),
    )
  })

  test.each([
    ['one pot', pots(APRIL), '2026-03-31', [300, 0, null]],
    ['one pot', pots(APRIL), '2026-04-01', [0, 300, '2026-04-01']],
    ['one batch', pots({ lots: [statutory] }), '2026-04-01', [0, 300, '2026-04-01']],
    ['a batch that never expires', pots({ lots: [statutory, extra] }), '2026-04-01', [60, 300, null]],
    ['a deficit', pots({ remainingMinutes: -60, expiresOn: '2026-04-01' }), '2026-04-01', [0, 0, null]],
  ])('room, lapsing hours and closing day of %s, case %#', (_, held, day, expected) => {
    // The expiry day itself no longer has room: 300 minutes are usable on 31 March and lapse on 1
    // April. A batch without an expiry keeps the pot open, so there is no closing day, and a
    // deficit has nothing left that could close.
    expect([carriedRoomOn(held, day), carriedLapsingBy(held, day), carriedClosedBy(held, day)]).toEqual(expected)
  })

  test('in words', () => {
    const lapsed = { ...extra, remainingMinutes: 0, expiredMinutes: 90, expiresOn: '2026-02-01' }
    const later = { ...statutory, fromYear: '2023', expiresOn: '2027-01-01' }
    // The last batch has nothing left and never expired, so it gets no row.
    const held = pots({ lots: [later, statutory, lapsed, { ...extra, remainingMinutes: 0 }] })
    expect(carriedLotRows(held, '2026').map(({ value, csv }) => [value, csv.what])).toEqual([
      ['5h left', 'Statutory hours from 2023 — left (expires on 1 January 2027)'],
      ['5h left', 'Statutory hours from 2025 — left (expires on 1 April)'],
      ['1h 30m expired on 1 February', 'Extra hours from 2024 — expired'],
    ])
    expect([statutory, extra].map((lot) => carriedLotRows(pots({ lots: [lot] }), '2026').length)).toEqual([0, 1])
    // Two batches are still at risk, but only the nearest expiry is told, with the hours of that
    // day alone. Once nothing is at risk, the latest expiry that has passed is told instead.
    expect([held, pots(lapsed), pots({})].map((each) => describeCarriedExpiry(each, '2026'))).toEqual([
      '5h of it expires on 1 April',
      '1h 30m expired on 1 February',
      null,
    ])
    // 2400 arriving less 600 over the cap is 1800, or 30h. A negative amount is a deficit brought
    // along, told as 'over'.
    expect([held, pots({ inMinutes: -300, cappedMinutes: 0 })].map((each) => describeCarriedPot(each, '2026'))).toEqual(
      ['30h carried from 2025 (10h over the cap didn’t carry)', '5h over from 2025'],
    )
    expect(describeEntitlementSplit(held)).toBe('of which 15h statutory, 5h extra')
    expect([3, 12].map(describeLeaveCarryExpiry)).toEqual(['expire on 1 April', 'expire at the year end'])
    expect([12, 18].map(describeLeaveCarryExtraExpiry)).toEqual(['expire after 1 year', 'expire after 18 months'])
  })
})
