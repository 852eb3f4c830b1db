/*
 * Plays the schedule of one's own calendar in a browser, to check where keys land after "Join" is
 * pressed. `pressJoin` draws the page with an event that began a minute ago, opens its card and
 * presses the button. Each test then types, and settles the pending join with the result it needs.
 */
import '../../ground/design/index.css'
import { act, render, screen } from '@testing-library/react'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { ALL_PERMS } from '../../../shared/permissions.ts'
import { playDomains } from '../../app/test-domains.tsx'
import type { EventsApi } from '../../domains/calendar/index.ts'
import { eventOf } from '../../domains/calendar/test-events.ts'
import { ConfirmProvider, ToastProvider } from '../../ground/ui/feedback/index.ts'
import { handOnFocus, onLostWords } from '../../ground/ui/overlay/index.ts'
import { MyCalendarPage } from './mine/MyCalendarPage.tsx'

beforeAll(handOnFocus)

type Result = Awaited<ReturnType<EventsApi['joinCommunityEvent']>>

/** In the schedule, with the event's card open. */
async function pressJoin() {
  // The join stays unanswered until `settle` resolves it, so a test can type while it is still
  // under way.
  const { promise, resolve } = Promise.withResolvers<Result>()
  const [join, tell] = [vi.fn(() => promise), vi.fn()]
  onTestFinished(onLostWords(tell))
  const { hear, takeSent, wrapper } = playDomains({ events: { joinCommunityEvent: join } })
  hear(
    { type: 'community-list', communities: [communityOf('yard', { myPerms: { community: ALL_PERMS, channels: {} } })] },
    { type: 'community-events', communityId: 'yard', events: [eventOf('Sync', { startsAt: Date.now() - 60_000 })] },
  )
  render(
    <ToastProvider>
      <ConfirmProvider>
        <MyCalendarPage self={{ id: 'me', username: 'Me#0001', displayName: 'Me' }} />
      </ConfirmProvider>
    </ToastProvider>,
    { wrapper },
  )
  // Around midnight the event stands in two days.
  for (const name of ['Schedule', 'Sync', 'Join']) await userEvent.click(screen.getAllByText(name)[0] ?? document.body)
  // Drops what the drawing and the three presses sent, so that a later `takeSent` shows only what
  // the test's own keys caused.
  takeSent()
  // Resolves inside `act`, so that React has applied the answer before the test goes on.
  return { join, tell, takeSent, settle: (result: Result) => act(async () => resolve(result)) }
}

test('words typed after "Join" turn no page and answer nothing, before the call opens and after', async () => {
  const { tell, takeSent, settle } = await pressJoin()
  await userEvent.keyboard('d')
  expect(tell).toHaveBeenCalledOnce()
  await settle({ ok: true })
  screen.getByRole('radio', { name: 'Going' }).focus() // as when the pressed button goes
  await userEvent.keyboard('w {Enter}')
  // Space and Enter reach the focused "Going" and could answer the event: nothing may have been
  // sent.
  expect(takeSent()).toEqual([])
  expect(screen.getByRole('radio', { name: /^Schedule/, checked: true })).toBeTruthy()
})

test('after a refusal, Enter presses "Join" again', async () => {
  const { join, settle } = await pressJoin()
  await settle({ ok: false, reason: 'refused' })
  await userEvent.keyboard('{Enter}')
  expect(join).toHaveBeenCalledTimes(2)
})
