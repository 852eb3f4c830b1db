import { test } from 'vitest'
import { SK } from '../../src/ground/prefs/keys.ts'
import { audit } from '../support/accessibility.ts'
import { atHome, expect, openSettings, releaseNotes, settingRow, settingsSearch } from '../support/index.ts'

test('no barriers in the release notes, the settings search and the appearance pane', async () => {
  const { barriers, examine } = audit()
  const stored = { [SK.whatsNew]: { lastSeen: '0.0.1' }, [SK.chatAppearance]: { layout: 'sides', ownTint: '#6d5efc' } }
  const { page } = await atHome('Ada', { stored })
  await expect(releaseNotes(page)).toBeVisible()
  await examine(page, 'release notes')
  await page.keyboard.press('Escape')

  await openSettings(page, 'Appearance')
  await examine(page, 'appearance')
  await openSettings(page, 'General')
  await settingsSearch(page).fill('no such thing')
  await examine(page, 'no hits')
  await settingsSearch(page).fill('tint')
  await examine(page, 'hits')
  await page.keyboard.press('Enter')
  await expect(settingRow(page, 'chat.ownTint')).toBeInViewport()
  await examine(page, 'after a jump')
  expect(barriers).toEqual([])
})
