import { act, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { shortDate } from '../../../../shared/days.ts'
import { presenceSubLabel } from './presence-labels.ts'
import { useActiveStatus } from './use-active-status.ts'

const NOW = Date.UTC(2026, 2, 20)
const HOUR = 3_600_000

test.each([
  [-HOUR, 'Last seen just now'],
  [HOUR - 1, 'Last seen 59m ago'],
  [HOUR, 'Last seen 1h ago'],
  [48 * HOUR - 1, 'Last seen yesterday'],
  [48 * HOUR, 'Last seen 2d ago'],
  [168 * HOUR, `Last seen on ${shortDate(NOW - 168 * HOUR)}`],
])('someone who left %i ms ago: %s', (ago, label) => {
  expect(presenceSubLabel('offline', NOW - ago, false, NOW)).toBe(label)
})

test('only someone offline is "last seen", and only someone online is "on phone"', () => {
  expect(presenceSubLabel('online', NOW, true)).toBe('Online on phone')
  expect(presenceSubLabel('away', NOW, true)).toBe('Away')
  expect(presenceSubLabel('offline')).toBe('Offline')
})

test('a custom status leaves the screen when it ends', () => {
  vi.useFakeTimers({ now: NOW })
  onTestFinished(() => void vi.useRealTimers())
  const status = { text: 'Lunch', expiresAt: NOW + 90_000 }
  const { result } = renderHook(() => useActiveStatus(status))
  act(() => vi.advanceTimersByTime(60_000))
  expect(result.current).toBe(status)
  act(() => vi.advanceTimersByTime(30_000))
  expect(result.current).toBeUndefined()
})
