import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { CH } from '../../../../../bridge/channels.ts'
import type { KeybindAnswer } from '../../../../../bridge/records.ts'
import { useKeybinds } from '../../../../domains/keybinds/index.ts'
import { playMain } from '../../../../test-bridge.ts'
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

test('the key of a shortcut can be given to another action: the system lets go of it while a key is chosen', () => {
  let shortcuts: string[] = []
  playMain().serve(CH.keybinds.setConfig, ({ press }): KeybindAnswer => {
    shortcuts = press.map(({ accelerator }) => accelerator)
    return { holdHook: 'none' }
  })
  render(<Pane />)
  expect(shortcuts).toEqual(['F8'])
  const key = screen.getByRole('button', { name: 'Toggle deafen: not set' })
  fireEvent.click(key)
  expect(shortcuts).toEqual([])
  fireEvent.keyDown(key, { code: 'Escape' })
  expect(shortcuts).toEqual(['F8'])
})
