// The only file that knows the markup of a thread, its rows and its composer. Tests use these steps instead.
import type { Locator, Page } from 'playwright'
import { expect, PATIENCE_MS } from './expect.ts'

/** The words that `postMany` writes, both ends included. */
export const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => `message ${from + i}`)

export const threadWith = (page: Page, name: string) => page.getByRole('region', { name: `Conversation with ${name}` })

/** The name and presence above a conversation. */
export const threadHeader = (page: Page, name: string) => threadWith(page, name).locator('header')

/** The list that scrolls. */
export const messageList = (page: Page) => page.getByRole('log', { name: 'Messages', exact: true })

/** It is a combobox while it has a list of suggestions open. */
const editable = (page: Page, name: string | RegExp) =>
  page.getByRole('textbox', { name }).or(page.getByRole('combobox', { name }))

/** For focus, keys and clicks. Its text is written with `fillComposer` and read with `expectDraft`. */
export const composer = (page: Page) => editable(page, /^(Message |Secret message$)/)

/** The box around the composer, which draws its focus ring. */
export const composerFrame = (page: Page) => page.locator('.composer').filter({ has: composer(page) })

const editField = (page: Page) => editable(page, 'Edit your message')

/** Emoji are pictures there, and the editor adds line breaks of its own to hold the caret. */
const textOf = (field: Locator) =>
  field.evaluate((element) => {
    const copy = element.ownerDocument.importNode(element, true)
    for (const image of copy.querySelectorAll('img')) image.replaceWith(image.alt)
    for (const br of copy.querySelectorAll('br')) br.replaceWith(br.matches(':last-child') ? '' : '\n')
    return copy.textContent
  })

/** The rows of the list that is open above the composer. */
export const suggestions = (page: Page) => page.locator('.composer').getByRole('option')

/** Replaces the draft, and leaves the focus at its end. */
export const fillComposer = (page: Page, text: string) => composer(page).fill(text)

/** Adds to the draft, key by key. */
export const typeInComposer = (page: Page, text: string) => composer(page).pressSequentially(text)

export const expectDraft = (page: Page, text: string) => expect.poll(() => textOf(composer(page))).toBe(text)

/** Of the message that is being edited. */
export const expectEditText = (page: Page, text: string) => expect.poll(() => textOf(editField(page))).toBe(text)

/** The words of every row, oldest first, waiting sends included: `expect(messagesOnScreen(page)).toHaveText([…])`. */
export const messagesOnScreen = (page: Page) => messageList(page).locator('.md-content > p')

/** The whole row whose own words are exactly these. */
export const messageRow = (page: Page, words: string) =>
  messageList(page)
    .getByRole('article')
    .filter({ has: page.locator('.md-content').getByText(words, { exact: true }) })

/** Rows that are still on their way, or have failed. */
export const waitingRows = (page: Page) => page.locator('article.pending')

/** The row that a jump has just led to. */
export const expectHighlighted = (page: Page, words: string) =>
  expect(messageRow(page, words)).toContainClass('jump-flash')

/** The line of a reply that leads to what it answers. */
export const replyLine = (within: Page | Locator) => within.getByTitle('Jump to the original message')

/** Sends the words from the composer, and waits for nothing. */
export async function submitMessage(page: Page, words: string) {
  await fillComposer(page, words)
  await composer(page).press('Enter')
}

/** Into the open conversation, until its row is there: sent, or still waiting. */
export async function writeMessage(page: Page, words: string) {
  await submitMessage(page, words)
  await expect(messageRow(page, words).last()).toBeVisible()
}

/** Presses a button of the row's toolbar. */
export async function pressOnMessage(page: Page, words: string, button: string) {
  await messageRow(page, words).hover()
  await messageRow(page, words).getByRole('button', { name: button }).last().click()
}

/** Leaves the edit box open with the new words. */
export async function startEditing(page: Page, words: string, newWords: string) {
  await pressOnMessage(page, words, 'More actions')
  await page.getByRole('menuitem', { name: 'Edit message' }).click()
  await editField(page).fill(newWords)
}

export async function editMessage(page: Page, words: string, newWords: string) {
  await startEditing(page, words, newWords)
  await page.keyboard.press('Enter')
}

/** Why the last edit wasn't saved. */
export const editNotice = (page: Page) => page.getByRole('article').getByRole('alert')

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
    await expect(messageRow(page, words)).toBeInViewport({ timeout: 500 })
  }).toPass({ intervals: [0], timeout: 2 * PATIENCE_MS })
}

/**
 * Reads the conversation from its first message to its last. A thread draws only a window of them, so every window on
 * the way must be an unbroken piece of `all` that overlaps the one before: then none is missing, and none is doubled.
 */
export async function expectWholeThread(page: Page, all: readonly string[]) {
  await scrollToMessage(page, all[0] ?? '', 'up')
  const windows: string[][] = []
  await expect(async () => {
    windows.push(await messagesOnScreen(page).allTextContents())
    await scrollMessages(page, 1500)
    expect(windows.at(-1)?.at(-1)).toBe(all.at(-1))
  }).toPass({ intervals: [0], timeout: 2 * PATIENCE_MS })

  let readUpTo = 1
  for (const drawn of windows) {
    const start = all.indexOf(drawn[0] ?? '')
    expect(start).toBeLessThan(readUpTo)
    expect(drawn).toEqual(all.slice(start, start + drawn.length))
    readUpTo = start + drawn.length
  }
}

export const unreadDivider = (page: Page) => messageList(page).locator('.unread-divider')

/** The row under the divider. */
export const firstUnreadRow = (page: Page) => messageList(page).locator('.unread-divider + article')

export const groupThread = (page: Page, label: string) => page.getByRole('region', { name: `Conversation in ${label}` })

/** Its name lists those who have read a group's last message. */
export const seenBy = (page: Page) => messageList(page).getByRole('status', { name: /^Seen by/ })

/** The group's name in its header, which opens the list of members. */
export const membersButton = (page: Page) => page.getByTitle('View members')
