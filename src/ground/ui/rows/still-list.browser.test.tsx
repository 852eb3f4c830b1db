import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { handOnFocus } from '../overlay/index.ts'
import { StillList } from './index.ts'

beforeAll(handOnFocus)

let show = (_names: string[]) => {}

/** Whoever is pressed goes. */
function Requests({ first, isOwn }: { first: string[]; isOwn?: boolean }) {
  const [names, setNames] = useState(first)
  show = setNames
  return (
    <StillList label="Requests" rows={names} keyOf={String} isOwn={isOwn}>
      {(name) => (
        <button type="button" onClick={() => setNames(names.filter((other) => other !== name))}>
          {name}
        </button>
      )}
    </StillList>
  )
}

const shown = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent)
const topOf = (name: string) => screen.getByRole('button', { name }).getBoundingClientRect().top

test('a row stays where the hand is heading, whoever comes and goes above it, until the hand rests', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  render(<Requests first={['Ada', 'Bea', 'Cy']} />)
  const top = topOf('Bea')

  fireEvent.pointerMove(document.body)
  act(() => show(['Zoe', 'Bea', 'Cy']))
  expect([shown(), topOf('Bea')]).toEqual([['', 'Bea', 'Cy', 'Zoe'], top])
  act(() => show(['Yan', 'Zoe', 'Bea']))
  expect([shown(), topOf('Bea')]).toEqual([['', 'Bea', '', 'Zoe', 'Yan'], top])
  act(() => vi.advanceTimersByTime(1000))
  expect(shown()).toEqual(['Yan', 'Zoe', 'Bea'])
})

test('in a list of one’s own, what was just asked for takes its place at once, and what comes later waits', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  render(<Requests first={['Ada']} isOwn />)
  fireEvent.pointerDown(document.body)
  act(() => show(['Bea', 'Ada']))
  expect(shown()).toEqual(['Bea', 'Ada'])
  act(() => void vi.advanceTimersByTime(1000))
  fireEvent.pointerMove(document.body)
  act(() => show(['Cy', 'Bea', 'Ada']))
  expect(shown()).toEqual(['Bea', 'Ada', 'Cy'])
})

test('after Enter, rows stay until the next one can be chosen and reached, or until one writes on', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  render(<Requests first={['Ada', 'Bea']} />)
  const press = (key: string) => act(() => void fireEvent.keyDown(document.body, { key }))
  const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

  press('Enter')
  act(() => show(['Bea', 'Ada']))
  wait(4900)
  expect(shown()).toEqual(['Ada', 'Bea'])
  wait(100)
  expect(shown()).toEqual(['Bea', 'Ada'])

  press('Enter')
  act(() => show(['Ada', 'Bea']))
  press('H')
  wait(1000)
  expect(shown()).toEqual(['Ada', 'Bea'])
})

test('the last row leaves no gap, nor does one that was pressed by a key, which leads on to the next', async () => {
  render(<Requests first={['Ada', 'Bea', 'Cy']} />)
  await userEvent.click(screen.getByRole('button', { name: 'Cy' }))
  expect(shown()).toEqual(['Ada', 'Bea'])
  screen.getByRole('button', { name: 'Ada' }).focus()
  await userEvent.keyboard('{Enter}')
  expect(shown()).toEqual(['Bea'])
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Bea'))
})
