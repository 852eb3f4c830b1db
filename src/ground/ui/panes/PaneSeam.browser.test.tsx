import '../../design/index.css'
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useRef } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { loadPanePrefs, savePanePref } from '../../prefs/index.ts'
import { PaneSeam, paneStyle, usePaneSize } from './index.ts'

function Members({ room = 1000, onCollapse }: { room?: number; onCollapse?(): void }) {
  const area = useRef<HTMLDivElement>(null)
  const { width, seam } = usePaneSize('memberList', area, { onCollapse })
  return (
    <div ref={area} style={{ width: room }}>
      <aside style={{ ...paneStyle(width), width: 'var(--pane-w)', position: 'relative' }}>
        {seam && <PaneSeam api={seam} edge="start" label="Resize member list" controls="members" host=".nowhere" />}
      </aside>
    </div>
  )
}

const seam = () => screen.getByRole('separator')
const drawn = () => screen.getByRole('complementary').offsetWidth
const stored = () => loadPanePrefs().memberList?.w
const showsResizeCursor = () => getComputedStyle(document.body).cursor === 'col-resize'

// The browser's own mouse has the id 1, and can be captured.
const pointerAt = (travel: number) => ({ pointerId: 1, buttons: 1, clientX: 500 + travel })

function drag(travel: number) {
  fireEvent.pointerDown(seam(), pointerAt(0))
  fireEvent.pointerMove(seam(), pointerAt(travel))
  return () => fireEvent.pointerUp(seam(), pointerAt(travel))
}

beforeEach(() => localStorage.clear())

test.each([
  [4, { during: 240, after: 240, kept: undefined, closed: 0 }],
  [-5, { during: 245, after: 245, kept: 245, closed: 0 }],
  [-300, { during: 400, after: 400, kept: 400, closed: 0 }],
  [100, { during: 180, after: 180, kept: 180, closed: 0 }],
  [101, { during: 180, after: 240, kept: undefined, closed: 1 }],
])('a drag of %i pixels', (travel, { during, after, kept, closed }) => {
  const onCollapse = vi.fn()
  render(<Members onCollapse={onCollapse} />)
  const release = drag(travel)
  expect([drawn(), stored()]).toEqual([during, undefined])
  release()
  expect([drawn(), stored(), onCollapse.mock.calls.length, showsResizeCursor()]).toEqual([after, kept, closed, false])
})

test.each([
  ['Escape', () => fireEvent.keyDown(document.body, { key: 'Escape' })],
  ['a release out of sight', () => fireEvent.pointerMove(seam(), { ...pointerAt(-60), buttons: 0 })],
  ['a lost capture', () => fireEvent.lostPointerCapture(seam())],
])('%s cancels a drag, and nothing else hears of it', (_, cancel) => {
  const closeDialog = vi.fn()
  document.addEventListener('keydown', closeDialog, true)
  render(<Members />)
  const release = drag(-50)
  cancel()
  release()
  document.removeEventListener('keydown', closeDialog, true)
  expect([drawn(), seam().ariaValueNow, stored(), showsResizeCursor()]).toEqual([240, '240', undefined, false])
  expect(closeDialog).not.toHaveBeenCalled()
})

test('a screen that closes during a drag takes the resize cursor with it', () => {
  const { unmount } = render(<Members />)
  drag(-50)
  expect(showsResizeCursor()).toBe(true)
  unmount()
  expect(showsResizeCursor()).toBe(false)
})

test('keys move the seam the way they point, a double-click resets, and the stored flag is left alone', () => {
  savePanePref('memberList', { collapsed: false })
  render(<Members />)
  for (const [key, width] of [
    [{ key: 'ArrowLeft' }, 256],
    [{ key: 'ArrowRight', shiftKey: true }, 192],
    [{ key: 'ArrowLeft', altKey: true }, 192],
    [{ key: 'End' }, 400],
    [{ key: 'ArrowLeft' }, 400],
    [{ key: 'Home' }, 180],
  ] as const) {
    fireEvent.keyDown(seam(), key)
    expect([drawn(), stored()]).toEqual([width, width])
  }
  fireEvent.doubleClick(seam())
  expect(loadPanePrefs().memberList).toEqual({ w: 240, collapsed: false })
})

test('a remembered width gives way to a small window, and comes back with a large one', async () => {
  savePanePref('memberList', { w: 380 })
  const { rerender } = render(<Members room={600} />)
  expect(drawn()).toBe(300)

  rerender(<Members room={479} />)
  await waitFor(() => expect(screen.queryByRole('separator')).toBeNull())
  rerender(<Members room={1000} />)
  await waitFor(() => expect(seam().ariaValueNow).toBe('380'))
})
