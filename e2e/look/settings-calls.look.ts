import { test } from 'vitest'
import { SK } from '../../src/ground/prefs/keys.ts'
import { atHome, button, expect, openSettings, photograph, settingRow } from '../support/index.ts'

test('the Calls pane', async () => {
  const { page } = await atHome('Mirel', { stored: { [SK.prefs]: { micId: 'unplugged' } } })
  await openSettings(page, 'Calls')
  await button(page, 'Test microphone').click()
  await button(page, 'Test camera').click()
  await expect(page.getByText('testing the default one')).toBeVisible()
  await settingRow(page, 'voice.speaker').evaluate((row) => row.scrollIntoView({ block: 'center' }))
  await photograph(page, 'settings-calls')

  await page.getByRole('radio', { name: 'Push to talk' }).check()
  await button(page, 'Open Keybinds →').scrollIntoViewIfNeeded()
  await photograph(page, 'settings-calls-input')
})
