import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { IncomingCallModal } from './IncomingCallModal.tsx'

test('someone who was writing as it began to ring doesn’t answer with a space; after a pause keys do', async () => {
  const clock = manualClock()
  const onAccept = vi.fn()
  const others = { onAcceptVideo: vi.fn(), onDecline: vi.fn() }
  const from = { userId: 'bea', displayName: 'Bea' }
  render(<IncomingCallModal from={from} kind="voice" onAccept={onAccept} {...others} clock={clock} />)
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Answer' }))

  await userEvent.keyboard(' ')
  clock.advance(900)
  await userEvent.keyboard('word')
  clock.advance(900)
  await userEvent.keyboard(' {Enter}')
  expect(onAccept).not.toHaveBeenCalled()

  clock.advance(200)
  await userEvent.keyboard('{Enter}')
  expect(onAccept).toHaveBeenCalledOnce()
})
