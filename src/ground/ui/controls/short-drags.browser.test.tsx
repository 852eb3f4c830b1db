import { render } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { takeShortDragsForClicks } from './short-drags.ts'

test('a button that can be dragged takes the press of a hand that moves a little, and no real drag', async () => {
  takeShortDragsForClicks()
  const [onClick, onDrop] = [vi.fn(), vi.fn()]
  const takeDrop = { onDragOver: (event: React.DragEvent) => event.preventDefault(), onDrop }
  render(
    <div style={{ display: 'flex' }}>
      <button type="button" draggable {...takeDrop} style={{ width: 200, height: 40 }} onClick={onClick}>
        Ada
      </button>
      <button type="button" {...takeDrop} style={{ width: 200, height: 40 }}>
        Bea
      </button>
    </div>,
  )
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0) // a quick hand, however slow the machine is
  onTestFinished(() => clock.mockRestore())
  const [ada, bea] = [page.getByRole('button', { name: 'Ada' }), page.getByRole('button', { name: 'Bea' })]
  const drag = (to: typeof ada, fromX: number, toX: number) =>
    userEvent.dragAndDrop(ada, to, { sourcePosition: { x: fromX, y: 20 }, targetPosition: { x: toX, y: 20 } })

  await drag(bea, 100, 100)
  expect([onClick.mock.calls.length, onDrop.mock.calls.length]).toEqual([0, 1])
  await drag(ada, 20, 26)
  await drag(bea, 196, 4)
  expect([onClick.mock.calls.length, onDrop.mock.calls.length]).toEqual([2, 1])
})
