import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { ErrorBoundary } from '../ui/panes/index.ts'
import { lazyScreen } from './lazy-screen.tsx'

const Greeting = ({ name }: { name: string }) => `Hello ${name}`

test('a preloaded screen is there at the first draw', async () => {
  const Lazy = lazyScreen(async () => Greeting)
  await Lazy.preload()
  expect(render(<Lazy name="Ada" />).container.textContent).toBe('Hello Ada')
})

test('a failed load reaches the boundary, and the next try loads again', async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  const load = vi.fn(async () => Greeting).mockRejectedValue(new Error('no such file'))
  const Lazy = lazyScreen(load)
  await Lazy.preload()
  render(
    <ErrorBoundary>
      <Lazy name="Ada" />
    </ErrorBoundary>,
  )

  const retry = await screen.findByRole('button', { name: 'Try again' })
  load.mockResolvedValue(Greeting)
  await userEvent.click(retry)
  await screen.findByText('Hello Ada')
})
