import { expect, test } from 'vitest'
import type { PayrollRow } from '../../../../shared/frames/index.ts'
import { csvCell, fileSlug, hoursCell } from './csv.ts'
import { payrollCsv, payrollPerson, statementCsv, statementCsvLines } from './exports.ts'

test.each([
  ['=SUM(A1)', `"'=SUM(A1)"`],
  ['\t+1', `"'\t+1"`],
  ['a;b\r\n\nc', '"a,b c"'],
  ['Jo "J" Müller', '"Jo ""J"" Müller"'],
])('the text %j is one harmless cell', (text, cell) => expect(csvCell(text)).toBe(cell))

test('hours have two decimals and keep their minus', () =>
  expect([1, 90, -30, 0, null, Number.NaN].map(hoursCell)).toEqual(['0.02', '1.50', '-0.50', '0.00', '', '']))

test.each([
  ['Müller & Café Nord!', 'Muller-Cafe-Nord'],
  ['../../etc', 'etc'],
  ['工房', 'export'],
  ['x'.repeat(60), 'x'.repeat(40)],
])('the name %s gives the file name part %s', (name, slug) => expect(fileSlug(name)).toBe(slug))

test('the payroll file has a column for each used type, and a line for everyone, by name and handle', () => {
  const row = (userId: string, fields: Partial<PayrollRow>): PayrollRow => ({
    ...{ userId, entitlementMinutes: 600, carriedInMinutes: 0, takenMinutes: 0, byType: [] },
    ...{ paidOutMinutes: 0, expiredMinutes: 0, remainingMinutes: 600, ...fields },
  })
  const rows = [
    row('gone', { entitlementMinutes: null, remainingMinutes: null, byType: [{ typeId: 'lost', minutes: 60 }] }),
    row('2', { takenMinutes: 690, remainingMinutes: -90, byType: [{ typeId: 'v', minutes: 690 }] }),
    row('1', { byType: [{ typeId: 'u', minutes: 30 }] }),
  ]
  const types = [
    { id: 'v', name: 'Vacation', deductsFromBalance: true },
    { id: 'n', name: 'Never used', deductsFromBalance: true },
    { id: 'u', name: 'Unpaid', deductsFromBalance: false },
  ]
  const personOf = (userId: string) =>
    payrollPerson(userId === 'gone' ? undefined : { userId, displayName: 'Ann', discriminator: userId })
  expect(payrollCsv('2026', rows, types, personOf).split('\r\n')).toEqual([
    '\ufeff"Name","Handle","Leave year","Entitlement (h)","Carried in (h)","Taken from balance (h)","Unpaid (not from balance) (h)","Vacation (h)","Unknown type (not from balance) (h)","Paid out (h)","Expired (h)","Remaining (h)"',
    '"Ann","Ann#1","2026",10.00,0.00,0.00,0.50,0.00,0.00,0.00,0.00,10.00',
    '"Ann","Ann#2","2026",10.00,0.00,11.50,0.00,11.50,0.00,0.00,0.00,-1.50',
    '"Unknown member","Unknown member","2026",,0.00,0.00,0.00,0.00,1.00,0.00,0.00,',
    '',
  ])
})

test('a statement tells how the year was made up and spent', () => {
  const carried = { inMinutes: 900, cappedMinutes: 60, takenMinutes: 120, remainingMinutes: 0 }
  const lines = statementCsvLines(
    {
      ...{ entitlementMinutes: 6000, usedMinutes: 120, remainingMinutes: 6000 },
      pots: {
        year: { entitlementMinutes: 6000, statutoryMinutes: 4800, remainingMinutes: 6000 },
        carried: { ...carried, expiresOn: '2026-07-01', expiredMinutes: 540 },
      },
      payouts: [
        { id: 'b', dayKey: '2026-03-01', minutes: 120 },
        { id: 'a', dayKey: '2026-02-01', minutes: 60 },
      ],
      entries: [120, 60, -60].map((minutes, at) => ({
        typeId: at ? 'Undone' : 'Vacation',
        deducts: true,
        minutes,
        kind: '',
      })),
    },
    '2026',
    (typeId) => typeId,
  )
  const file = statementCsv('2026', { name: 'Ann', handle: 'Ann#1' }, lines)
  expect(file.replaceAll('"Ann","Ann#1","2026",', '').trim().split('\r\n').slice(1)).toEqual([
    '"Entitlement",,100.00',
    '"Of which statutory",,80.00',
    '"Of which extra",,20.00',
    '"Left over from 2025",,15.00',
    '"Over the carry-over cap (did not carry)",,1.00',
    '"Taken from carried hours",,2.00',
    '"Paid out from carried hours","2026-02-01",1.00',
    '"Paid out from carried hours","2026-03-01",2.00',
    '"Carried hours expired","2026-07-01",9.00',
    '"Vacation",,2.00',
    '"Taken from balance",,2.00',
    '"Remaining",,100.00',
  ])
})
