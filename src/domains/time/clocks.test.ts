/*
 * Runs the time hooks on fake timers from one fixed instant, so that each tick can be checked to
 * the millisecond. `pass` moves the timers inside `act`, which lets React apply the state changes
 * before the next expectation. Real timers come back after each test.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { DAY_MS, MINUTE_MS } from '../../../shared/days.ts'
import { useQuarterHourNow, useWorkingHoursNow } from './clocks.ts'
import { useWorkLocationRead, type WorkLocationRead } from './work-locations/read.ts'
import { useWorkToday } from './work-today.ts'

vi.mock('./work-locations/read.ts')

/**
 * Ten milliseconds before 15:00 UTC, which is both a quarter hour and midnight in Tokyo.
 */
const START = Date.UTC(2026, 2, 2, 14, 59, 59, 990)
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

beforeEach(() => void vi.useFakeTimers({ now: START }))
afterEach(() => void vi.useRealTimers())

test('a change beyond the longest timer is reached, and not early', () => {
  const hours = [undefined, { working: true, transitions: [{ at: START + 40 * DAY_MS, working: false }] }]
  const { result } = renderHook(() => useWorkingHoursNow(hours))
  pass(40 * DAY_MS - 1)
  expect(result.current).toBeLessThan(START + 40 * DAY_MS)
  pass(1)
  expect(result.current).toBe(START + 40 * DAY_MS)
  // The only transition is behind `now`, so no timer is armed again.
  expect(vi.getTimerCount()).toBe(0)
})

test('the quarter-hour clock ticks just after each quarter, and only while active', () => {
  const { result, rerender } = renderHook(useQuarterHourNow, { initialProps: true })
  pass(59)
  expect(result.current).toBe(START)
  // The first tick is due after 60 ms, 10 to the quarter and 50 past it; the next comes 15 minutes
  // later.
  pass(1 + 15 * MINUTE_MS)
  expect(result.current).toBe(Date.UTC(2026, 2, 2, 15, 15, 0, 50))
  rerender(false)
  expect(vi.getTimerCount()).toBe(0)
})

test('a member’s work location goes by the day and hour of their own zone', () => {
  const read: Partial<WorkLocationRead> = {
    enabled: true,
    offices: [],
    covers: (day) => day === '2026-03-02',
    dayOf: () => ({ day: null, am: { kind: 'home' }, pm: { kind: 'office' } }),
  }
  vi.mocked(useWorkLocationRead, { partial: true }).mockReturnValue(read)
  const { result } = renderHook(() => useWorkToday(communityOf('yard')))
  const kinds = () => ['America/New_York', 'Asia/Tokyo'].map((zone) => result.current.markOf('ada', zone)?.kind)
  expect(kinds()).toEqual(['home', 'office'])
  // Tokyo is now at 00:00 on 3 March, a day that `covers` refuses, while New York is still in the
  // morning of the 2nd.
  pass(60)
  expect(kinds()).toEqual(['home', undefined])
})
