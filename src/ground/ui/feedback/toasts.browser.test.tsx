import '../../design/index.css'
import { act, render, renderHook, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { guardPresses } from '../controls/index.ts'
import { ToastProvider, useToast } from './index.ts'

test('a toast with a whole long message stays inside the smallest window', async () => {
  await page.viewport(820, 540)
  const { result: toast } = renderHook(useToast, { wrapper: ToastProvider })
  act(() => toast.current('Tide and time. '.repeat(130)))
  expect(screen.getByRole('status').getBoundingClientRect().top).toBeGreaterThan(0)
})

test.each([
  { toasts: 'five messages', kind: 'info', options: { onClick() {}, duration: 0 }, allFit: true },
  { toasts: 'five long errors', kind: 'error', options: {}, allFit: false },
] as const)('$toasts stay between title bar and composer, the newest in view', async ({ kind, options, allFit }) => {
  await page.viewport(820, 540)
  const composerTop = 480
  render(<div style={{ position: 'fixed', top: composerTop, height: 60, anchorName: '--composer' }} />)
  const { result: toast } = renderHook(useToast, { wrapper: ToastProvider })
  for (const number of [1, 2, 3, 4, 5])
    act(() => toast.current(`${number}. ${'Tide and time. '.repeat(30)}`, kind, options))
  for (const animation of document.getAnimations()) animation.finish()

  const stack = screen.getByRole('region', { name: 'Notifications' }).getBoundingClientRect()
  expect(stack.top).toBeGreaterThanOrEqual(36)
  expect(stack.bottom).toBeLessThanOrEqual(composerTop)
  const inView = screen.getAllByRole(kind === 'error' ? 'alert' : 'status').map((card) => {
    const { top, bottom } = card.getBoundingClientRect()
    return top >= stack.top && bottom <= stack.bottom
  })
  expect([inView.at(0), inView.at(-1)]).toEqual([allFit, true])
})

test('a new toast waits for a hand that is on its way to another', async () => {
  guardPresses()
  const { result: toast } = renderHook(useToast, { wrapper: ToastProvider })
  const shown = () => screen.queryAllByRole('status').map(({ textContent }) => textContent)
  const move = (clientX: number) => window.dispatchEvent(new PointerEvent('pointermove', { clientX }))
  for (const x of [1, 2, 3, 4, 5]) move(x)
  act(() => toast.current('Dot: Hi'))
  act(() => toast.current('Dot: Are you there?'))
  expect(shown()).toEqual(['Dot: Hi'])
  await expect.poll(shown).toEqual(['Dot: Hi', 'Dot: Are you there?'])
})

test('a toast that was opened leaves its place empty, and the others stay, until the hand rests', async () => {
  const composer = render(<div style={{ position: 'fixed', top: 400, height: 60, anchorName: '--composer' }} />)
  const opened: string[] = []
  const { result: toast } = renderHook(useToast, { wrapper: ToastProvider })
  for (const name of ['Dot', 'Eve'])
    act(() => toast.current(name, 'info', { duration: 0, onClick: () => opened.push(name) }))
  for (const animation of document.getAnimations()) animation.finish()
  const topOf = (name: string) => screen.getByRole('button', { name }).getBoundingClientRect().top
  const [place, top] = [screen.getByRole('button', { name: 'Eve' }).getBoundingClientRect(), topOf('Dot')]
  const atPlace = () => document.elementFromPoint(place.x + 5, place.y + 5)

  await userEvent.click(screen.getByRole('button', { name: 'Eve' }))
  composer.unmount()
  act(() => toast.current('Fay'))
  await new Promise((done) => setTimeout(done, 1500))
  expect([opened, topOf('Dot'), atPlace()?.closest('button, body, section')?.tagName]).toEqual([
    ['Eve'],
    top,
    'SECTION',
  ])
  expect(screen.queryByText('Fay')).toBeNull()
  await expect.poll(() => topOf('Dot'), { timeout: 2000 }).toBeGreaterThan(top)
  await screen.findByText('Fay')
})
