import '../../design/index.css'
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { guardPresses } from '../controls/index.ts'
import { noteRequest } from '../overlay/index.ts'
import { ToastProvider, useDismissToasts, useToast } from './index.ts'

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
  const clock = manualClock()
  const wrapper = ({ children }: { children: ReactNode }) => <ToastProvider clock={clock}>{children}</ToastProvider>
  const { result: toast } = renderHook(useToast, { wrapper })
  for (const name of ['Dot', 'Eve'])
    act(() => toast.current(name, 'info', { duration: 0, onClick: () => opened.push(name) }))
  for (const animation of document.getAnimations()) animation.finish()
  const topOf = (name: string) => screen.getByRole('button', { name }).getBoundingClientRect().top
  const [place, top] = [screen.getByRole('button', { name: 'Eve' }).getBoundingClientRect(), topOf('Dot')]
  const atPlace = () => document.elementFromPoint(place.x + 5, place.y + 5)

  await userEvent.click(screen.getByRole('button', { name: 'Eve' }))
  composer.unmount()
  act(() => toast.current('Fay'))
  act(() => clock.advance(1999))
  expect([opened, topOf('Dot'), atPlace()?.closest('button, body, section')?.tagName]).toEqual([
    ['Eve'],
    top,
    'SECTION',
  ])
  expect(screen.queryByText('Fay')).toBeNull()
  await waitFor(() => {
    act(() => clock.advance(100))
    expect(topOf('Dot')).toBeGreaterThan(top)
    expect(screen.getByText('Fay')).toBeTruthy()
  })
})

test.each([
  { toast: 'a message', hand: 'beside the button', presses: true },
  { toast: 'a message', hand: 'elsewhere', presses: false },
  { toast: 'a message', hand: 'on the toast', presses: false },
  { toast: 'only news', hand: 'elsewhere', presses: true },
] as const)('a button behind $toast that has just faded, pressed by a hand that was $hand: $presses', async (given) => {
  guardPresses()
  noteRequest()
  const onClick = vi.fn()
  const clock = manualClock() // a busy machine would take longer than the hand
  const wrapper = ({ children }: { children: ReactNode }) => <ToastProvider clock={clock}>{children}</ToastProvider>
  const { result: toast } = renderHook(useToast, { wrapper })
  act(() => toast.current('Dot: Hi', 'info', { duration: 300, ...(given.toast === 'a message' && { onClick() {} }) }))
  const card = screen.getByRole('status')
  const { x: left, y: top } = card.getBoundingClientRect()
  render(
    <article style={{ position: 'fixed', inset: `${top}px 0 auto`, height: 30 }}>
      <button type="button" onClick={onClick} style={{ position: 'fixed', left, top, width: 80, height: 30 }}>
        Reply
      </button>
    </article>,
  )
  const [x, y] = [left + 20, top + 15]
  const position = { 'beside the button': { x: 20, y }, elsewhere: { x: 20, y: 20 }, 'on the toast': { x, y } }[
    given.hand
  ]
  await userEvent.hover(document.documentElement, { position, force: true })
  await new Promise((done) => setTimeout(done, 700)) // the hand rests, and the button has been there for a while
  act(() => clock.advance(1000))
  expect(card.isConnected).toBe(false)

  for (const way of [4, 3, 2, 1, 0])
    window.dispatchEvent(new PointerEvent('pointermove', { clientX: x + way, clientY: y }))
  for (const type of ['mousedown', 'click']) {
    const press = new MouseEvent(type, { bubbles: true, cancelable: true, clientX: x, clientY: y, detail: 1 })
    screen.getByRole('button', { name: 'Reply' }).dispatchEvent(press)
  }
  expect(onClick).toHaveBeenCalledTimes(Number(given.presses))
})

test.each([
  { change: 'comes', setsOutMs: 300, opens: [] },
  { change: 'comes', setsOutMs: 400, opens: ['Fay'] },
  { change: 'goes', setsOutMs: 300, opens: [] },
  { change: 'goes', setsOutMs: 400, opens: ['Dot'] },
])('as a toast $change below the chosen one, a hand that sets out $setsOutMs ms later opens $opens', async (given) => {
  guardPresses()
  noteRequest()
  const opened: string[] = []
  const { result } = renderHook(() => ({ show: useToast(), dismiss: useDismissToasts() }), { wrapper: ToastProvider })
  function show(name: string) {
    act(() => result.current.show(name, 'info', { key: name, duration: 0, onClick: () => opened.push(name) }))
    for (const animation of document.getAnimations()) animation.finish()
  }
  function move(clientX: number, timeStamp: number) {
    const event = new PointerEvent('pointermove', { clientX })
    window.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
  }
  move(1, 0)
  window.dispatchEvent(new PointerEvent('pointerup'))
  for (const name of given.change === 'goes' ? ['Dot', 'Eve', 'Fay'] : ['Dot', 'Eve']) show(name)
  await new Promise((done) => setTimeout(done, 200)) // whatever happens now is nobody's doing
  const { x, y } = screen.getByRole('button', { name: 'Eve' }).getBoundingClientRect()
  const before = performance.now()
  if (given.change === 'goes') act(() => result.current.dismiss(['Fay']))
  else show('Fay')

  const changedAt = given.opens.length > 0 ? performance.now() : before // drawing takes its time
  const setsOutAt = changedAt + given.setsOutMs
  for (const way of [5, 4, 3, 2, 1]) move(x + way, setsOutAt)
  for (const type of ['mousedown', 'click']) {
    const press = { bubbles: true, cancelable: true, clientX: x + 1, clientY: y + 5, detail: 1 }
    document.elementFromPoint(x + 1, y + 5)?.dispatchEvent(new MouseEvent(type, press))
  }
  expect(opened).toEqual(given.opens)
})
