/*
 * Photographs each section of the secret-devices gallery after pressing its buttons in the order
 * listed, then opens the first section again for the limits. Waiting for the ready button keeps a
 * picture from being taken halfway through a change.
 */
import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

/** The buttons to press in each section, and the one that shows when it is ready. */
const SECTIONS = {
  approved: { press: [], ready: 'Read the limits' },
  alarmed: { press: [/^Remove هاتف/, 'Make a new recovery key', 'A device was lost'], ready: 'I saved it' },
  joining: { press: ['Start fresh…'], ready: 'Use a code instead' },
  setup: { press: [], ready: 'Set up' },
  warnings: { press: [], ready: 'Stop this reset' },
}

test('the settings of secret chats, the setup sheet and the warnings', async () => {
  const open = await openKit('secret-devices')
  for (const [section, { press, ready }] of Object.entries(SECTIONS)) {
    const page = await open(section)
    // A name that fits two buttons throws, so the pattern for Remove includes the start of one
    // device's label.
    for (const name of press) await page.getByRole('button', { name }).click()
    await page.getByRole('button', { name: ready }).waitFor()
    await photograph(page, `secret-devices-${section}`)
  }

  const page = await open('approved')
  await page.getByRole('button', { name: 'Read the limits' }).click()
  await photograph(page, 'secret-devices-limits')
})
