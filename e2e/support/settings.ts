import type { Page } from 'playwright'
import { expect } from './expect.ts'

export const settingsDialog = (page: Page) => page.getByRole('dialog', { name: 'Settings', exact: true })

export const settingsSearch = (page: Page) => page.getByRole('searchbox', { name: /^Search (community )?settings$/ })

export const settingsTabs = (page: Page) => page.getByRole('navigation', { name: /settings categories$/i })

export const settingsTab = (page: Page, label: string) =>
  settingsTabs(page).getByRole('button', { name: label, exact: true })

export const settingRow = (page: Page, id: string) => page.locator(`[data-setting-id="${id}"]`)

/** Opens the account's settings unless they are open, and waits for the rows of that tab. Returns the dialog. */
export async function openSettings(page: Page, tabLabel?: string) {
  const dialog = settingsDialog(page)
  if (!(await dialog.isVisible())) await page.getByRole('button', { name: 'Settings', exact: true }).click()
  if (tabLabel) await settingsTab(page, tabLabel).click()
  await expect(dialog.locator('[data-setting-id]').first()).toBeVisible()
  return dialog
}

export const releaseNotes = (page: Page) => page.getByRole('dialog', { name: "What's new" })
