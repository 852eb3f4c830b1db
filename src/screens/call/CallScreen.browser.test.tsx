import { act, cleanup, render } from '@testing-library/react'
import { Profiler } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../../ground/design/index.css'
import { loadCallPrefs } from '../../ground/prefs/index.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import { CallScreen } from './CallScreen.tsx'
import { playCall } from './test-call.ts'

async function open(width = 900) {
  await page.viewport(1000, 700)
  const call = playCall('Bea', 'Cy')
  const [onReturn, onDraw] = [vi.fn(), vi.fn()]
  const draw = (minimized: boolean) => (
    <ToastProvider>
      <Profiler id="call" onRender={onDraw}>
        <div style={{ display: minimized ? 'none' : 'flex', width, height: 600 }}>
          <CallScreen
            {...call.sources}
            header="Crew"
            unread={0}
            minimized={minimized}
            onReturn={onReturn}
            onLeave={() => {}}
          />
        </div>
      </Profiler>
    </ToastProvider>
  )
  const { rerender } = render(draw(false))
  onTestFinished(() => {
    cleanup()
    return call.end()
  })
  return { ...call, onReturn, onDraw, minimize: () => rerender(draw(true)) }
}

const press = (name: string, role = 'button') => page.getByRole(role, { name, exact: true }).click()
const inTile = <Tag extends 'audio' | 'video'>(id: string, tag: Tag) =>
  document.querySelector(`[data-tile-id="${id}"]`)?.querySelector(tag)

test('a member’s sound goes on through a pin and while minimised, when only the mini view keeps a picture', async () => {
  const { minimize } = await open()
  await expect.poll(() => inTile('Cy', 'audio')?.srcObject).toBeTruthy()
  const playing = inTile('Cy', 'audio')?.srcObject
  await press('Speaker view')
  await press('Focus Cy')
  expect(inTile('Cy', 'video')?.clientWidth).toBeGreaterThan(800)

  minimize()
  await expect.element(page.getByRole('button', { name: 'Return to call (showing Cy)' })).toBeVisible()
  expect(inTile('Cy', 'audio')?.srcObject).toBe(playing)
  const withPicture = [...document.querySelectorAll('video')].filter(({ srcObject }) => srcObject)
  expect(withPicture.map((video) => video.closest('aside')?.ariaLabel)).toEqual(['Mini call view'])
})

test('the mini view goes to whoever speaks', async () => {
  const { minimize, speak } = await open()
  minimize()
  const showing = (name: string) => page.getByRole('button', { name: `Return to call (showing ${name})` })
  await expect.element(showing('Bea')).toBeVisible()
  speak('Cy')
  await expect.element(showing('Cy')).toBeVisible()
})

test('the tile’s menu mutes one member and hides their video', async () => {
  await open()
  await press('More options for Bea')
  await press('Mute for me', 'menuitem')
  await press('Hide video', 'menuitem')
  await expect.element(page.getByRole('img', { name: 'You muted Bea for yourself' })).toBeVisible()
  expect(['Bea', 'Cy'].map((id) => [inTile(id, 'audio')?.volume, inTile(id, 'video')?.hidden])).toEqual([
    [0, true],
    [1, false],
  ])
})

test('a friend can be invited unless they are offline', async () => {
  const { people } = await open()
  const friends = (['online', 'away', 'busy', 'offline'] as const).map((status) => {
    return { userId: status, username: status, displayName: status, status }
  })
  act(() => people.update((known) => ({ ...known, friends })))
  await press('Invite')
  const offered = page.getByRole('menu', { name: 'Invite a friend' }).getByRole('menuitem')
  expect(offered.elements().map((item) => item.querySelector('bdi')?.textContent)).toEqual(['online', 'away', 'busy'])
})

