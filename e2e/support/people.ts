// The dialogs for people, search and forwarding.
import type { Page } from 'playwright'
import { choose } from './controls.ts'
import { pressOnMessage } from './thread.ts'

export const profileCard = (page: Page, name: string) => page.getByRole('dialog', { name: `Profile of ${name}` })

/** From the friends page's open list. */
export async function openProfile(page: Page, name: string) {
  await page
    .getByRole('tabpanel')
    .getByRole('button', { name: /^View .*'s profile$/ })
    .and(page.getByTitle(name))
    .click()
  await profileCard(page, name).waitFor()
}

export const searchPanel = (page: Page) => page.getByRole('dialog', { name: 'Search all messages' })

export const searchHits = (page: Page) => searchPanel(page).getByRole('listitem').getByRole('button')

/** Opens the panel if need be. */
export async function searchMessages(page: Page, words: string) {
  await page.keyboard.press('Control+Shift+F')
  await searchPanel(page).getByRole('textbox').fill(words)
}

export const forwardDialog = (page: Page) => page.getByRole('dialog', { name: 'Forward message' })

export async function openForward(page: Page, words: string) {
  await pressOnMessage(page, words, 'More actions')
  await choose(page, 'Forward')
  await forwardDialog(page).waitFor()
}

export async function forwardMessage(page: Page, words: string, destination: string) {
  await openForward(page, words)
  await forwardDialog(page).getByRole('button', { name: destination }).click()
}
