/*
 * Tests how a leave year is spent and what it hands on to the next. Fixed cases pin down deficit,
 * cap and terms with numbers that can be worked out by hand. The properties then send random years
 * in a row through `spendYear` and `rollOver`: one keeps its own count of the minutes, the other
 * compares two runs that differ in when one leave was undone.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { LeaveCarryPolicy } from '../../../shared/frames/index.ts'
import { DEFAULT_LEAVE_CARRY_POLICY as POLICY } from '../../../shared/time/leave/carry-policy.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { compareDays } from '../person.ts'
import { carriedPotOf, NOTHING_CARRIED, rollOver, spendYear } from './carry.ts'

/**
 * A year with 100 minutes and a single charge, so a `taken` above 100 overdraws it. Nothing was
 * carried in, so the charge falls on the year's own hours although it names the carried pot.
 */
const yearWith = (taken: number, policy: Partial<LeaveCarryPolicy>, statutoryMinutes?: number) =>
  spendYear(NOTHING_CARRIED, {
    leaveYear: '2025',
    policy: { ...POLICY, ...policy },
    entitlement: { minutes: 100, statutoryMinutes },
    payouts: [],
    charges: [{ dayKey: '2025-06-02', bookedOn: '2025-06-01', minutes: taken, pot: 'carried' }],
  })

// 100 less 130 gives -30. With 30 taken, 70 are left: a cap of 50 cuts 20, and with carrying off
// the 70 are reported but not handed on. `toMatchObject` compares just the fields named here.
test.each([
  ['a deficit carries', 130, {}, { inMinutes: -30, lots: [] }],
  ['or is forgiven', 130, { deficit: false }, { inMinutes: 0 }],
  ['the cap cuts', 30, { capMinutes: 50 }, { inMinutes: 70, cappedMinutes: 20, lots: [{ minutes: 50 }] }],
  ['nothing carries when it is off', 30, { enabled: false }, { inMinutes: 0, notCarriedMinutes: 70 }],
])('%s', (_, taken, policy, carried) => expect(rollOver(yearWith(taken, policy))).toMatchObject(carried))

test('statutory hours are used first, and extra hours keep their own term over the years', () => {
  // 50 of the 100 are used, all from the 80 statutory ones. That leaves 30 of those, and the 20
  // extra stay whole.
  const carried = rollOver(yearWith(50, { expiryMonths: 6, extraExpiryMonths: 24 }, 80))
  expect(carried.lots).toMatchObject([
    { kind: 'statutory', minutes: 30, expiresOn: '2026-07-01' },
    { kind: 'extra', minutes: 20, expiresOn: '2028-01-01' },
  ])
  // By the end of 2026 the statutory lot has expired and drops out. The extra lot keeps its date,
  // whatever the policy of 2026 says.
  const next = rollOver(spendYear(carried, { leaveYear: '2026', policy: POLICY, payouts: [], charges: [] }))
  expect(next.lots).toMatchObject([{ kind: 'extra', fromYear: '2025', minutes: 20, expiresOn: '2028-01-01' }])
})

const minutes = fc.nat(300)
const pot = fc.constantFrom('carried', 'year')
/**
 * Null never expires. A term of 3 months ends on April 1, between the months 02 and 09 used below,
 * so charges fall on both sides of it.
 */
const terms = { expiryMonths: fc.constantFrom(null, 3, 12), extraExpiryMonths: fc.constantFrom(null, 24) }

