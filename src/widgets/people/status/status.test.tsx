/*
 * Checks the status dialog, the wording of its durations and the slot that opens the editor. The
 * duration tests use the fixed `NOW`, while the dialog reads the real clock, so its end times are
 * compared with some tolerance. `edit` renders the dialog and returns the spy that collects what
 * was saved.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import type { CustomStatus } from '../../../../shared/frames/index.ts'
import { CustomStatusModal } from './CustomStatusModal.tsx'
import { clearsInHint, presetFromExpiry } from './durations.ts'
import { openStatusEditor, registerStatusEditor } from './editor-slot.ts'

const NOW = 1_800_000_000_000
const MINUTE = 60_000

// The rest of the emoji module stays real. The picker becomes one button that picks a known emoji.
vi.mock('../../emoji/index.ts', async (original) => ({
  ...(await original()),
  EmojiPicker: ({ onPick }: { onPick(emoji: string): void }) => (
    <button type="button" onClick={() => onPick('⛵')}>
      boat
    </button>
  ),
}))

test.each([
  [-5, '30m', ''],
  [0.9, '30m', 'Clears in under a minute'],
  [1, '30m', 'Clears in 1 minute'],
  [45, '30m', 'Clears in 45 minutes'],
  [59.5, '1h', 'Clears in about 1 hour'],
  [150, '1h', 'Clears in about 3 hours'],
  [23.5 * 60, '1d', 'Clears in about 1 day'],
])('with %d minutes left the preset is %s and the hint "%s"', (minutes, preset, hint) => {
  // The rows include ties and limits: 150 minutes lie 90 from both `1h` and `4h`, and the shorter
  // wins. An end already past still gets the nearest preset, but no hint.
  expect(presetFromExpiry(NOW + minutes * MINUTE, NOW)).toBe(preset)
  expect(clearsInHint(NOW + minutes * MINUTE, NOW)).toBe(hint)
})

test("an editor that goes leaves its successor's opener in place", () => {
  const second = vi.fn()
  const endFirst = registerStatusEditor(vi.fn())
  const endSecond = registerStatusEditor(second)
  // The first registration ends after the second began, so its cleanup must not empty the slot.
  endFirst()
  expect(openStatusEditor()).toBe(true)
  endSecond()
  expect(openStatusEditor()).toBe(false)
  expect(second).toHaveBeenCalledOnce()
})

/**
 * `onClose` does nothing here, so the dialog stays up and a test can save more than once.
 */
function edit(initial?: CustomStatus) {
  const onSave = vi.fn()
  render(<CustomStatusModal initial={initial} onSave={onSave} onClose={() => {}} />)
  return onSave
}

const button = (name: string) => screen.getByRole('button', { name })

test('Enter saves only a changed status, and not while an input method has the key', async () => {
  const onSave = edit({ text: 'Out', expiresAt: Date.now() + 200 * MINUTE })
  // The added space is trimmed in the comparison, so this Enter finds no change.
  await userEvent.keyboard(' {Enter}')
  await userEvent.keyboard('sailing')
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', isComposing: true })
  expect(onSave).not.toHaveBeenCalled()

  await userEvent.keyboard('{Enter}')
  // 200 minutes left open as `4h`, and saving starts that afresh. The precision of -4 allows five
  // seconds either way, far less than the 40 minutes between old and new.
  const restarted = expect.closeTo(Date.now() + 240 * MINUTE, -4)
  expect(onSave.mock.calls).toEqual([[{ text: 'Out sailing', expiresAt: restarted }]])
})

test('a picked emoji returns to the form and its button; without it an empty form clears the status', async () => {
  const onSave = edit({ emoji: '☕', text: '', expiresAt: null })
  await userEvent.click(button('Change emoji'))
  await userEvent.click(button('boat'))
  // The button clicked before was removed with the form, so the focus has to be put on its
  // replacement.
  expect(document.activeElement).toBe(button('Change emoji'))
  await userEvent.click(button('Save'))
  await userEvent.click(button('Remove emoji'))
  await userEvent.click(button('Save'))
  expect(onSave.mock.calls).toEqual([[{ emoji: '⛵', text: '', expiresAt: null }], [null]])
})

test('another duration alone is worth saving', async () => {
  const onSave = edit({ text: 'Out', expiresAt: null })
  await userEvent.selectOptions(screen.getByRole('combobox'), '30m')
  await userEvent.click(button('Save'))
  expect(onSave.mock.calls).toEqual([[{ text: 'Out', expiresAt: expect.closeTo(Date.now() + 30 * MINUTE, -4) }]])
})
