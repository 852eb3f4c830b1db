import { expect, test } from 'vitest'
import type { LeaveRequestRecord, WorkLocationSpan } from '../../../../shared/frames/index.ts'
import { deviceTimeZone } from '../../../../shared/time/zones.ts'
import { eventOf } from '../test-events.ts'
import {
  allDayItems,
  eventItems,
  eventsByDay,
  hoursBands,
  layoutTimed,
  outPhrase,
  packSpans,
  placeWork,
  stepAnchor,
  viewDays,
  wallMinutes,
  workItemsOf,
} from './index.ts'

const ON = { hours: true, timeOff: true, events: true, out: true, holidays: true, work: true }

/** 2 March 2026 is a Monday. */
const march = (day: number) => `2026-03-${String(day).padStart(2, '0')}`
const range = (from: number, to: number) => ({ fromDay: march(from), toDay: march(to) })
const WEEK = viewDays('week', march(4))

test.each([
  ['day', '2026-03-29', '2026-03-29', 1, '2026-03-30'],
  ['week', '2026-03-29', '2026-03-23', 7, '2026-04-05'],
  ['team', '2026-03-04', '2026-03-02', 14, '2026-03-11'],
  ['month', '2026-01-31', '2025-12-29', 42, '2026-02-28'],
  ['year', '2028-02-29', '2028-01-01', 366, '2029-02-28'],
  ['schedule', '2026-03-04', '2026-03-04', 30, '2026-04-03'],
] as const)('the %s view around %s', (view, anchor, first, length, next) => {
  const days = viewDays(view, anchor)
  expect([days[0], days.length, stepAnchor(view, anchor, 1)]).toEqual([first, length, next])
})

test('bars take the lowest free lane, longest first, and those beyond the limit are counted', () => {
  const bars = { b: range(2, 4), long: range(1, 6), a: range(2, 4), touching: range(6, 9), backwards: range(5, 3) }
  const items = Object.entries(bars).map(([id, days]) => ({ id, ...days }))
  const { placed, lanes, hidden } = packSpans(items, WEEK, 2)
  expect(placed).toMatchObject([
    { item: { id: 'long' }, lane: 0, col: 0, span: 5, clippedStart: true },
    { item: { id: 'a' }, lane: 1 },
    { item: { id: 'b' }, lane: 2 },
    { item: { id: 'touching' }, lane: 1, col: 4, span: 3, clippedEnd: true },
  ])
  expect([lanes, hidden]).toEqual([2, [1, 1, 1, 0, 0, 0, 0]])
})

/** From and to, in minutes after the midnight of 2 March. */
function timed(...spans: (readonly [number, number])[]) {
  const at = (minute: number) => new Date(2026, 2, 2, 0, minute).getTime()
  return eventItems(
    spans.map(([from, to], id) => eventOf(`${id}`, { startsAt: at(from), endsAt: at(to) })),
    ON,
  )
}

test.each([
  [
    'a freed column is used again',
    [
      [540, 720],
      [570, 600],
      [630, 660],
    ],
    '0:0/2 1:1/2 2:1/2',
  ],
  [
    'events that only touch have the whole width',
    [
      [540, 600],
      [600, 660],
    ],
    '0:0/1 1:0/1',
  ],
  [
    'a short event takes 20 minutes',
    [
      [600, 605],
      [610, 660],
    ],
    '0:0/2 1:1/2',
  ],
  [
    'the longer of two comes first',
    [
      [600, 630],
      [600, 660],
    ],
    '1:0/2 0:1/2',
  ],
  ['an event without a length is left out', [[600, 600]], ''],
] as const)('%s', (_name, spans, expected) => {
  const placed = layoutTimed(timed(...spans), WEEK)
  expect(placed.map(({ item, col, cols }) => `${item.id}:${col}/${cols}`).join(' ')).toBe(expected)
})

test('an event over midnight is on both days, and one until midnight is not', () => {
  const items = timed([1380, 1500], [1400, 1440])
  expect(layoutTimed(items, WEEK)).toMatchObject([
    { dayKey: march(2), top: 1380, height: 60, continuesAfter: true },
    { dayKey: march(2), top: 1400, continuesAfter: false },
    { dayKey: march(3), top: 0, height: 60, continuesBefore: true },
  ])
  expect([...eventsByDay(items).values()].map((day) => day.length)).toEqual([2, 1])
})

const tuesdayBands = (zone: string, startMinute: number) =>
  WEEK.flatMap((shown) =>
    hoursBands(
      shown,
      (day) => (day === march(3) ? [{ startMinute, minutes: 480 }] : []),
      () => zone,
    ),
  )

test('the end of a night shift is drawn on the next day, and still belongs to its own', () => {
  expect(tuesdayBands(deviceTimeZone(), 1320)).toMatchObject([
    { top: 1320, height: 120, scheduleDay: march(3) },
    { top: 0, height: 360, scheduleDay: march(3) },
  ])
})

test('hours in another zone are drawn on this clock, and those in an unknown zone not at all', () => {
  expect(tuesdayBands('Asia/Tokyo', 540)[0]?.top).toBe(wallMinutes(Date.UTC(2026, 2, 3, 0)))
  expect(tuesdayBands('Mars/Olympus', 540)).toEqual([])
})

test('a colleague’s absence names the date of a time that falls on another day here', () => {
  const at = (hour: number) => new Date(2026, 2, 3, hour).getTime()
  const phrase = (from: number, to?: number) =>
    outPhrase({ ...range(3, 3), startTs: at(from), endTs: to === undefined ? to : at(to) })
  expect([phrase(9, 12), phrase(-4, -1), phrase(-1, 2), phrase(-4)]).toEqual([
    'away 09:00–12:00',
    'away Mar 2 20:00–23:00',
    'away Mar 2 23:00–Mar 3 02:00',
    'away from Mar 2 20:00',
  ])
})

test('a whole-day mark is one piece, and a half-day mark one for each day', () => {
  const pieces = (part: WorkLocationSpan['part']) =>
    placeWork(workItemsOf('me', [{ ...range(1, 4), part, location: { kind: 'home' } }], []), WEEK)
  expect(pieces('day')).toMatchObject([{ col: 1, span: 6, day: march(2), clippedStart: true }])
  expect(pieces('pm').map(({ col, span }) => [col, span])).toEqual([
    [2, 1],
    [4, 1],
    [6, 1],
  ])
})

test('only approved and pending leave has a bar, and a colleague’s absence never tells why', () => {
  const request = (state: string): LeaveRequestRecord => ({
    ...{ id: state, state, userId: 'teun', requestedBy: 'teun', typeId: 'holiday', ...range(2, 2) },
    ...{ span: { startMinute: 540, endMinute: 720 }, minutes: 180, days: [], createdAt: 0 },
  })
  const source = {
    holidays: [],
    mine: ['approved', 'declined', 'reversed', 'newer'].map(request),
    out: [{ id: 'out', userId: 'teun', ...range(3, 3) }],
    pending: [request('pending')],
    typeName: () => 'Holiday',
    nameOf: () => 'Teun',
  }
  const labels = (layers: typeof ON) => allDayItems(source, layers).map(({ label }) => label)
  expect(labels(ON)).toEqual(['Holiday · 09:00–12:00', 'Teun · away', 'Teun · Holiday 09:00–12:00?'])
  expect(labels({ ...ON, out: false })).toHaveLength(1)
})
