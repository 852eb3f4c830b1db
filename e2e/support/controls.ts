// The controls that every screen has, by the names that a person reads.
import type { Page } from 'playwright'

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

export const menuItem = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true })

export const choose = (page: Page, name: string) => menuItem(page, name).click()

/** The dialog that holds the page up, whichever role it has. */
export const question = (page: Page) => page.locator('[aria-modal]')

export const answer = (page: Page, name: string) => question(page).getByRole('button', { name, exact: true }).click()

export const toasts = (page: Page) => page.getByRole('region', { name: 'Notifications' })
