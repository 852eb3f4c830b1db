/*
 * Sends company time frames as JSON text through `parseFrame` and checks what is left when values
 * are unreadable, unknown or missing. The table's cases pair the fields sent with the part
 * expected back, where bad items drop out or fall back to a default. The last test covers a frame
 * that is refused whole, as null.
 */
import { expect, test, vi } from 'vitest'
import { blocks, contract } from '../time/test-blocks.ts'
import { parseFrame } from './index.ts'
import type { TIME_FRAMES } from './time.ts'

const DAYS = { fromDay: '2026-03-02', toDay: '2026-03-06' }
const HOME = { ...DAYS, part: 'am', location: { kind: 'home' } }
const CHANGE = { dayKey: '2026-03-02', from: blocks('9-17'), to: [] }
/**
 * Names no `requestedBy`, so the reader has to fill it in from `userId`.
 */
const HOURS = { id: 'r', userId: 'ada', createdAt: 1, state: 'escalated' }

/**
 * `fields` is spread last, so a case can override the shared company, member and days.
 */
const read = (type: keyof typeof TIME_FRAMES, fields: object) =>
  parseFrame(JSON.stringify({ type, communityId: 'c', userId: 'ada', ...DAYS, ...fields }))

// In the second case 2026-02-30 is no calendar day, so one of two changes fails and `wholeListOf`
// rejects both, which `orElse` turns into an empty list.
test.each<[string, keyof typeof TIME_FRAMES, object, object]>([
  [
    'a contract with an unreadable block is left out, not shortened',
    'member-schedules',
    {
      schedules: [
        { ...contract(), blocks: [[{ startMinute: '9' }]] },
        { ...contract(), id: 'b', mode: 'shifts' },
      ],
    },
    { schedules: [contract({ id: 'b' })] },
  ],
  [
    'a request with an unreadable day shows no changes at all, and keeps a state that is new',
    'schedule-requests',
    { scope: 'all', requests: [{ ...HOURS, changes: [CHANGE, { ...CHANGE, dayKey: '2026-02-30' }] }] },
    { scope: 'mine', requests: [{ ...HOURS, requestedBy: 'ada', changes: [] }] },
  ],
  [
    'marks of an unknown kind or part, or away without a place, are left out',
    'work-location-update',
    {
      spans: [
        HOME,
        { ...HOME, part: 'night' },
        { ...HOME, location: { kind: 'boat' } },
        { ...HOME, location: { kind: 'away' } },
      ],
    },
    { spans: [HOME] },
  ],
  [
    'a deficit keeps its sign, and no entitlement stays null',
    'leave-balance',
    {
      leaveYear: '2026',
      usedMinutes: 60,
      pots: { year: { remainingMinutes: -60 }, carried: { inMinutes: -5, remainingMinutes: -5 } },
    },
    {
      entitlementMinutes: null,
      pots: { year: { remainingMinutes: -60 }, carried: { inMinutes: -5, remainingMinutes: -5 } },
    },
  ],
  [
    'a rule of an unknown kind is left out, and one of an unknown source is the company’s',
    'holiday-calendars',
    {
      days: [],
      calendars: [
        {
          id: 'a',
          name: 'A',
          rules: [
            { id: '1', name: 'Moon', recurrence: { kind: 'constructor' } },
            { id: '2', name: 'Outing', source: 'imported', recurrence: { kind: 'nth', month: 5, weekday: 5, n: -1 } },
          ],
        },
      ],
    },
    { defaultCalendarId: null, calendars: [{ rules: [{ id: '2', source: 'company', recurrence: { n: -1 } }] }] },
  ],
])('%s', (_, type, fields, sound) => {
  // Extra keys are ignored but arrays must match in length, so `spans: [HOME]` also proves that
  // the other three marks are gone.
  expect(read(type, fields)).toMatchObject(sound)
})

test('a payroll with an unreadable row is no payroll', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const payroll = (rows: unknown[]) => read('leave-payroll', { leaveYear: '2026', types: [], rows })
  // No rows is a sound payroll, which shows that the null below comes from the row and not from
  // the other fields.
  expect(payroll([])).not.toBeNull()
  expect(payroll([{ userId: 'ada' }])).toBeNull()
})
