import { fireEvent, render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followInput, handsRest } from './last-input.ts'

test('what opens by itself waits until nobody has typed for a second', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  followInput()
  render(<textarea />)
  const type = () => fireEvent.keyDown(screen.getByRole('textbox'), { key: 'a' })
  const open = vi.fn()

  type()
  void handsRest().then(open)
  await vi.advanceTimersByTimeAsync(900)
  type()
  await vi.advanceTimersByTimeAsync(900)
  expect(open).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(100)
  expect(open).toHaveBeenCalledOnce()
})
