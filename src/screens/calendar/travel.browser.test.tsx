/*
 * Checks calendar times against a browser whose time zone is switched through the DevTools
 * protocol. One test moves the zone under a calendar that is already open; the other computes
 * labels and bands for a zone far from the device's own.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { eventRepeatLabel, hoursBands } from '../../domains/calendar/index.ts'
import { eventOf } from '../../domains/calendar/test-events.ts'
import { ConfirmProvider, ToastProvider } from '../../ground/ui/feedback/index.ts'
import { MyCalendarPage } from './mine/MyCalendarPage.tsx'

const travelTo = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId })

afterEach(async () => {
  vi.useRealTimers()
  await travelTo('')
})

test('an open calendar follows the device into another time zone', async () => {
  await travelTo('Europe/Amsterdam')
  // Timers are faked before the render, so that those the page starts can be moved on by hand
  // further down.
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 2, 7) })
  const { hear, wrapper } = playDomains()
  hear(
    { type: 'community-list', communities: [communityOf('yard')] },
    { type: 'community-events', communityId: 'yard', events: [eventOf('Sync', { startsAt: Date.UTC(2026, 2, 2, 9) })] },
  )
  render(
    <ToastProvider>
      <ConfirmProvider>
        <MyCalendarPage self={{ id: 'me', username: 'Me#0001', displayName: 'Me' }} />
      </ConfirmProvider>
    </ToastProvider>,
    { wrapper },
  )
  const shown = () => {
    const block = screen.getByRole('button', { name: /^Sync/ })
    return [block.style.top, block.title]
  }
  // Nine o'clock UTC is 10:00 in Amsterdam in early March, and 10 hours at 44 pixels make 440.
  // London is on UTC then, so the same event moves to 9 × 44 = 396.
  expect(shown()).toEqual(['440px', expect.stringContaining('10:00 – 11:00')])
  await travelTo('Europe/London')
  act(() => vi.advanceTimersByTime(30_000))
  expect(shown()).toEqual(['396px', expect.stringContaining('09:00 – 10:00')])
})

test('what repeats on another continent names the days it has here, and a night shift there is drawn to its end', async () => {
  await travelTo('Pacific/Auckland')
  // Minute 1320 is 22:00 on Monday, March 2 in Honolulu, which is 21:00 on Tuesday, March 3 in
  // Auckland.
  const repeat = { freq: 'weekly', daysOfWeek: 0b10, startMinute: 1320, durationSec: 3600, zone: 'Pacific/Honolulu' }
  const event = eventOf('Watch', { startsAt: Date.UTC(2026, 2, 3, 8), repeat })
  expect(eventRepeatLabel(event)).toBe('Repeats weekly on Tue')

  const shift = (day: string) => (day === '2026-03-02' ? [{ startMinute: 1320, minutes: 480 }] : [])
  const bandsOn = (day: string) => hoursBands(day, shift, () => repeat.zone).map(({ top, height }) => [top, height])
  // The eight-hour shift starts at minute 1260 here. It fills the 180 minutes left of March 3 and
  // the first 300 of March 4.
  expect(['2026-03-03', '2026-03-04'].map(bandsOn)).toEqual([[[1260, 180]], [[0, 300]]])
})