test('no minute is lost or made: what was given is taken, paid out, expired, capped or carried on', () => {
  const spent = fc.array(fc.record({ month: fc.constantFrom('02', '09'), minutes, pot }), { maxLength: 3 })
  const amounts = { given: minutes, statutory: minutes, leave: spent, paid: spent, back: minutes }
  const years = fc.array(fc.record({ ...amounts, lateYears: fc.nat(2) }), { maxLength: 5 })
  fc.assert(
    fc.property(years, fc.record({ ...terms, capMinutes: fc.option(minutes) }), (all, changes) => {
      let [carried, left] = [NOTHING_CARRIED, 0]
      for (const [at, { given, statutory, leave, paid, back, lateYears }] of all.entries()) {
        const leaveYear = String(2020 + at)
        const dated = (rows: typeof leave) => rows.map((row) => ({ ...row, dayKey: `${leaveYear}-${row.month}-01` }))
        const returned = [{ dayKey: `${2020 + at + lateYears}-10-01`, minutes: back }]
        const charges = dated(leave).map((charge) => ({ ...charge, bookedOn: charge.dayKey, returned }))
        const entitlement = { minutes: given, statutoryMinutes: Math.min(given, statutory) }
        const policy = { ...POLICY, ...changes }
        const year = spendYear(carried, { leaveYear, policy, entitlement, charges, payouts: dated(paid) })
        carried = rollOver(year)
        const expired = carriedPotOf(year, '2999-01-01')?.expiredMinutes ?? 0
        // `back` isn't counted, since it was charged as well as given back. `left` may fall below
        // 0, which stands for a deficit.
        left += given - sumOf([...leave, ...paid], (row) => row.minutes) - expired - carried.cappedMinutes
        expect(sumOf([...carried.lots, ...carried.returned], (row) => row.minutes) - carried.owedMinutes).toBe(left)
        // The same year, rolled over with carrying off, must report what would have been carried,
        // and nothing for a deficit.
        const { notCarriedMinutes = 0 } = rollOver({ ...year, policy: { ...policy, enabled: false } })
        expect(notCarriedMinutes).toBe(Math.max(0, carried.inMinutes))
      }
    }),
  )
})

test('leave that is undone gives back all its minutes, whatever was overdrawn, expired or undone before', () => {
  const dayKey = fc
    .record({ year: fc.integer({ min: 2020, max: 2023 }), month: fc.constantFrom('01', '05', '09') })
    .map(({ year, month }) => `${year}-${month}-10`)
  const leave = fc.record({ dayKey, undoneOn: dayKey, minutes, pot })
  const given = fc.array(fc.record({ minutes, extra: fc.constantFrom(0, 50) }), { minLength: 4, maxLength: 4 })
  fc.assert(
    fc.property(given, fc.record(terms), leave, fc.array(leave, { maxLength: 4 }), (all, changes, asked, others) => {
      function leftIfUndone(undoneOn: string) {
        const charges = [{ ...asked, undoneOn }, ...others]
          .sort((a, b) => compareDays(a.dayKey, b.dayKey))
          .map((each) => {
            const charge = { ...each, bookedOn: each.dayKey }
            const returned = [{ dayKey: each.undoneOn, minutes: each.minutes }]
            // Undone leave goes in as a net charge of 0, with its minutes under `returned`. If
            // `undoneOn` isn't after `dayKey`, the charge stands.
            return each.undoneOn > each.dayKey ? { ...charge, minutes: 0, returned } : charge
          })
        let [carried, left] = [NOTHING_CARRIED, 0]
        for (const [at, { minutes, extra }] of all.entries()) {
          const leaveYear = String(2020 + at)
          const year = spendYear(carried, {
            leaveYear,
            policy: { ...POLICY, ...changes },
            entitlement: { minutes, statutoryMinutes: Math.max(0, minutes - extra) },
            payouts: [],
            charges: charges.filter((charge) => charge.dayKey.startsWith(leaveYear)),
          })
          // Overwritten in each round, so the value of 2023, the last year, is the one returned.
          left = year.yearMinutes + (carriedPotOf(year, '2023-12-30')?.remainingMinutes ?? 0)
          carried = rollOver(year)
        }
        return left
      }
      expect(leftIfUndone('2023-12-30') - leftIfUndone('')).toBe(asked.minutes)
    }),
  )
})
