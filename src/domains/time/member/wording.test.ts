/*
 * Pins the exact wording and sums that members read about their leave: the status of a request,
 * the price of a draft, a moved end of a time range and the yearly statement. The cases run
 * against fixed records and a fixed clock, so the expected texts can name days and hours outright.
 * The price table and the statement share one balance, and changing a number in it changes the
 * expected texts of both.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../../../shared/days.ts'
import type { LeaveBalanceRecord, LeavePots, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { contract } from '../../../../shared/time/test-blocks.ts'
import { leaveOf } from '../test-company.ts'
import { withEndMoved } from './ask-draft.ts'
import { askPreview, type ShownBalance } from './ask-preview.ts'
import { describeLeaveRequest } from './request-status.ts'
import { statementPairs } from './statement.ts'

/**
 * Months count from 0, so this is 20 March 2026. Noon local time leaves room on both sides: going
 * back 13 or 14 times `DAY_MS` still lands on the intended day when the clocks change in between.
 */
const NOW = new Date(2026, 2, 20, 12).getTime()
const CONTEXT = {
  viewerId: 'ann',
  ownerId: 'olga',
  managerId: null,
  now: NOW,
  // Upper case shows that a name was looked up: an id printed raw would read "bob" instead of
  // "BOB".
  nameOf: (id: string) => id.toUpperCase(),
}
const DECIDED = { decidedBy: 'bob', decidedAt: NOW }
/**
 * Two days of 480 minutes, 960 in all, which is the "16h returned" below. The reversed request of
 * 2400 minutes gives back only the rest: 2400 − 960 = 1440, or 24h.
 */
const SICK = ['2026-03-09', '2026-03-10'].map((dayKey) => ({ dayKey, minutes: 480 }))

// The second column is whether the type deducts now. It decides the 14-day rule: at 14 days an
// undefined value still gives "overdue", while `false` leaves the request "pending" with no word
// on the law. A `deducts` on the request itself wins over it, as the row with the sick days shows.
test.each<[Partial<LeaveRequestRecord>, boolean | undefined, string, string]>([
  [
    { createdAt: NOW - 13 * DAY_MS },
    true,
    'pending',
    'Waiting for a decision · asked 13 days ago · counts as granted on Mar 21 if nobody answers',
  ],
  [
    { createdAt: NOW - 14 * DAY_MS },
    undefined,
    'overdue',
    'Waiting for a decision · asked 14 days ago · 14 days without an answer — under Dutch law it now counts as granted',
  ],
  [{ createdAt: NOW - 14 * DAY_MS }, false, 'pending', 'Waiting for a decision · asked 14 days ago'],
  [{ state: 'approved', decidedBy: 'ann' }, false, 'approved', 'Approved · 8h, not taken from your balance'],
  // The type stopped deducting after the approval.
  [
    { state: 'approved', ...DECIDED, deducts: true, sickRefunded: SICK },
    false,
    'approved',
    'Approved by BOB on Mar 20 · 8h taken from your balance · sick Mon, Mar 9 – Tue, Mar 10 while on leave · 16h returned',
  ],
  [
    { state: 'reversed', ...DECIDED, decisionNote: 'Sorry' },
    true,
    'muted',
    'Undone by BOB on Mar 20 — “Sorry” · 8h returned',
  ],
  [
    { state: 'cancelled', ...DECIDED, cancelledAt: NOW },
    true,
    'muted',
    'You cancelled this on Mar 20 · approved by BOB · 8h returned',
  ],
  [
    { state: 'reversed', ...DECIDED, minutes: 2400, sickRefunded: SICK },
    true,
    'muted',
    'Undone by BOB on Mar 20 · 24h returned',
  ],
  [{ state: 'cancelled' }, true, 'muted', 'You withdrew this'],
  [{ state: 'archived' }, true, 'unknown', 'This request is in a state this version of Palvorin can’t read yet.'],
])('the status of request %#', (fields, deducts, tone, text) => {
  const status = describeLeaveRequest(leaveOf('r', fields), { ...CONTEXT, deducts })
  expect([status.tone, status.parts.map((part) => part.text).join('')]).toEqual([tone, text])
})

/**
 * The carried pot adds up: 300 came in, 60 fell to the cap, none were taken, so 240 remain. With
 * the year's 1200 that makes the 1440 remaining in `BALANCE`.
 */
