import { beforeAll, test } from 'vitest'
import type { Service, TestAccount } from '../service/index.ts'
import {
  accountButton,
  button,
  type Client,
  composer,
  conversationRow,
  expect,
  friendsEntry,
  mainWindow,
  newFriendOf,
  openStatusEditor,
  signIn,
  signOut,
  startService,
  startSignedIn,
  statusEditor,
} from './support/index.ts'

let service: Service
let mirel: TestAccount
let ilvo: TestAccount
let client: Client

beforeAll(async () => {
  service = await startService()
  mirel = service.createAccount('Mirel')
  ilvo = newFriendOf(service, mirel, 'Ilvo')
  service.post(mirel.id, ilvo.id, 'Are we launching?')
  client = await startSignedIn(service, mirel)
})

const sidebar = () => client.page.getByRole('complementary', { name: 'Sidebar' })
const menu = () => client.page.getByRole('menu', { name: 'Your account' })
const banner = () => client.page.getByRole('status').filter({ hasText: "can't reach Palvorin" })
const openThread = () => conversationRow(client.page, 'Ilvo').click()

test('the account menu works by keyboard, and Escape returns to its button', async () => {
  const { page } = client
  await accountButton(page).focus()
  const walk = [
    ['Enter', 'Online'],
    ['ArrowUp', 'Sign out'],
    ['Home', 'Online'],
    ['ArrowDown', 'Away'],
    ['ArrowDown', 'Busy'],
    ['Enter', 'Busy'],
    ['ArrowDown', 'Never'],
    ['ArrowRight', '30 min'],
    ['ArrowDown', 'Set a custom status'],
    ['End', 'Sign out'],
    ['ArrowUp', 'Copy handle'],
    ['Enter', 'Copied!'],
  ] as const
  for (const [key, item] of walk) {
    await page.keyboard.press(key)
    await expect(menu().locator('button:focus')).toContainText(item)
  }
  await page.keyboard.press('Escape')
  await expect(menu()).toBeHidden()
  await expect(accountButton(page)).toBeFocused()
})

async function pressMouseBack() {
  const devTools = await client.page.context().newCDPSession(client.page)
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devTools.send('Input.dispatchMouseEvent', { type, button: 'back', x: 700, y: 120, clickCount: 1 })
  }
  await devTools.detach()
}

test.each([
  ['the Back button', () => client.page.getByRole('banner').getByRole('button').first().click()],
  ['Alt+Left', () => client.page.keyboard.press('Alt+ArrowLeft')],
  ["the mouse's back key", pressMouseBack],
])('%s closes a dialog or a menu, and nothing beneath', async (_, back) => {
  await openThread()
  await openStatusEditor(client.page)
  await back()
  await expect(statusEditor(client.page)).toBeHidden()

  await accountButton(client.page).click()
  await expect(button(client.page, 'Close menu')).toBeEnabled()
  await back()
  await expect(menu()).toBeHidden()
  await expect(composer(client.page)).toBeVisible()
})

test('a cut connection shows the banner until it is back, and nothing typed is lost', async () => {
  await openThread()
  await composer(client.page).fill('If the tide')
  const heal = service.faults.keepOffline(mirel.id)
  await expect(banner()).toBeVisible()
  await client.page.keyboard.type(' agrees')
  heal()
  await expect(banner()).toBeHidden()
  await client.page.keyboard.press('Enter')
  await expect.poll(() => service.thread(ilvo.id, mirel.id).at(-1)?.body).toBe('If the tide agrees')
})

test('with the sidebar folded away, the rail tells of unread messages and leads to them', async () => {
  const { page } = client
  await friendsEntry(page).click()
  service.postMany(ilvo.id, mirel.id, 2)
  await page.keyboard.press('Control+Shift+B')
  await expect(sidebar()).toBeHidden()
  await expect(button(client.page, 'Sidebar')).toBeFocused()
  await expect(button(client.page, 'Direct Messages, 2 unread')).toBeVisible()

  await button(client.page, 'Ilvo, 2 unread').hover()
  await expect(page.getByText('Ilvo — 2 unread')).toBeVisible()
  await button(client.page, 'Ilvo, 2 unread').click()
  await expect(page.getByRole('main')).toContainText('message 2')
  await expect(button(client.page, 'Direct Messages')).toBeVisible()
  await expect(page.getByText('Ilvo — 2 unread')).toBeHidden()

  await button(client.page, 'Sidebar').click()
  await openStatusEditor(client.page)
  await page.keyboard.press('Control+Shift+B')
  await page.keyboard.press('Escape')
  await expect(sidebar()).toBeVisible()
})

test('the sidebar resizes by drag and arrows, Escape cancels a drag, and a restart remembers', async () => {
  const { mouse, keyboard } = client.page
  const expectWidth = (width: number) => expect.poll(async () => (await sidebar().boundingBox())?.width).toBe(width)
  const seam = client.page.getByRole('separator', { name: 'Resize sidebar' })
  const dragBy = async (pixels: number) => {
    const { x = 0 } = (await seam.boundingBox()) ?? {}
    await mouse.move(x + 4, 400)
    await mouse.down()
    await mouse.move(x + 4 + pixels, 400, { steps: 3 })
  }

  await dragBy(50)
  await mouse.up()
  await expectWidth(340)
  await dragBy(-80)
  await expectWidth(260)
  await keyboard.press('Escape')
  await mouse.up()
  await expectWidth(340)
  await seam.press('ArrowLeft')
  await expectWidth(324)

  await client.restart()
  await expectWidth(324)
})

test('signing in by the form does not flash the banner while the connection comes up', async () => {
  const { page } = client
  await signOut(page)
  const watch = await page.evaluateHandle(() => {
    const seen = { banner: false }
    const look = () => {
      seen.banner ||= document.body.textContent.includes("can't reach Palvorin")
    }
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
    return seen
  })
  const heal = service.faults.delay(200, { type: 'auth-ok' })
  await signIn(page, mirel)
  await expect(sidebar()).toContainText('Ilvo')
  heal()
  expect(await watch.jsonValue()).toEqual({ banner: false })
})

test("the title bar's buttons maximize, minimize and close the window", async () => {
  const windowState = () => mainWindow(client)
  await button(client.page, 'Maximize').click()
  await expect.poll(windowState).toMatchObject({ maximized: true })
  await button(client.page, 'Minimize').click()
  await expect.poll(windowState).toMatchObject({ minimized: true })
  await client.desk.focusWindow()
  await button(client.page, 'Close').click()
  await expect.poll(windowState).toMatchObject({ visible: false })
})