test('new figures of a link, and news of other people, draw nothing', async () => {
  const { quality, people, onDraw } = await open()
  const sample = (rtt: number) => act(() => quality.set({ Bea: { rating: 'good', rtt, lossPct: null } }))
  sample(20)
  const draws = onDraw.mock.calls.length
  sample(31)
  act(() => people.update((known) => ({ ...known, friends: [] })))
  expect(onDraw).toHaveBeenCalledTimes(draws)
  await expect.element(page.getByRole('img', { name: 'Good connection · 31 ms' })).toBeVisible()
})

test('a chat line that could not be sent is kept, also while the panel is closed', async () => {
  const { sendChat } = await open()
  const field = page.getByRole('textbox', { name: 'Message the room' })
  sendChat.mockReturnValueOnce(false)
  await press('Toggle chat')
  await userEvent.type(field, ' hello{Enter}')
  await press('Close side panel')
  await press('Toggle chat')
  await userEvent.type(field, '{Enter}')
  await expect.poll(() => [sendChat.mock.calls, field.element().textContent]).toEqual([[['hello'], ['hello']], ''])
})

test('a screen is picked for nobody who joins after the others have left', async () => {
  const { session, closePicker } = await open()
  act(() => session.update((call) => ({ ...call, peerCount: 1 })))
  closePicker.mockClear()
  act(() => session.update((call) => ({ ...call, peerCount: 0 })))
  expect(closePicker).toHaveBeenCalled()
})

test('half a line for one call is gone in the next, to which the same screen changes', async () => {
  const { session } = await open()
  const field = page.getByRole('textbox', { name: 'Message the room' })
  await press('Toggle chat')
  await userEvent.type(field, 'between us')
  act(() => session.update((call) => ({ ...call, peerCount: 2 })))
  await expect.element(field).toHaveTextContent('between us')
  act(() => session.update((call) => ({ ...call, clientId: 'next' })))
  await expect.element(field).toHaveTextContent(/^$/)
})

test('a flood of chat lines draws the last 200, and older ones for whoever scrolls up to them', async () => {
  const { chat } = await open()
  const messages = Array.from({ length: 450 }, (_, id) => ({ id, kind: 'system', text: `Line ${id}.`, ts: 0 }) as const)
  act(() => chat.update((now) => ({ ...now, messages })))
  await press('Toggle chat')
  const list = page.getByRole('log', { name: 'Call chat' })
  const firstLine = () => list.element().querySelector('p')?.textContent
  for (const first of ['Line 250.', 'Line 50.', 'Line 0.']) {
    await expect.poll(firstLine).toBe(first)
    list.element().scrollTo(0, 0)
  }
  list.element().scrollTo(0, 1e6)
  await expect.poll(firstLine).toBe('Line 250.')
})

test('while the call is minimised, its open chat counts as hidden', async () => {
  const { sources, minimize } = await open()
  const { chat } = sources.engine.room
  await press('Toggle chat')
  expect(chat.get()).toMatchObject({ chatOpen: true, panelSqueezed: false })
  minimize()
  await expect.poll(() => chat.get().panelSqueezed).toBe(true)
})

test.each([508, 300])('in a pane of %i px no control is pushed out or covered', async (width) => {
  await open(width)
  const pane = page.getByRole('region', { name: 'Call' }).element().getBoundingClientRect()
  const outside = [...document.querySelectorAll('button')].filter((button) => {
    const { left, right, bottom } = button.getBoundingClientRect()
    return left < pane.left || right > pane.right || bottom > pane.bottom
  })
  const covered = [...document.querySelectorAll('button:not([data-tile-id] *)')].filter((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    return !button.closest('[hidden]') && !button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })
  expect([outside, covered]).toEqual([[], []])
})

test('dragging the mini view up saves its corner and is no click', async () => {
  const { minimize, onReturn } = await open()
  minimize()
  const card = page.getByRole('button', { name: /^Return to call/ })
  await userEvent.dragAndDrop(card, document.documentElement, {
    targetPosition: { x: 500, y: 5 },
    steps: 20,
    force: true,
  })
  expect([loadCallPrefs().miniViewCorner, onReturn.mock.calls]).toEqual(['top', []])
  await card.click()
  expect(onReturn).toHaveBeenCalledOnce()
})
