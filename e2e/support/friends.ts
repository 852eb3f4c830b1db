import type { Page } from 'playwright'
import type { TestAccount } from '../../service/index.ts'
import { expect } from './expect.ts'

type Person = Pick<TestAccount, 'displayName' | 'handle'>

const rowOf = (page: Page, name: string) => ({ has: page.getByText(name, { exact: true }) })

/** The rail's way to the friends page. Its name counts the pending requests. */
export const friendsEntry = (page: Page) =>
  page.getByRole('navigation', { name: 'Conversations' }).getByRole('button', { name: /^Friends/ })

export const friendsTab = (page: Page, tab: 'Online' | 'All' | 'Pending' | 'Blocked') =>
  page.getByRole('tablist', { name: 'Friends' }).getByRole('tab', { name: tab })

/** A friend's row in the friends page's open list. */
export const friendRow = (page: Page, name: string) =>
  page.getByRole('tabpanel').getByRole('button').filter(rowOf(page, name))

export const conversationRows = (page: Page) => page.getByRole('list', { name: 'Direct messages' }).locator('.row')

export const conversationRow = (page: Page, name: string) => conversationRows(page).filter(rowOf(page, name))

export const handleField = (page: Page) => page.getByRole('textbox', { name: 'Add a friend by their handle' })

export async function openFriendsTab(page: Page, tab: Parameters<typeof friendsTab>[1]) {
  await friendsEntry(page).click()
  await friendsTab(page, tab).click()
}

/** Sends the add box, whatever comes of it. */
export async function submitHandle(page: Page, handle: string) {
  await friendsEntry(page).click()
  await page.getByRole('button', { name: 'Add friend', exact: true }).click()
  await handleField(page).fill(handle)
  await handleField(page).press('Enter')
}

/** From anywhere at home, until the request is listed as sent. */
export async function addFriend(page: Page, { displayName, handle }: Person) {
  await submitHandle(page, handle)
  await expect(page.getByRole('list', { name: 'Sent requests' })).toContainText(displayName)
}

/** From anywhere at home, until that person is listed as a friend. */
export async function acceptFriend(page: Page, name: string) {
  await openFriendsTab(page, 'Pending')
  await page.getByRole('button', { name: `Accept friend request from ${name}` }).click()
  await friendsTab(page, 'All').click()
  await expect(friendRow(page, name)).toBeVisible()
}

/** Through the friends page, so it works whether or not the rail lists the conversation. */
export async function openConversation(page: Page, name: string) {
  await openFriendsTab(page, 'All')
  await friendRow(page, name).click()
  await expect(conversationRow(page, name)).toHaveAttribute('aria-current', 'page')
}
