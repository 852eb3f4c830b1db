import { test } from 'vitest'
import {
  adaAndBea,
  answer,
  choose,
  expect,
  friendsTab,
  openFriendsTab,
  openProfile,
  profileCard,
  reconnectingBanner,
  submitMessage,
  toasts,
  waitingRows,
} from '../support/index.ts'

test('a block from the profile card ends the friendship, and what the other had queued never arrives', async () => {
  const { service, bea, borrowAda, borrowBea, stored } = await adaAndBea()
  const [{ page }, beas] = await Promise.all([borrowAda(), borrowBea()])
  const restore = service.faults.keepOffline(bea.id)
  await expect(reconnectingBanner(beas.page)).toBeVisible()
  await submitMessage(beas.page, 'One more thing')
  await expect(waitingRows(beas.page)).toHaveCount(1)

  await openFriendsTab(page, 'All')
  await openProfile(page, 'Bea')
  await profileCard(page, 'Bea').getByRole('button', { name: 'More options' }).click()
  await choose(page, 'Block')
  await answer(page, 'Block')
  await expect(friendsTab(page, 'Blocked')).toHaveText('Blocked — 1')
  await expect(page.getByText('No friends yet.')).toBeVisible()

  restore()
  await expect(beas.page.getByText('No conversations yet.')).toBeVisible()
  await expect(toasts(beas.page)).toContainText('What you wrote couldn’t be sent')
  expect(stored()).toEqual([])
  await expect(page.getByText('One more thing')).toHaveCount(0)
})
