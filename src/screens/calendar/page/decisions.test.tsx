/*
 * Plays the orders in which a refusal, the loss of the request and the passing of time can follow
 * an approval, and checks which sentence is left on the screen. The small inbox below joins the
 * real decision hook to real rows, with a paragraph in place of the page's status line. The cases
 * feed it through fake frames, rerenders and a fake clock.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { ENABLED } from '../../../../shared/time/abilities.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { mergeTimeInbox, type TimeInboxItem } from '../../../domains/time/index.ts'
import { FIRM_FRAMES, leaveOf } from '../../../domains/time/test-company.ts'
import { ToastProvider } from '../../../ground/ui/feedback/index.ts'
import { LeaveDecideRow } from '../../time/index.ts'
import { useDecisions } from './use-decisions.ts'

const nameOf = () => 'Ann'
const REFUSAL = 'This request has been cancelled and cannot be approved.'
const SAID = 'You approved Ann’s request.'

/**
 * The same callback gets each row's decision, and what the hook says is kept in state so that the
 * test can look for it as text.
 */
function Inbox({ inbox }: { inbox: TimeInboxItem[] }) {
  const [said, say] = useState('')
  const onDecide = useDecisions({ inbox, nameOf }, say)
  return (
    <>
      {inbox.map(
        (item) =>
          item.kind === 'leave' && (
            <LeaveDecideRow
              key={item.id}
              request={item.leave}
              todayKey="2026-03-02"
              typeName={String}
              rosterName={nameOf}
              decide={ENABLED}
              onDecide={onDecide}
            />
          ),
      )}
      <p>{said}</p>
    </>
  )
}

afterEach(() => void vi.useRealTimers())

// A null outcome means that neither sentence may be seen. In the case refused long before, the
// refusal is 6000 ms old when the request goes, which is past the 5000 ms for reading it, so no
// toast comes; and since there was a refusal, no approval is told either.
test.each([
  ['is told once it is sure', ['gone', 'wait'], SAID],
  ['refused as its request goes keeps its refusal in sight', ['refused', 'gone', 'wait'], REFUSAL],
  ['that crossed a withdrawal is not told as done', ['gone', 'refused', 'wait'], null],
  ['refused after its row gave up waiting is not told as done', ['wait', 'wait', 'refused', 'gone', 'wait'], null],
  ['refused long before is not told when the request goes', ['refused', 'wait', 'gone', 'wait'], null],
])('a decision %s', async (_, steps, told) => {
  const { hear, wrapper } = playDomains()
  hear(...FIRM_FRAMES)
  const inbox = mergeTimeInbox([leaveOf('r')], [], { now: Date.now(), deducts: () => true })
  const ui = (waiting: TimeInboxItem[]) => (
    <ToastProvider>
      <Inbox inbox={waiting} />
    </ToastProvider>
  )
  const { rerender } = render(ui(inbox), { wrapper })
  const approve = await screen.findByRole('button', { name: 'Approve' })
  // The search for the button waits on timers, so the clock is faked only after it has been found,
  // and before the click starts anything that is timed.
  vi.useFakeTimers()
  fireEvent.click(approve)
  const play: Record<string, () => void> = {
    refused: () => hear({ type: 'community-error', error: REFUSAL, for: 'leave-request-decide', ref: 'r' }),
    gone: () => rerender(ui([])),
    // One wait of 6000 ms outlasts both the 5000 ms of reading and the 1000 ms in which a crossing
    // refusal may still come.
    wait: () => act(() => vi.advanceTimersByTime(6000)),
  }
  for (const step of steps) play[step]?.()
  for (const words of [SAID, REFUSAL]) expect(screen.queryByText(words) !== null, words).toBe(words === told)
})
