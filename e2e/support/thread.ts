import type { Locator, Page } from 'playwright'
import { expect } from './expect.ts'

/** The words that `postMany` writes, both ends included. */
export const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => `message ${from + i}`)

export const threadWith = (page: Page, name: string) => page.getByRole('region', { name: `Conversation with ${name}` })

/** The list that scrolls. */
export const messageList = (page: Page) => page.getByRole('region', { name: 'Messages', exact: true })

export const composer = (page: Page) => page.getByRole('textbox', { name: /^Message / })

/** The words of every row, oldest first, waiting sends included: `expect(messagesOnScreen(page)).toHaveText([…])`. */
export const messagesOnScreen = (page: Page) => messageList(page).locator('.md-content > p')

/** The whole row whose own words are exactly these. */
export const messageRow = (page: Page, words: string) =>
  messageList(page)
    .getByRole('article')
    .filter({ has: page.locator('.md-content').getByText(words, { exact: true }) })

/** The line of a reply that leads to what it answers. */
export const replyLine = (within: Page | Locator) => within.getByTitle('Jump to the original message')

/** Into the open conversation, until its row is there: sent, or still waiting. */
export async function writeMessage(page: Page, words: string) {
  await composer(page).fill(words)
  await composer(page).press('Enter')
  await expect(messageRow(page, words).last()).toBeVisible()
}

/** Presses a button of the row's toolbar. */
export async function pressOnMessage(page: Page, words: string, button: string) {
  await messageRow(page, words).hover()
  await messageRow(page, words).getByRole('button', { name: button }).last().click()
}

export async function editMessage(page: Page, words: string, newWords: string) {
  await pressOnMessage(page, words, 'More actions')
  await page.getByRole('menuitem', { name: 'Edit message' }).click()
  await page.getByRole('textbox', { name: 'Edit your message' }).fill(newWords)
  await page.keyboard.press('Enter')
}

export async function deleteMessage(page: Page, words: string) {
  await pressOnMessage(page, words, 'More actions')
  await page.getByRole('menuitem', { name: 'Delete message' }).click()
  await page.getByRole('alertdialog', { name: 'Delete this message?' }).getByRole('button', { name: 'Delete' }).click()
}

/** With one of the quick reactions; a second time takes it back. */
export async function reactTo(page: Page, words: string, emoji: string) {
  await pressOnMessage(page, words, 'Add reaction')
  await page.getByRole('button', { name: `React with ${emoji}` }).click()
}

/** Turns the wheel over the list; negative is up. */
export async function scrollMessages(page: Page, pixels: number) {
  await messageList(page).hover()
  await page.mouse.wheel(0, pixels)
}

/** Keeps turning the wheel, while pages load, until that message is in view. */
export async function scrollToMessage(page: Page, words: string, direction: 'up' | 'down') {
  await expect(async () => {
    await scrollMessages(page, direction === 'up' ? -5000 : 5000)
    await expect(messageRow(page, words)).toBeInViewport({ timeout: 250 })
  }).toPass({ intervals: [0], timeout: 30_000 })
}
