/*
 * Checks working hours, leave and work locations at the moments where they change. Each moment is
 * passed in as a number, so nothing depends on the real clock or on the device's zone.
 */
import { expect, test } from 'vitest'
import { calendarDayLabel } from './calendar-days.ts'
import { workLocationNow, workPresenceLabel } from './work-location.ts'
import { absenceAt, memberLocalTime, nextAbsenceFlip, workingHoursAt, workingHoursDetail } from './working-hours.ts'

// At 99 no change has happened yet, so the initial value counts. At 200 two changes coincide and
// the later listed wins. The projection still holds at 300, its `until`, and is unknown from 301.
test.each([
  [99, false],
  [100, true],
  [200, false],
  [300, false],
  [301, null],
])('hours at %i are %s, whatever the order of their changes', (time, working) => {
  const transitions = [
    { at: 200, working: true },
    { at: 200, working: false },
    { at: 100, working: true },
  ]
  expect(workingHoursAt({ working: false, transitions, until: 300 }, time)).toBe(working)
})

// The change at 16:00 UTC is 17:00 in Amsterdam and 01:00 the next day in Tokyo, so only Tokyo
// names a date. An unknown zone is told in UTC.
test.each([
  ['Europe/Amsterdam', true, 'until 17:00'],
  ['Asia/Tokyo', false, `back at 01:00 on ${calendarDayLabel('2027-01-01', '2026-12-31')}`],
  ['Nowhere/Special', true, 'until 16:00'],
])('the next change is told on the clock of %s', (zone, working, detail) => {
  const transitions = [{ at: Date.UTC(2026, 11, 31, 16), working: !working }]
  expect(workingHoursDetail({ working, transitions, zone }, Date.UTC(2026, 11, 31, 9))).toBe(detail)
})

test('midnight is hour 0, and only a day of another year names its year', () => {
  expect(memberLocalTime('UTC', Date.UTC(2026, 2, 2, 0, 5))).toBe('00:05')
  expect(calendarDayLabel('2027-01-01', '2026-12-31')).toContain('2027')
  expect(calendarDayLabel('2027-01-01')).not.toContain('2027')
})

// At 10 the leave has begun and its end comes next; at 20 it is over and nothing follows.
test('an absence includes its start but not its end', () => {
  const absence = { startsAt: 10, endsAt: 20, lastDay: '1970-01-01' }
  const at = (time: number) => [absenceAt(absence, time), nextAbsenceFlip(absence, time)]
  expect([9, 10, 20].map(at)).toEqual([
    [false, 10],
    [true, 20],
    [false, null],
  ])
})

// The office list is empty, so the id "gone" finds no office and the general wording appears.
test('a work location changes at noon, unless the whole day has one', () => {
  const halves = { am: { kind: 'home' }, pm: { kind: 'office', officeId: 'gone' } } as const
  const labels = [
    workLocationNow(halves, 11),
    workLocationNow(halves, 12),
    workLocationNow({ ...halves, day: { kind: 'away', place: 'Oslo' } }, 11),
  ]
  expect(labels.map((location) => location && workPresenceLabel(location, []))).toEqual([
    'Working from home',
    'At the office',
    'In Oslo',
  ])
})
