import { test } from 'vitest'
import { barriersOn } from '../support/accessibility.ts'
import { atHome, button, expect, openKit, openSettings, photograph, settingRow } from '../support/index.ts'

const HARBOUR = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800">
  <rect width="1200" height="800" fill="#f4b678" /><circle cx="640" cy="420" r="170" fill="#fff3d6" />
  <rect y="500" width="1200" height="300" fill="#1d4e6b" /><path d="M420 560h220l-40 50H460zM530 300v250H430z" />
</svg>`
const PICTURE = { name: 'harbour.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(HARBOUR) }

test('Direct-only cards and the crop dialog', async () => {
  const page = await (await openKit('transfers'))()
  await page.getByText('Sending 30%').waitFor()
  await photograph(page, 'direct-cards')
  const onCards = await barriersOn(page)

  await page.locator('input[type=file]').setInputFiles(PICTURE)
  await page.getByRole('application').press('+')
  await photograph(page, 'crop')
  await page.getByRole('button', { name: 'Save picture' }).click()
  await page.getByText('Avatar upload failed.').waitFor()
  await photograph(page, 'crop-failed')
  expect([onCards, await barriersOn(page)]).toEqual([[], []])
})

test('the profile pane with a picture', async () => {
  const { page } = await atHome('Mirel')
  await openSettings(page, 'Profile')
  const row = settingRow(page, 'profile.picture')
  await row.locator('input[type=file]').setInputFiles(PICTURE)
  await button(page, 'Save picture').click()
  await expect(row.locator('.avatar img')).toHaveJSProperty('naturalWidth', 256)
  await row.scrollIntoViewIfNeeded()
  await photograph(page, 'settings-profile-picture')
})
