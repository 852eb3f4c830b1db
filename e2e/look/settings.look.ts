import { test } from 'vitest'
import { SK } from '../../src/ground/prefs/keys.ts'
import { atHome, expect, openSettings, photograph, releaseNotes, settingRow, settingsSearch } from '../support/index.ts'

test('the settings page, its search, the appearance pane and the release notes', async () => {
  const { page } = await atHome('Wilhelmina van der Westhuizen', { stored: { [SK.whatsNew]: { lastSeen: '0.0.1' } } })
  await expect(releaseNotes(page)).toBeVisible()
  await photograph(page, 'settings-release-notes')
  await page.keyboard.press('Escape')

  await openSettings(page, 'Appearance')
  await photograph(page, 'settings-appearance')
  await page.getByRole('radio', { name: 'Sides' }).check()
  await page.getByRole('button', { name: 'Centred' }).click()
  await page.getByRole('button', { name: 'Your messages: Green' }).click()
  await settingRow(page, 'chat.reset').scrollIntoViewIfNeeded()
  await photograph(page, 'settings-colours')

  await openSettings(page, 'Privacy')
  await settingsSearch(page).fill('الإعدادات والخصوصية 设置 '.repeat(8))
  await photograph(page, 'settings-no-hits')
  await settingsSearch(page).fill('co')
  await photograph(page, 'settings-hits')

  // The flash is held, since four pictures take longer than it lasts.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await settingsSearch(page).fill('layout')
  await page.keyboard.press('Enter')
  await expect(settingRow(page, 'chat.layout')).toBeInViewport()
  await expect(settingRow(page, 'chat.layout')).not.toHaveClass(/set-row-flash/)
  await settingRow(page, 'chat.layout').evaluate((row) => row.classList.add('set-row-flash'))
  await photograph(page, 'settings-jump')
})
