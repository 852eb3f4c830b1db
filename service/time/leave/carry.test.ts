import fc from 'fast-check'
import { expect, test } from 'vitest'
import { DEFAULT_LEAVE_CARRY_POLICY as POLICY } from '../../../shared/time/leave/carry-policy.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { carriedPotOf, NOTHING_CARRIED, rollOver, spendYear } from './carry.ts'

const yearWith = (taken: number, statutoryMinutes?: number) =>
  spendYear(NOTHING_CARRIED, {
    leaveYear: '2025',
    entitlement: { minutes: 100, statutoryMinutes },
    payouts: [],
    charges: [{ dayKey: '2025-06-02', bookedOn: '2025-06-01', minutes: taken, pot: 'carried' }],
  })

test.each([
  ['a deficit carries', 130, {}, { inMinutes: -30, lots: [] }],
  ['or is forgiven', 130, { deficit: false }, { inMinutes: 0 }],
  ['the cap cuts', 30, { capMinutes: 50 }, { inMinutes: 70, cappedMinutes: 20, lots: [{ minutes: 50 }] }],
  ['nothing carries when it is off', 30, { enabled: false }, { inMinutes: 0, notCarriedMinutes: 70 }],
])('%s', (_, taken, policy, carried) =>
  expect(rollOver(yearWith(taken), { ...POLICY, ...policy })).toMatchObject(carried),
)

test('statutory hours are used first, and extra hours keep their own term over the years', () => {
  const carried = rollOver(yearWith(50, 80), { ...POLICY, expiryMonths: 6, extraExpiryMonths: 24 })
  expect(carried.lots).toMatchObject([
    { kind: 'statutory', minutes: 30, expiresOn: '2026-07-01' },
    { kind: 'extra', minutes: 20, expiresOn: '2028-01-01' },
  ])
  const next = rollOver(spendYear(carried, { leaveYear: '2026', payouts: [], charges: [] }), POLICY)
  expect(next.lots).toMatchObject([{ kind: 'extra', fromYear: '2025', minutes: 20, expiresOn: '2028-01-01' }])
})

test('leave that is given back once its hours have expired can be used again, whatever had paid for it and was taken since', () => {
  const returned = Array.from({ length: 6 }, () => ({ dayKey: '2027-05-03', minutes: 20 }))
  const booked = { dayKey: '2026-12-01', bookedOn: '2026-11-02', pot: 'carried' } as const
  const charges = [
    { ...booked, minutes: 0, returned },
    { ...booked, minutes: 20 },
  ]
  const figures = { leaveYear: '2026', entitlement: { minutes: 50 }, payouts: [], charges }
  const carried = rollOver(spendYear(rollOver(yearWith(0), POLICY), figures), { ...POLICY, expiryMonths: 3 })
  expect(carried.lots).toMatchObject([{ fromYear: '2026', minutes: 10 }])
  expect(sumOf(carried.late, ({ minutes }) => minutes)).toBe(120)
})

test('no minute is lost or made: what was given is taken, paid out, expired, capped or carried on', () => {
  const minutes = fc.nat(300)
  const spent = fc.array(
    fc.record({ month: fc.constantFrom('02', '09'), minutes, pot: fc.constantFrom('carried', 'year') }),
    { maxLength: 3 },
  )
  const amounts = { given: minutes, statutory: minutes, leave: spent, paid: spent, back: minutes }
  const years = fc.array(fc.record({ ...amounts, lateYears: fc.nat(2) }), { maxLength: 5 })
  const terms = fc.record({
    capMinutes: fc.option(minutes),
    expiryMonths: fc.constantFrom(null, 6, 12),
    extraExpiryMonths: fc.constantFrom(null, 24),
  })
  fc.assert(
    fc.property(years, terms, (all, policy) => {
      let [carried, left] = [NOTHING_CARRIED, 0]
      for (const [at, { given, statutory, leave, paid, back, lateYears }] of all.entries()) {
        const leaveYear = String(2020 + at)
        const dated = (rows: typeof leave) => rows.map((row) => ({ ...row, dayKey: `${leaveYear}-${row.month}-01` }))
        const returned = [{ dayKey: `${2020 + at + lateYears}-10-01`, minutes: back }]
        const charges = dated(leave).map((charge) => ({ ...charge, bookedOn: charge.dayKey, returned }))
        const entitlement = { minutes: given, statutoryMinutes: Math.min(given, statutory) }
        const year = spendYear(carried, { leaveYear, entitlement, charges, payouts: dated(paid) })
        carried = rollOver(year, { ...POLICY, ...policy })
        const expired = carriedPotOf(year, '2999-01-01')?.expiredMinutes ?? 0
        left += given - sumOf([...leave, ...paid], (row) => row.minutes) - expired - carried.cappedMinutes
        const handedOn = sumOf([...carried.lots, ...carried.late], (row) => row.minutes)
        expect(handedOn + Math.min(0, carried.inMinutes)).toBe(left)
      }
    }),
  )
})
