import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useKeybinds } from '../../../../domains/keybinds/index.ts'
import { KeybindsSettingsSection } from './KeybindsSettingsSection.tsx'

const Pane = () => <KeybindsSettingsSection keybinds={useKeybinds({ inCall: false })} />

const CTRL_M = { code: 'KeyM', keyCode: 77, ctrlKey: true }

test.each([
  ['Push to mute', [CTRL_M], 'M', 'F8'],
  ['Push to talk', [CTRL_M], 'M', 'F8'],
  ['Leave call', [{ code: 'ShiftLeft' }, CTRL_M], 'Ctrl + M', 'F8'],
  ['Leave call', [{ code: 'F8', ctrlKey: true }], 'Ctrl + F8', 'not set'],
  [
    'Leave call',
    [
      { code: 'Enter', repeat: true },
      { code: 'ArrowLeft', altKey: true },
    ],
    'press a key',
    'F8',
  ],
  ['Leave call', [{ code: 'Escape' }], 'not set', 'F8'],
])('%s, %j: it reads "%s", and mute "%s"', (action, presses, state, muteState) => {
  render(<Pane />)
  const key = screen.getByRole('button', { name: `${action}: not set` })
  fireEvent.click(key)
  for (const press of presses) expect(fireEvent.keyDown(key, press)).toBe(false)
  expect(key.getAttribute('aria-label')).toBe(`${action}: ${state}`)
  expect(screen.getByRole('button', { name: `Toggle mute: ${muteState}` })).toBeTruthy()
})
