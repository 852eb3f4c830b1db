import type { Page } from 'playwright'
import { expect } from './expect.ts'
import { accountButton } from './sign-in.ts'

export const statusEditor = (page: Page) => page.getByRole('dialog', { name: 'Set a custom status' })

export const statusField = (page: Page) => statusEditor(page).getByRole('textbox', { name: 'Status text' })

/** For someone who has no status yet; until one can type. */
export async function openStatusEditor(page: Page) {
  await accountButton(page).click()
  await page.getByRole('menuitem', { name: 'Set a custom status' }).click()
  await expect(statusField(page)).toBeFocused()
}