const POTS: LeavePots = {
  year: { entitlementMinutes: 1200, remainingMinutes: 1200 },
  carried: {
    inMinutes: 300,
    cappedMinutes: 60,
    takenMinutes: 0,
    remainingMinutes: 240,
    expiresOn: '2026-04-01',
    atRiskMinutes: 240,
  },
}
const BALANCE: LeaveBalanceRecord = { entitlementMinutes: 1200, usedMinutes: 0, remainingMinutes: 1440, pots: POTS }
const SHOWN: ShownBalance = {
  year: '2026',
  balance: BALANCE,
  pots: POTS,
  carryOn: true,
  scheduleToday: contract(),
  todayKey: '2026-03-02',
  pricingTo: '2027-02-01',
}

// Of 1440 minutes, a cost of 600 leaves 840, or 14h. Carried first takes 240 from that pot and 360
// from the year. On the expiry day itself the carried hours no longer pay, so 1440 against 1200 is
// 240 too much, "4h over". The last row ends a day after `pricingTo` and gets a reason instead of
// a price.
test.each([
  ['2026-03-31', '2026-03-31', 'carried', 600, 'This uses 10h|14h left|4h from carried hours · 6h from 2026’s hours'],
  ['2026-03-31', '2026-03-31', 'year', 600, 'This uses 10h|14h left|10h from 2026’s hours'],
  [
    '2026-04-01',
    '2026-04-03',
    'carried',
    1440,
    'This uses 24h|4h over|Your carried hours expire on 1 April, so this comes from 2026’s hours.',
  ],
  [
    '2026-12-31',
    '2027-01-04',
    'carried',
    960,
    'This uses 16h — charged to 2026 and 2027’s leave, each year for its own days.',
  ],
  ['2027-01-04', '2027-01-04', 'carried', 9600, 'This uses 160h, charged to 2027’s leave.'],
  [
    '2027-02-01',
    '2027-02-02',
    'carried',
    undefined,
    'That reaches past Mon, Feb 1, 2027, the last day this can be priced here.',
  ],
] as const)('the price of %s to %s, %s hours first', (fromDay, toDay, pot, cost, text) => {
  // Headline, remainder and notes are joined by a bar, so one text checks their order as well.
  // `over` is read from that same text and needs no column.
  const { big, after, notes, over } = askPreview(SHOWN, { span: { fromDay, toDay }, type: undefined, pot, cost })
  expect([big.map((part) => part.text).join(''), ...(after ? [after.text] : []), ...notes].join('|')).toBe(text)
  expect(over).toBe(text.includes('h over'))
})

// The other end stays unless the range would turn empty or backwards; then it moves along and
// keeps the 240 minutes. Start at 780 gives 780–1020, and start at 1380 would end at 1620 but
// stops at 1440. An end at 60 stops its start at 0.
test.each([
  ['start', 600, [600, 780]],
  ['start', 780, [780, 1020]],
  ['start', 1380, [1380, 1440]],
  ['end', 480, [240, 480]],
  ['end', 60, [0, 60]],
] as const)('moving the %s of 09:00–13:00 to minute %i', (end, minute, [startMinute, endMinute]) => {
  expect(withEndMoved({ startMinute: 540, endMinute: 780 }, end, minute)).toEqual({ startMinute, endMinute })
})

test('a statement sums the ledger by type, and leaves out what was given back', () => {
  const entry = (typeId: string, minutes: number, kind = 'leave') => ({
    typeId,
    minutes,
    kind,
    deducts: typeId !== 'Unpaid',
  })
  // Holiday comes to 960 − 120 − 480 = 360 minutes, the 6h below, with both corrections named.
  // Study sums to 0 and gets no line. Unpaid doesn't deduct, so its 8h are marked as outside the
  // balance.
  const entries = [
    entry('Holiday', 960),
    entry('Holiday', -120, 'reprice'),
    entry('Holiday', -480, 'sickRefund'),
    entry('Study', 60),
    entry('Study', -60),
    entry('Unpaid', 480),
  ]
  const payouts = [{ id: 'p', dayKey: '2027-01-04', minutes: 60 }]
  const pairs = statementPairs({ ...BALANCE, entries, payouts }, '2026', (id) => id)
  expect(pairs.map(({ term, value }) => `${term}: ${value}`)).toEqual([
    'Left over from 2025: 5h',
    'Over the carry-over cap — didn’t carry: 1h',
    'Paid out from carried hours, Mon, Jan 4, 2027: 1h',
    'Holiday: 6h (incl. −2h after a contract change) (incl. −8h for sick days)',
    'Unpaid (not from your balance): 8h',
  ])
})
