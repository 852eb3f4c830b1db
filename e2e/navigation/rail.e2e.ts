import type { Page } from 'playwright'
import { test } from 'vitest'
import { systemClock } from '../../shared/clock.ts'
import { communityOf } from '../../shared/communities/test-records.ts'
import { MINUTE_MS } from '../../shared/days.ts'
import { barriersOn } from '../support/accessibility.ts'
import {
  backButton,
  borrowSignedIn,
  button,
  choose,
  communityRail,
  conversationRow,
  expect,
  expectOpen,
  friendsEntry,
  menuItem,
  newFriendOf,
  openRowMenu,
  railIcon,
  sharedService,
} from '../support/index.ts'

/** Ada's rail: the group Crew, then Cy, then Bea. */
async function adaWithConversations() {
  let minutesAgo = 2
  const service = await sharedService({ clock: { ...systemClock, now: () => Date.now() - minutesAgo * MINUTE_MS } })
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  const cy = newFriendOf(service, ada, 'Cy')
  const crew = service.createGroup(ada.id, [bea.id, cy.id], 'Crew')
  service.post(ada.id, bea.id, 'Lunch?')
  minutesAgo = 1
  service.post(ada.id, cy.id, 'Keys?')
  minutesAgo = 0
  service.postInGroup(ada.id, crew.id, 'Ready?')
  const { page } = await borrowSignedIn(service, ada)
  await expect(conversationRow(page, 'Crew')).toBeVisible()
  return { service, ada, bea, crew, page }
}

test('a mute reaches the second device; a closed conversation goes on both and returns with a message', async () => {
  const { service, ada, bea, crew, page: desk } = await adaWithConversations()
  const { page: laptop } = await borrowSignedIn(service, ada)
  const onBoth = (step: (page: Page) => Promise<unknown>) => Promise.all([desk, laptop].map(step))

  await openRowMenu(desk, 'Crew')
  await choose(desk, 'Mute conversation')
  await openRowMenu(laptop, 'Crew')
  await expect(menuItem(laptop, 'Unmute conversation')).toBeVisible()
  await choose(laptop, 'Close group')
  await onBoth((page) => expect(conversationRow(page, 'Crew')).toBeHidden())
  service.post(bea.id, ada.id, 'Are you coming?')
  await expect(conversationRow(desk, 'Bea').getByRole('img', { name: '1 unread' })).toBeVisible()
  await conversationRow(desk, 'Bea').focus()
  await desk.keyboard.press('Shift+F10')
  await choose(desk, 'Close DM')
  await onBoth((page) => expect(conversationRow(page, 'Bea')).toBeHidden())

  service.post(bea.id, ada.id, 'Gladly')
  service.postInGroup(bea.id, crew.id, 'All aboard')
  await onBoth((page) => expect(conversationRow(page, 'Bea')).toContainText('Gladly'))
  await onBoth((page) => expect(conversationRow(page, 'Crew')).toContainText('Bea: All aboard'))
  await conversationRow(desk, 'Crew').click()
  await onBoth((page) => expect(conversationRow(page, 'Crew').getByRole('img', { name: /unread/ })).toBeHidden())
})

test('Ctrl+Tab steps through the rows, and Back retraces the way by button and keys', async () => {
  const { page } = await adaWithConversations()
  await expect(button(page, 'Back')).toBeDisabled()
  for (const [keys, reached] of [
    ['Control+Tab', 'Crew'],
    ['Control+Shift+Tab', 'Bea'],
    ['Control+Shift+Tab', 'Cy'],
  ] as const) {
    await page.keyboard.press(keys)
    await expectOpen(page, reached)
  }

  await backButton(page, 'Bea').click()
  await expectOpen(page, 'Bea')
  await page.keyboard.press('Alt+ArrowLeft')
  await expectOpen(page, 'Crew')
  await backButton(page, 'Friends').click()
  await expect(friendsEntry(page)).toHaveAttribute('aria-current', 'page')
  await expect(button(page, 'Back')).toBeDisabled()
})

test('communities are reordered by mouse and keys, and keep their order over a reload', async () => {
  const { service, page } = await adaWithConversations()
  const communities = ['Anchor', 'Buoy', 'Cove'].map((name) =>
    communityOf(name, { channels: [{ id: `${name}-chat` }] }),
  )
  const list = () => service.faults.push({ type: 'community-list', communities })
  const icons = communityRail(page).locator('[draggable=true]')
  const flyout = page.locator('.tooltip')
  list()

  await railIcon(page, 'Anchor').dragTo(railIcon(page, 'Cove'))
  await expect(icons).toHaveText(['Bu', 'An', 'Co'])
  await page.mouse.move(600, 20)
  await railIcon(page, 'Anchor').focus()
  await page.keyboard.press('Tab')
  await expect(flyout).toHaveText('Cove')
  for (let press = 0; press < 3; press++) await page.keyboard.press('Alt+ArrowUp')
  await expect(icons).toHaveText(['Co', 'Bu', 'An'])
  await page.keyboard.press('Alt+ArrowDown')
  await expect(icons).toHaveText(['Bu', 'Co', 'An'])
  await expect(railIcon(page, 'Cove')).toBeFocused()
  expect(await barriersOn(page)).toEqual([])

  await page.reload()
  await expect(conversationRow(page, 'Crew')).toBeVisible()
  list()
  await expect(icons).toHaveText(['Bu', 'Co', 'An'])
})
