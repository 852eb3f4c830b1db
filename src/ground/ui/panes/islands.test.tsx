import { fireEvent, render, screen } from '@testing-library/react'
import { lazy } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToastProvider } from '../feedback/index.ts'
import { ErrorBoundary, LazyIsland } from './index.ts'

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

test('dialogs whose code fails to load are closed, the person is told once, and the page carries on', async () => {
  const Missing = lazy(() => Promise.reject(new Error('gone')))
  const onFail = vi.fn()
  render(
    <ToastProvider>
      <p>Home</p>
      <LazyIsland onFail={onFail}>
        <Missing />
      </LazyIsland>
      <LazyIsland onFail={onFail}>
        <Missing />
      </LazyIsland>
    </ToastProvider>,
  )
  expect(await screen.findAllByText(/Couldn’t open that/)).toHaveLength(1)
  expect(onFail).toHaveBeenCalledTimes(2)
  screen.getByText('Home')
})

function Thread({ broken }: { broken: boolean }) {
  if (broken) throw new Error('bad row')
  return 'Messages'
}

test('a faulty area gets another try on request, and when it is to show something else', () => {
  const area = (conversation: string, broken: boolean) => (
    <ErrorBoundary resetKey={conversation}>
      <Thread broken={broken} />
    </ErrorBoundary>
  )
  const { container, rerender } = render(area('ilvo', true))
  rerender(area('ilvo', false))
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(container.textContent).toBe('Messages')

  rerender(area('noor', true))
  screen.getByRole('alert')
  rerender(area('teun', false))
  expect(container.textContent).toBe('Messages')
})
