import { render } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { takeShortDragsForClicks } from './short-drags.ts'

test('a button that can be dragged takes the press of a hand that moves a little, and no real drag', async () => {
  takeShortDragsForClicks()
  const onClick = vi.fn()
  const takeDrop = { onDragOver: (event: React.DragEvent) => event.preventDefault() }
  render(
    <>
      <button type="button" draggable {...takeDrop} style={{ width: 200, height: 40 }} onClick={onClick}>
        Ada
      </button>
      <button type="button" {...takeDrop}>
        Bea
      </button>
    </>,
  )
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0) // a quick hand, however slow the machine is
  onTestFinished(() => clock.mockRestore())
  const ada = page.getByRole('button', { name: 'Ada' })
  await userEvent.dragAndDrop(ada, page.getByRole('button', { name: 'Bea' }))
  expect(onClick).not.toHaveBeenCalled()
  await userEvent.dragAndDrop(ada, ada, {
    sourcePosition: { x: 20, y: 20 },
    targetPosition: { x: 26, y: 20 },
  })
  expect(onClick).toHaveBeenCalledTimes(1)
})
