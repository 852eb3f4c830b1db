/*
 * Checks in a real browser that message times already on screen are redrawn after the device's
 * time zone changes.
 */
import { act, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { playDomains } from '../../app/test-domains.tsx'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { createStore } from '../../ground/state/store.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
import { TestThread, type TestThreadState } from './test-thread.tsx'

const travelTo = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId })

// The zone override and the fake clock outlast a test, so both are undone even when it fails.
afterEach(async () => {
  vi.useRealTimers()
  await travelTo('')
})

test('an open thread follows the device into another time zone', async () => {
  await travelTo('Europe/Amsterdam')
  // Only intervals and the date are faked; timeouts stay real, so waiting code still proceeds.
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 2, 12), toFake: ['setInterval', 'clearInterval', 'Date'] })
  const state = createStore<TestThreadState>({ messages: [messageAt(Date.UTC(2026, 2, 2, 9))] })
  const { wrapper: Domains } = playDomains()
  await drawPage(
    <Domains>
      <TestThread state={state} />
    </Domains>,
  )
  // 09:00 UTC in early March is 10:00 in Amsterdam and 09:00 in London.
  screen.getByText('10:00')
  await travelTo('Europe/London')
  // Time must pass for the thread to notice the change, and `act` applies the redraw before the
  // check.
  act(() => vi.advanceTimersByTime(30_000))
  expect([screen.queryByText('10:00'), screen.queryAllByText('09:00').length]).toEqual([null, 1])
})
