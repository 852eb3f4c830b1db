import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  accountButton,
  atHome,
  atSignIn,
  clipboardText,
  closeWelcome,
  expect,
  question,
  signOut,
  submitSignIn,
  welcome,
} from '../support/index.ts'

async function atWelcome() {
  const { service, self: mirel, client } = await atSignIn('Mirel')
  await submitSignIn(client.page, mirel)
  await expect(welcome(client.page)).toContainText('Welcome, Mirel!')
  return { service, mirel, client, page: client.page }
}

const firstFriendField = (page: Page) => page.getByRole('textbox', { name: 'Add your first friend' })

async function add(page: Page, handle: string) {
  await firstFriendField(page).fill(handle)
  await firstFriendField(page).press('Enter')
}

test('the welcome hands out the handle and sends a first request', async () => {
  const { service, mirel, client, page } = await atWelcome()
  const kit = service.createAccount('Kit')

  await page.getByRole('button', { name: 'Copy your handle' }).click()
  await expect.poll(() => clipboardText(client)).toBe(mirel.handle)

  await add(page, mirel.handle)
  await expect(welcome(page)).toContainText('That’s your own handle')

  await add(page, 'Nobody#0001')
  await expect(welcome(page)).toContainText('No one with that handle')
  await expect(page.getByText('No one with that handle')).toHaveCount(1)

  await add(page, kit.handle.toLowerCase())
  await expect(welcome(page)).toContainText(`Request sent to ${kit.handle.toLowerCase()}`)
  await expect(firstFriendField(page)).toHaveValue('')
})

test('Tab stays in the welcome, and a selection released over the backdrop closes nothing', async () => {
  const { page } = await atWelcome()
  for (const key of ['Tab', 'Shift+Tab']) {
    for (let presses = 0; presses < 10; presses++) {
      await page.keyboard.press(key)
      await expect(welcome(page).locator(':focus')).toHaveCount(1)
    }
  }

  await welcome(page).getByText('share it so friends can add you').hover()
  await page.mouse.down()
  await page.mouse.move(20, 300)
  await page.mouse.up()
  await expect(welcome(page)).toBeVisible()

  await page.mouse.click(20, 300)
  await expect(welcome(page)).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Friends' })).toBeFocused()
})

test('Escape closes a dialog, and the focus returns where it was', async () => {
  const { page } = await atHome('Ada')
  await accountButton(page).press('Enter')
  await page.getByRole('menuitem', { name: 'Sign out' }).press('Enter')
  await expect(question(page).getByRole('button', { name: 'Cancel' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(question(page)).toBeHidden()
  await expect(accountButton(page)).toBeFocused()
})

test('each account is welcomed once on a computer', async () => {
  const { service, client } = await atWelcome()
  await client.restart()
  await closeWelcome(client.page)

  // Under a welcome, the account's button could not be pressed.
  const page = await client.restart()
  await signOut(page)
  await submitSignIn(page, service.createAccount('Kit'))
  await expect(welcome(page)).toContainText('Welcome, Kit!')
})
