/*
 * Photographs the menu that a right click opens on selected text, first in the composer and then
 * in a message. Both go the same way: shrink the window, select, right-click, wait for the menu by
 * its name, and take the picture.
 */
import { test } from 'vitest'
import {
  composer,
  expect,
  fillComposer,
  messagesOnScreen,
  openConversation,
  photograph,
  startService,
  startSignedIn,
} from '../support/index.ts'

/**
 * Near the top left corner, because Playwright clicks the centre by default, which can miss a
 * short text in a wide element.
 */
const RIGHT_CLICK = { button: 'right', position: { x: 16, y: 12 } } as const

test('the menus of a field and of a selection', async () => {
  const service = await startService()
  const self = service.createAccount('Mirel')
  const friend = service.createAccount('Ilvo')
  service.makeFriends(self.id, friend.id)
  service.post(self.id, friend.id, 'What did the survey say about the keel?')
  service.post(friend.id, self.id, 'Silicon bronze bolts')
  const { page } = await startSignedIn(service, self)
  await openConversation(page, 'Ilvo')
  // A menu stays at its point when the window grows, so it is opened in the smallest.
  const shrink = () => page.setViewportSize({ width: 820, height: 540 })

  await shrink()
  await fillComposer(page, 'That is a relief')
  await composer(page).selectText()
  await composer(page).click(RIGHT_CLICK)
  await expect(page.getByRole('menu', { name: 'Text field actions' })).toBeVisible()
  await photograph(page, 'context-menu-field')
  // The first menu must be gone before the message can be selected and clicked.
  await page.keyboard.press('Escape')

  await shrink()
  // The last message is Ilvo's, since it was posted second.
  const words = messagesOnScreen(page).last()
  await words.selectText()
  await words.click(RIGHT_CLICK)
  await expect(page.getByRole('menu', { name: 'Selected text actions' })).toBeVisible()
  await photograph(page, 'context-menu-selection')
})
