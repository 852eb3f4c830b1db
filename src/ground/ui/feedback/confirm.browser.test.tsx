import { expect, test } from 'vitest'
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
