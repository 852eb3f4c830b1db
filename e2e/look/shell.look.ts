import { test } from 'vitest'
import { accountButton, expect, photograph, startService, startSignedIn } from '../support/index.ts'

test('the frame, the account bar and the rail', async () => {
  const service = await startService()
  const mirel = service.createAccount('Mirel')
  for (const [name, unread] of Object.entries({ Ilvo: 1, Saskia: 12, Noor: 3 })) {
    const friend = service.createAccount(name)
    service.makeFriends(mirel.id, friend.id)
    service.postMany(friend.id, mirel.id, unread, () => 'The varnish needs one more day')
  }
  const { page } = await startSignedIn(service, mirel)

  await accountButton(page).click()
  await page.getByRole('menuitemradio', { name: 'Busy' }).click()
  await photograph(page, 'shell-account-menu')

  await page.getByRole('menuitem', { name: 'Set a custom status' }).click()
  await page.getByLabel('Status text').fill('⛵ On the slip until three')
  await page.getByLabel('Clear after').selectOption('4 hours')
  await page.getByRole('button', { name: 'Save' }).click()
  await accountButton(page).click()
  await page.getByRole('menuitem', { name: 'Change status' }).click()
  await photograph(page, 'shell-status-editor')
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Sidebar', exact: true }).click()
  await page.getByRole('button', { name: 'Saskia, 12 unread', exact: true }).hover()
  await photograph(page, 'shell-folded')
  await page.getByRole('button', { name: 'Sidebar', exact: true }).click()

  service.faults.keepOffline(mirel.id)
  await expect(accountButton(page)).toContainText('Offline')
  await accountButton(page).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await photograph(page, 'shell-offline-sign-out')
})
