import { fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Clock, systemClock } from '../../../shared/clock.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { handOnFocus, onLostWords } from '../../ground/ui/overlay/index.ts'
import { IncomingCallModal } from './IncomingCallModal.tsx'

const from = { userId: 'bea', displayName: 'Bea' }

const ring = (clock: Clock, onAccept: () => void) => (
  <IncomingCallModal from={from} kind="voice" {...{ onAccept, clock }} onAcceptVideo={vi.fn()} onDecline={vi.fn()} />
)

test('whoever writes on as it rings answers only with a key that they press again after a pause', async () => {
  const clock = manualClock()
  const onAccept = vi.fn()
  render(ring(clock, onAccept))
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Answer' }))

  await userEvent.keyboard(' ')
  clock.advance(900)
  await userEvent.keyboard('word')
  clock.advance(900)
  await userEvent.keyboard(' {Enter}')
  clock.advance(1000)
  await userEvent.keyboard(' ')
  expect(onAccept).not.toHaveBeenCalled()

  clock.advance(1000)
  await userEvent.keyboard(' ')
  expect(onAccept).toHaveBeenCalledOnce()
})

test.each([
  ['half a sentence', 'Hello', 2],
  ['an empty field', '', 1],
])('a ring over %s takes Enter number %3$i', async (_, words, presses) => {
  handOnFocus()
  const clock = manualClock()
  const onAccept = vi.fn()
  const { rerender } = render(<input />)
  await userEvent.type(screen.getByRole('textbox'), `x{Backspace}${words}`)
  rerender(ring(clock, onAccept))
  for (let press = 1; press <= presses; press++) {
    expect(onAccept).not.toHaveBeenCalled()
    clock.advance(1000)
    await userEvent.keyboard('{Enter}')
  }
  expect(onAccept).toHaveBeenCalledOnce()
})

test('a sentence that lost letters to a ring is held once that ends by itself, until the next click', async () => {
  handOnFocus()
  const tell = vi.fn()
  onTestFinished(onLostWords(tell))
  const field = <input key="field" />
  const text = () => screen.getByRole<HTMLInputElement>('textbox').value
  const { rerender } = render(field)
  await userEvent.type(screen.getByRole('textbox'), 'I would ')
  rerender([field, <div key="ring">{ring(systemClock, vi.fn())}</div>])
  await userEvent.keyboard('not ')
  rerender(field)
  await userEvent.keyboard('go{Enter}')
  expect(text()).toBe('I would ')
  expect(tell).toHaveBeenCalled()
  await userEvent.type(screen.getByRole('textbox'), 'go')
  expect(text()).toBe('I would go')
})

test('what is pressed in its first half second answers and declines no call, nor does a screen reader’s press in the first', async () => {
  const clock = manualClock()
  const chosen: string[] = []
  const choose = (what: string) => () => chosen.push(what)
  const answers = { onAccept: choose('voice'), onAcceptVideo: choose('video'), onDecline: choose('decline') }
  render(<IncomingCallModal from={from} kind="video" {...answers} clock={clock} />)
  const pressAll = async () => {
    await userEvent.keyboard('{Escape}')
    for (const button of screen.getAllByRole('button')) await userEvent.click(button)
  }
  clock.advance(499)
  await pressAll()
  expect(chosen).toEqual([])
  clock.advance(1)
  fireEvent.click(screen.getByRole('button', { name: 'Answer' }), { detail: 0 })
  expect(chosen).toEqual([])
  await pressAll()
  expect(chosen).toEqual(['decline', 'decline', 'voice', 'video'])
})
