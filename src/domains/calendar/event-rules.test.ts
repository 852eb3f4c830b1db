import { expect, test } from 'vitest'
import type { EventRepeatRule } from '../../../shared/frames/index.ts'
import {
  allDayInstants,
  canJoinEvent,
  canResetToSchedule,
  clearCalendarFocus,
  eventCountdown,
  focusCalendarRequest,
  isEditableSeries,
  ownWorkFirstLines,
  peekCalendarFocus,
  repeatRuleLabel,
} from './index.ts'
import { eventOf } from './test-events.ts'

const RULE: EventRepeatRule = { freq: 'weekly', daysOfWeek: 0b1011, startMinute: 540, durationSec: 60, zone: 'UTC' }

test.each([
  ['02', '02', 'Today'],
  ['02', '06', 'Until Fri, Mar 6'],
  ['01', '01', 'Ended'],
  ['03', '03', 'Starts tomorrow'],
  ['08', '08', 'Starts in 6d'],
  ['09', '09', 'Starts on Mon, Mar 9'],
])('on 2 March, all day from the %s to the %s reads "%s"', (from, to, text) => {
  const [startDay, endDay] = [`2026-03-${from}`, `2026-03-${to}`]
  const event = { allDay: true, startDay, endDay, ...allDayInstants(startDay, endDay) }
  expect(eventCountdown(event, new Date(2026, 2, 2, 23).getTime())).toBe(text)
})

test('a call is open a quarter of an hour around an event of at most a day', () => {
  const day = { startsAt: 0, endsAt: 86_400_000 }
  expect([-900_001, -900_000, 87_300_000, 87_300_001].map((now) => canJoinEvent(day, now))).toEqual([
    false,
    true,
    true,
    false,
  ])
  expect(canJoinEvent({ ...day, endsAt: day.endsAt + 1 }, 0)).toBe(false)
})

test.each<[Partial<EventRepeatRule>, string | undefined, boolean]>([
  [{}, 'Repeats weekly on Mon, Wed, Sun', true],
  [{ freq: 'every-n-weeks', intervalWeeks: 2 }, 'Repeats every 2 weeks on Mon, Wed, Sun', true],
  [{ zone: 'Mars/Olympus' }, 'Repeats weekly on Mon, Wed, Sun', false],
  [{ intervalWeeks: 2 }, undefined, false],
  [{ freq: 'monthly' }, undefined, false],
  [{ daysOfWeek: 0 }, undefined, false],
])('the rule %j', (fields, label, editable) => {
  const repeat = { ...RULE, ...fields }
  expect([repeatRuleLabel(repeat), isEditableSeries(eventOf('e', { seriesId: 's', repeat }))]).toEqual([
    label,
    editable,
  ])
})

test('a sitting can go back only to a day on which its series meets', () => {
  const can = (seriesSlot: string) =>
    canResetToSchedule(eventOf('e', { detached: true, seriesId: 's', repeat: RULE, seriesSlot }))
  expect(['20260302', '20260303', '20260600', 'soon'].map(can)).toEqual([true, false, false, false])
})

test('a day without work says so only when nothing else is to be said', () => {
  const lines = (holiday?: string, hours?: []) =>
    ownWorkFirstLines('2026-03-02', { typeName: String, holidayOf: () => holiday, hours })
  expect([lines(), lines(undefined, []), lines('Easter', [])]).toEqual([
    [],
    ['You don’t work this day.'],
    ['Public holiday: Easter'],
  ])
})

test('taking an older ask leaves the newer one', () => {
  focusCalendarRequest('yard', 'old')
  focusCalendarRequest('yard', 'new')
  clearCalendarFocus('yard', 'old')
  expect(peekCalendarFocus('yard')).toBe('new')
})
