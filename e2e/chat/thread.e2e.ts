// What of a conversation takes real layout, real focus and real pages of history.
import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  atHome,
  button,
  composer,
  conversationRow,
  expect,
  expectDraft,
  expectEditText,
  fillComposer,
  messageList,
  messageRow,
  messagesOnScreen,
  newFriendOf,
  numbered,
  pressOnMessage,
  replyLine,
  scrollMessages,
  scrollToMessage,
  threadHeader,
  threadWith,
  writeMessage,
} from '../support/index.ts'

const topOf = async (page: Page, words: string) => (await messageRow(page, words).getByText(words).boundingBox())?.y

/** Opens a conversation of Ada's own numbered messages, of which her client holds only the newest page. */
async function openLong(name: string, count: number) {
  const { service, self: ada, page } = await atHome('Ada')
  const friend = newFriendOf(service, ada, name)
  const hearAgain = service.faults.lose({ type: 'dm' })
  const posted = service.postMany(ada.id, friend.id, count)
  hearAgain()
  const last = service.post(ada.id, friend.id, 'as I said', { replyToId: posted[29]?.id })
  await conversationRow(page, name).click()
  await expect(messagesOnScreen(page)).toHaveCount(50)
  await expect(messageRow(page, last.body)).toBeInViewport()
  return { service, ada, page, friendSays: (words: string) => service.post(friend.id, ada.id, words) }
}

test('the view follows new messages only at the bottom; further up a pill counts them', async () => {
  const { page, friendSays } = await openLong('Bea', 60)
  for (const words of numbered(61, 80)) friendSays(words)
  await expect(messageRow(page, 'message 80')).toBeInViewport({ ratio: 1 })
  await fillComposer(page, 'a\ntall\ndraft\nof\nfive lines')
  await expect(messageRow(page, 'message 80')).toBeInViewport({ ratio: 1 })

  await scrollMessages(page, -500)
  await expect(messageRow(page, 'message 70')).not.toBeInViewport()
  friendSays('one')
  friendSays('two')
  await expect(button(page, '2 new messages')).toBeVisible()
  await expect(messageRow(page, 'one')).not.toBeInViewport()
  await button(page, '2 new messages').click()
  await expect(messageRow(page, 'two')).toBeInViewport()
  await expect(button(page, '2 new messages')).toBeHidden()
})

test('older pages arrive without moving what is being read, until all is there once', async () => {
  const { service, page } = await openLong('Cy', 130)
  const release = service.faults.hold({ type: 'dm-history' })
  await scrollToMessage(page, 'message 82', 'up')
  await expect.poll(() => messageList(page).evaluate((list) => list.scrollTop)).toBeLessThanOrEqual(1)
  const before = await topOf(page, 'message 85')
  release()
  await expect(messagesOnScreen(page)).toHaveCount(100)
  expect(await topOf(page, 'message 85')).toBe(before)

  await scrollToMessage(page, 'message 1', 'up')
  await expect(messagesOnScreen(page)).toHaveText([...numbered(1, 130), 'as I said'])
})

test('a reply leads far back; from there one can read on, or return at once', async () => {
  const { page, friendSays } = await openLong('Dov', 150)
  const jump = async () => {
    await replyLine(page).click()
    await expect(messageRow(page, 'message 30')).toBeInViewport()
    await expect(page.getByText('Viewing older messages')).toBeVisible()
  }

  await jump()
  friendSays('meanwhile')
  await button(page, 'Jump to present').click()
  await expect(messageRow(page, 'meanwhile')).toBeInViewport()

  await jump()
  await writeMessage(page, 'from the past')
  await expect(page.getByText('Viewing older messages')).toBeHidden()
  await expect(messageRow(page, 'from the past')).toBeInViewport()

  await jump()
  await scrollToMessage(page, 'from the past', 'down')
  await expect(messagesOnScreen(page)).toHaveText([...numbered(5, 150), 'as I said', 'meanwhile', 'from the past'])
  await expect(page.getByText('Viewing older messages')).toBeHidden()
})

test('unread messages open at their divider, which stays until their end was reached', async () => {
  const { page, friendSays } = await openLong('Eli', 60)
  const divider = messageList(page).getByText('40 new messages')
  const reopen = async () => {
    await button(page, 'Close conversation').click()
    await conversationRow(page, 'Eli').click()
  }
  await button(page, 'Close conversation').click()
  for (const words of numbered(61, 100)) friendSays(words)
  await expect(conversationRow(page, 'Eli')).toContainText('message 100')
  await conversationRow(page, 'Eli').click()
  await expect(divider).toBeInViewport()
  await expect(messageRow(page, 'message 100')).not.toBeInViewport()

  await scrollMessages(page, 100)
  await button(page, '40 new messages').click()
  await expect(divider).toBeInViewport()
  await reopen()
  await scrollToMessage(page, 'message 100', 'down')
  await expect(divider).toBeAttached()
  await expect(button(page, '40 new messages')).toBeHidden()
  await reopen()
  await expect(messageRow(page, 'message 100')).toBeInViewport()
  await expect(divider).not.toBeAttached()
})

test("a row's menu hands the focus on to where one writes, and Escape takes one step back at a time", async () => {
  const { page } = await openLong('Gil', 60)
  const item = (name: string) => page.getByRole('menuitem', { name })
  const openMenu = () => messageRow(page, 'message 59').click({ button: 'right' })

  await openMenu()
  await item('Reply').click()
  await expect(composer(page)).toBeFocused()
  await pressOnMessage(page, 'message 59', 'More actions')
  await item('Edit message').click()
  await page.keyboard.type('!')
  await expectEditText(page, 'message 59!')
  await page.keyboard.press('Escape')

  await openMenu()
  await item('Delete message').click()
  await expect(button(page, 'Cancel')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(item('Delete message')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('menu')).toBeHidden()
  await expect(button(page, 'Cancel reply')).toBeVisible()

  await messageRow(page, 'message 58').click()
  await page.keyboard.type('typed anywhere')
  await expectDraft(page, 'typed anywhere')
  await page.keyboard.press('Escape')
  await expect(button(page, 'Cancel reply')).toBeHidden()
  await expect(threadWith(page, 'Gil')).toBeVisible()
})

test('without a connection presence is not claimed, a send says that it waits, and the draft stays', async () => {
  const { service, ada, page } = await openLong('Fay', 60)
  const header = threadHeader(page, 'Fay')
  await expect(header).toContainText('Offline')
  const reconnect = service.faults.keepOffline(ada.id)
  await expect(header).not.toContainText('Offline')
  await writeMessage(page, 'from the tunnel')
  await fillComposer(page, 'half a thought')
  await expect(messageRow(page, 'from the tunnel')).toContainText('Waiting for connection…')

  reconnect()
  await expect(messageRow(page, 'from the tunnel').getByRole('status')).toBeHidden()
  await expectDraft(page, 'half a thought')
})
