import { test } from 'vitest'
import { DAY_MS } from '../../shared/days.ts'
import { atHome, button, expect, openSettings, photograph, settingRow } from '../support/index.ts'

const device = (label: string, platform: string, daysAgo: number) => {
  const time = Date.now() - daysAgo * DAY_MS
  return { id: label, label, platform, createdAt: time - DAY_MS, lastUsed: time, online: daysAgo === 0, current: false }
}

test('the account’s panes', async () => {
  const { service, page } = await atHome('Mirel')
  service.publishAndroidApp('2.1.0', new Uint8Array(24 * 2 ** 20))
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })
  async function picture(name: string, row: string) {
    await settingRow(page, row).evaluate((element) => element.scrollIntoView({ block: 'center' }))
    await photograph(page, `settings-${name}`)
  }

  await openSettings(page, 'Profile')
  await field('Profile bio').fill('Builds small boats, slowly.')
  await picture('profile', 'profile.status')
  await field('Display name').fill('عبد الرحمن بن محمد الهاشمي ＃12')
  await field('Profile bio').fill('造船的人。'.repeat(60))
  await picture('profile-awkward', 'profile.identity')

  await button(page, 'Privacy').click()
  await picture('privacy', 'privacy.lastSeen')

  await button(page, 'Devices & sign-in').click()
  await expect(page.getByText('This device', { exact: true })).toBeVisible()
  service.faults.push({
    type: 'sessions',
    sessions: [
      { ...device('Workshop PC', 'desktop', 0), current: true },
      { ...device('هاتف ميريل', 'android', 0), mediaKeysAt: Date.now() - 3 * DAY_MS },
      device('W'.repeat(64), 'toaster', 40),
    ],
  })
  await button(page, 'Sign out others').click()
  await picture('devices', 'devices.sessions')
  await picture('devices-phone', 'devices.link')

  await button(page, 'Notifications').click()
  await picture('notifications', 'notify.master')
  await picture('notifications-cues', 'sounds.cues')

  await button(page, 'General').click()
  await picture('general', 'general.closeToTray')
  await page.locator('summary', { hasText: 'Advanced' }).click()
  await field('Server address').fill('wss://elsewhere.example')
  await button(page, 'Save & reconnect').click()
  await picture('general-address', 'general.serverUrl')

  await button(page, 'Keybinds').click()
  await button(page, 'Toggle deafen: not set').click()
  await picture('keybinds', 'keybind.pushToTalk')

  await button(page, 'Diagnostics').click()
  await picture('diagnostics', 'diag.reports')
})
