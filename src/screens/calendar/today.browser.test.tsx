/*
 * Checks in a real browser that "Today" scrolls a schedule back to its first listed day when today
 * itself has no entry. The calendar is fed through the played domains, put in a box 320 pixels
 * high, and then scrolled away and back.
 */
import '../../ground/design/index.css'
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { DAY_MS } from '../../../shared/days.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { eventOf } from '../../domains/calendar/test-events.ts'
import { ConfirmProvider, ToastProvider } from '../../ground/ui/feedback/index.ts'
import { MyCalendarPage } from './mine/MyCalendarPage.tsx'

const NOON = Date.UTC(2026, 2, 18, 12)

// Only Date is faked. The setTimeout in press has to run for real, or its promise would never
// resolve.
beforeEach(() => void vi.useFakeTimers({ now: NOON, toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

async function press(name: string) {
  await act(async () => {
    screen.getByText(name).click()
    await new Promise((drawn) => setTimeout(drawn, 100))
  })
}

/** In a low window, with somebody else's events on the days from the 20th on. */
async function open(view: string) {
  const { hear, wrapper } = playDomains()
  // Halving the index puts two events on each day: 0 and 1 fall on March 20, and 18 and 19 on
  // March 29.
  const events = Array.from({ length: 20 }, (_, at) =>
    eventOf(`Event ${at}`, { startsAt: NOON + (2 + (at >> 1)) * DAY_MS, createdBy: 'bea' }),
  )
  hear(
    { type: 'community-list', communities: [communityOf('yard')] },
    { type: 'community-events', communityId: 'yard', events },
  )
  render(
    <ToastProvider>
      <ConfirmProvider>
        <div style={{ display: 'flex', height: 320 }}>
          <MyCalendarPage self={{ id: 'me', username: 'Me#0001', displayName: 'Me' }} />
        </div>
      </ConfirmProvider>
    </ToastProvider>,
    { wrapper },
  )
  await press(view)
}

function isInSight(element: HTMLElement) {
  // A hit test at the element's centre also notices when a scroll container clips it. Outside the
  // viewport elementFromPoint gives null, and contains(null) is false.
  const { left, top, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
}

test('"Today" leads back to the start of a schedule that holds nothing for today', async () => {
  await open('Schedule')
  const next = screen.getByRole('heading', { name: /Mar 20/ })
  screen.getByText('Event 19').scrollIntoView()
  expect(isInSight(next)).toBe(false)
  await press('Today')
  expect(isInSight(next)).toBe(true)
})
