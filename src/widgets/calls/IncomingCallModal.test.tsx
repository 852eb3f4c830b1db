import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { IncomingCallModal } from './IncomingCallModal.tsx'

const from = { userId: 'bea', displayName: 'Bea' }

test('someone who was writing as it began to ring doesn’t answer with a space; after a pause keys do', async () => {
  const clock = manualClock()
  const onAccept = vi.fn()
  const others = { onAcceptVideo: vi.fn(), onDecline: vi.fn() }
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

test('a click in its first half second answers no call, but declines one', async () => {
  const clock = manualClock()
  const chosen: string[] = []
  const choose = (what: string) => () => chosen.push(what)
  const answers = { onAccept: choose('voice'), onAcceptVideo: choose('video'), onDecline: choose('decline') }
  render(<IncomingCallModal from={from} kind="video" {...answers} clock={clock} />)
  const pressAll = async () => {
    for (const button of screen.getAllByRole('button')) await userEvent.click(button)
  }
  clock.advance(499)
  await pressAll()
  expect(chosen.splice(0)).toEqual(['decline'])
  clock.advance(1)
  await pressAll()
  expect(chosen).toEqual(['decline', 'voice', 'video'])
})
