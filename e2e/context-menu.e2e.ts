import type { Locator } from 'playwright'
import { beforeAll, test } from 'vitest'
import {
  type Client,
  choose,
  clipboardText,
  composer,
  emailField,
  expect,
  menuItem,
  messagesOnScreen,
  newFriendOf,
  openConversation,
  passwordField,
  startClient,
  startService,
  startSignedIn,
} from './support/index.ts'

/** On the first word, so that a selection stays as it is. */
const ON_THE_TEXT = { position: { x: 16, y: 12 } }

let client: Client
let field: Locator

const clipboard = () => clipboardText(client)
const rightClick = (target: Locator) => target.click({ button: 'right', ...ON_THE_TEXT })

async function chooseOn(target: Locator, name: string) {
  await rightClick(target)
  await choose(client.page, name)
  await expect(client.page.getByRole('menu')).toBeHidden()
}

async function selectAll() {
  await chooseOn(field, 'Select all')
  await expect.poll(() => client.page.evaluate('String(getSelection())')).toBe(await field.inputValue())
}

beforeAll(async () => {
  const service = await startService()
  const self = service.createAccount('Mirel')
  const friend = newFriendOf(service, self, 'Ilvo')
  service.post(friend.id, self.id, 'Keel & bolts')
  client = await startSignedIn(service, self)
  await openConversation(client.page, 'Ilvo')
  field = composer(client.page)
})

test('in a field, words are selected, cut, brought back, copied and pasted', async () => {
  await field.fill('High tide')
  await selectAll()
  await chooseOn(field, 'Cut')
  await expect(field).toHaveValue('')
  expect(await clipboard()).toBe('High tide')

  await chooseOn(field, 'Undo')
  await expect(field).toHaveValue('High tide')
  await chooseOn(field, 'Redo')
  await expect(field).toHaveValue('')
  await chooseOn(field, 'Paste')
  await expect(field).toHaveValue('High tide')

  await field.dblclick(ON_THE_TEXT)
  await chooseOn(field, 'Copy')
  await expect.poll(clipboard).toBe('High')
  await client.desk.setClipboard('Low')
  await chooseOn(field, 'Paste')
  await expect(field).toHaveValue('Low tide')
  await expect(field).toBeFocused()
})

test('the keyboard alone pastes at the caret, and Escape gives the field its focus back', async () => {
  const { keyboard } = client.page
  await client.desk.setClipboard('seven')
  await field.fill('At ')
  await keyboard.press('ContextMenu')
  await expect(menuItem(client.page, 'Undo')).toBeFocused()
  for (const key of ['End', 'ArrowUp', 'Enter']) await keyboard.press(key)
  await expect(field).toHaveValue('At seven')

  await keyboard.press('ContextMenu')
  await expect(menuItem(client.page, 'Undo')).toBeFocused()
  await keyboard.press('Escape')
  await expect(field).toBeFocused()
})

test('a selection in a message is copied, and searched for in the browser', async () => {
  const words = messagesOnScreen(client.page)
  await words.selectText()
  await chooseOn(words, 'Copy')
  await expect.poll(clipboard).toBe('Keel & bolts')

  await chooseOn(words, 'Search the web for “Keel & bolts”')
  await expect
    .poll(() => client.desk.record())
    .toMatchObject({ opened: [expect.stringMatching(/^https:.+\/search\?q=Keel%20%26%20bolts$/)], windows: [{}] })
})

test('before signing in there is a menu too, but no password leaves its field', async () => {
  const stranger = await startClient()
  await stranger.desk.setClipboard('mirel@example.com')
  await rightClick(emailField(stranger.page))
  await menuItem(stranger.page, 'Paste').click()
  await expect(emailField(stranger.page)).toHaveValue('mirel@example.com')

  await passwordField(stranger.page).fill('not for the clipboard')
  await passwordField(stranger.page).selectText()
  await rightClick(passwordField(stranger.page))
  await expect(menuItem(stranger.page, 'Paste')).toBeEnabled()
  for (const name of ['Cut', 'Copy']) await expect(menuItem(stranger.page, name)).toBeDisabled()
})
