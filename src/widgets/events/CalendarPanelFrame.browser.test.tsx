import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { CalendarPanelFrame } from './index.ts'

/** In a calendar, whose page takes letters as shortcuts. */
function open(title = '') {
  const calls = { onClose: vi.fn(), onShortcut: vi.fn() }
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: as the calendar's page
    <div onKeyDown={({ key }) => calls.onShortcut(key)}>
      <CalendarPanelFrame title="Event" focusKey="new" isForm onClose={calls.onClose}>
        <input aria-label="Title" defaultValue={title} />
      </CalendarPanelFrame>
    </div>,
  )
  return { ...calls, title: screen.getByLabelText<HTMLInputElement>('Title') }
}

test('what is typed as soon as an empty form opens is its title, blanks included', async () => {
  const { title, onClose } = open()
  await userEvent.keyboard('Week with Bea')
  expect([title.value, onClose.mock.calls]).toEqual(['Week with Bea', []])
})

test.each(['{Enter}', ' '])('"%s" still closes it', async (key) => {
  const { onClose } = open()
  await userEvent.keyboard(key)
  expect(onClose).toHaveBeenCalledOnce()
})

test.each([
  ['an event that has a title', 'Sync', 'w'],
  ['a form that one has been in', '', '{Tab}{Shift>}{Tab}{/Shift}w'],
])('on the close button of %s, letters stay shortcuts', async (_, given, keys) => {
  const { title, onShortcut } = open(given)
  await userEvent.keyboard(keys)
  expect([title.value, onShortcut.mock.lastCall]).toEqual([given, ['w']])
})
