import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { KEYS_UNREAD_MS } from '../overlay/index.ts'
import { DialogButton, drawPage, expectOpen, focusAfter, focusedName, press } from '../overlay/test-page.tsx'
import { ConfirmProvider, useConfirm } from './index.ts'

function Remove() {
  const confirm = useConfirm()
  const askTwice = async () => (await confirm({ title: 'Sure?' })) && confirm({ title: 'Really?' })
  return (
    <button type="button" onClick={askTwice}>
      Remove
    </button>
  )
}

test('questions asked from a dialog keep the keys to themselves, and the last gives the focus back', async () => {
  await drawPage(
    <ConfirmProvider>
      <DialogButton name="Settings">
        <Remove />
      </DialogButton>
    </ConfirmProvider>,
  )
  await press('Open Settings')
  await press('Remove')
  await expectOpen('Settings', 'Sure?')
  expect(await focusAfter('{Tab}', '{Tab}', '{Tab}')).toEqual(['Confirm', 'Close', 'Cancel'])

  await press('Confirm')
  await expectOpen('Settings', 'Really?')
  expect(focusedName()).toBe('Cancel')
  expect(await focusAfter('{Escape}', '{Escape}')).toEqual(['Remove', 'Open Settings'])
})

test('a sentence that was begun before the question doesn’t answer it', async () => {
  await drawPage(
    <ConfirmProvider>
      <Remove />
    </ConfirmProvider>,
  )
  await press('Remove')
  await expectOpen('Sure?')
  await userEvent.keyboard('so she is gone{Enter}')
  await expectOpen('Sure?')
  await new Promise((done) => setTimeout(done, KEYS_UNREAD_MS))
  await userEvent.keyboard('{Tab}{Enter}')
  await expectOpen('Really?')
})
