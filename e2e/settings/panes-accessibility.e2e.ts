import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import { atHome, button, expect, openSettings, settingRow } from '../support/index.ts'

const ROW_OF_PANE = {
  Profile: 'profile.identity',
  Privacy: 'privacy.lastSeen',
  'Devices & sign-in': 'devices.link',
  Notifications: 'sounds.cues',
  Calls: 'voice.noiseSuppression',
  Keybinds: 'keybind.reset',
  Diagnostics: 'diag.reports',
  General: 'general.whatsNewView',
}

/** The heading "Notification" is in its button's name as "notifications", which the check takes for another word. */
const PLURAL_NAME = /label-content-name-mismatch: .*aria-label="Turn notifications on or off/

test('no barriers in the account’s panes', async () => {
  const { barriers, examine } = audit()
  const { service, self, page } = await atHome('Ada')
  service.signIn(self.id)
  service.publishAndroidApp('2.1', new Uint8Array(9))
  await openSettings(page)
  for (const [pane, row] of Object.entries(ROW_OF_PANE)) {
    await button(page, pane).click()
    await expect(settingRow(page, row)).toBeVisible()
    await examine(page, pane)
  }
  await page.locator('summary', { hasText: 'Advanced' }).click()
  await page.getByRole('textbox', { name: 'Server address' }).fill('wss://elsewhere.example')
  await button(page, 'Save & reconnect').click()
  await examine(page, 'a refused address')
  expect(barriers.filter((barrier) => !PLURAL_NAME.test(barrier))).toEqual([])
})
