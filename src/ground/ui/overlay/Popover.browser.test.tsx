import { screen } from '@testing-library/react'
import { type CSSProperties, type ReactNode, StrictMode } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { closePopoversBehind, Popover, type PopoverProps, pointAnchor } from './index.ts'
import {
  DialogButton,
  drawPage,
  expectOpen,
  focusAfter,
  focusedName,
  PopoverButton,
  press,
  SHIFT_TAB,
} from './test-page.tsx'

const At = ({ children, ...style }: CSSProperties & { children: ReactNode }) => (
  <div style={{ position: 'fixed', ...style }}>{children}</div>
)
const Block = ({ height = 200 }) => <div style={{ width: 300, height }} />

async function boxOf(name: string) {
  await Promise.all(document.getAnimations().map((animation) => animation.finished))
  const { left, top, right, bottom } = screen.getByLabelText(name).getBoundingClientRect()
  return { left, top, right, bottom }
}

test.each<[string, CSSProperties, PopoverProps['placement'], number, object]>([
  ['opens below', { top: 100, right: 100 }, 'bottom-end', 200, { top: 138, right: 720 }],
  ['flips above and slides left', { bottom: 10, right: 0 }, 'bottom-start', 200, { bottom: 492, right: 812 }],
  ['slides clear of the title bar', { top: 40, left: 0 }, 'right-end', 200, { top: 44 }],
  ['is capped by the window', { top: 100, left: 0 }, 'bottom-start', 900, { top: 138, bottom: 532 }],
])('a popover %s', async (_, where, placement, height, expected) => {
  await drawPage(
    <At {...where}>
      <PopoverButton name="Picker" placement={placement}>
        <Block height={height} />
      </PopoverButton>
    </At>,
  )
  await press('Open Picker')
  await expect.poll(() => boxOf('Picker')).toMatchObject(expected)
})

test('a popover that outgrows its dialog is whole', async () => {
  await drawPage(
    <DialogButton name="Status" title="Status" className="w1">
      <PopoverButton name="Picker">
        <Block />
      </PopoverButton>
    </DialogButton>,
  )
  await press('Open Status')
  await press('Open Picker')
  const picker = screen.getByLabelText('Picker')
  const { left, top, right, bottom } = await boxOf('Picker')
  expect(screen.getByLabelText('Status')).toContainElement(picker)
  expect(bottom - top).toBe(200)
  expect(picker.contains(document.elementFromPoint(left + 9, top + 9))).toBe(true)
  expect(picker.contains(document.elementFromPoint(right - 9, bottom - 9))).toBe(true)
})

test('a popover hides while its anchor is scrolled away, and closes when the anchor is gone', async () => {
  await drawPage(
    <section aria-label="List" style={{ height: 300, overflow: 'auto' }}>
      <PopoverButton name="Picker">Words</PopoverButton>
      <Block height={2000} />
    </section>,
  )
  await press('Open Picker')
  const picker = screen.getByLabelText('Picker')
  screen.getByLabelText('List').scrollTop = 500
  await expect.element(picker).not.toBeVisible()
  screen.getByLabelText('List').scrollTop = 0
  await expect.element(picker).toBeVisible()
  screen.getByText('Open Picker').remove()
  await expectOpen()
})

test('a popover at a point follows its row, and stays when the row is gone', async () => {
  const row = document.body.appendChild(document.createElement('div'))
  row.style.cssText = 'position: fixed; left: 100px; top: 100px; width: 200px; height: 40px'
  const anchor = pointAnchor(150, 120, row)
  await drawPage(
    <Popover anchor={anchor} placement="bottom-start" gap={0} aria-label="Point" onClose={expect.unreachable}>
      Words
    </Popover>,
  )
  await expect.poll(() => boxOf('Point')).toMatchObject({ left: 150, top: 120 })
  row.style.top = '200px'
  await expect.poll(() => boxOf('Point')).toMatchObject({ left: 150, top: 220 })
  row.remove()
  window.dispatchEvent(new Event('resize'))
  await new Promise(requestAnimationFrame)
  expect(await boxOf('Point')).toMatchObject({ left: 150, top: 220 })
  expect(screen.getByLabelText('Point')).toBeVisible()
})

test('a press in a nested popover is inside both; one outside closes both; the trigger toggles', async () => {
  await drawPage(
    <>
      <PopoverButton name="Outer">
        <PopoverButton name="Inner">Words</PopoverButton>
      </PopoverButton>
      <At bottom={0}>Elsewhere</At>
    </>,
  )
  for (const name of ['Open Outer', 'Open Inner', 'Words']) await press(name)
  await expectOpen('Outer', 'Inner')
  await press('Elsewhere')
  await expectOpen()
  await press('Open Outer')
  await press('Open Outer')
  await expectOpen()
})

test.each([
  ['Tab on its last stop', ['{Tab}', '{Tab}']],
  ['Shift+Tab on its first', [SHIFT_TAB]],
  ['Escape', ['{Escape}']],
  ['Alt+Left', ['{Alt>}{ArrowLeft}{/Alt}']],
])('%s closes a popover and returns to its trigger', async (_, keys) => {
  await drawPage(
    <PopoverButton name="Size" autoFocus>
      <input aria-label="Name" />
      <input type="radio" name="size" aria-label="Small" defaultChecked />
      <input type="radio" name="size" aria-label="Large" />
    </PopoverButton>,
  )
  await press('Open Size')
  await expect.poll(focusedName).toBe('Name')
  expect((await focusAfter(...keys)).at(-1)).toBe('Open Size')
  await expectOpen()
})

test('a popover that opens before its content has loaded has the focus, and then the content', async () => {
  const panel = (content?: ReactNode) => (
    <PopoverButton name="Media" autoFocus>
      {content}
    </PopoverButton>
  )
  const { rerender } = await drawPage(panel())
  await press('Open Media')
  await expect.poll(focusedName).toBe('Media')
  rerender(<StrictMode>{panel(<input aria-label="First" />)}</StrictMode>)
  await expect.poll(focusedName).toBe('First')
})

test('closing on a click spares a selection dragged out; closing on typing spares a field', async () => {
  await drawPage(
    <>
      <PopoverButton name="Search" dismiss={{ pointerEvent: 'click', dismissOnType: true }}>
        <input aria-label="Query" />
      </PopoverButton>
      <At bottom={0}>Elsewhere</At>
    </>,
  )
  await press('Open Search')
  await userEvent.type(screen.getByLabelText('Query'), 'boat')
  await userEvent.dragAndDrop(screen.getByLabelText('Query'), screen.getByText('Elsewhere'))
  await expectOpen('Search')
  await press('Elsewhere')
  await expectOpen()
  await press('Open Search')
  await userEvent.keyboard('x')
  await expectOpen()
})

test('closing what lies behind an element spares the popovers that hang from inside it', async () => {
  await drawPage(
    <>
      <PopoverButton name="Behind" dismiss={{ outsideClick: false }} />
      <nav>
        <PopoverButton name="Own" />
      </nav>
    </>,
  )
  await press('Open Behind')
  await press('Open Own')
  await expectOpen('Behind', 'Own')
  closePopoversBehind(screen.getByRole('navigation'))
  await expectOpen('Own')
})
