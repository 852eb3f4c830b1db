import type { Locator } from 'playwright'
import { test } from 'vitest'
import {
  atHome,
  atSignIn,
  choose,
  clipboardText,
  composer,
  emailField,
  expect,
  expectDraft,
  fillComposer,
  menuItem,
  messagesOnScreen,
  newFriendOf,
  openConversation,
  passwordField,
} from '../support/index.ts'

/** On the first word, so that a selection stays as it is. */
const ON_THE_TEXT = { position: { x: 16, y: 12 } }

const rightClick = (target: Locator) => target.click({ button: 'right', ...ON_THE_TEXT })

async function chooseOn(target: Locator, name: string) {
  await rightClick(target)
  await choose(target.page(), name)
  await expect(target.page().getByRole('menu')).toBeHidden()
}

async function inConversation() {
  const { service, self, client, page } = await atHome('Mirel')
  service.post(newFriendOf(service, self, 'Ilvo').id, self.id, 'Keel & bolts')
  await openConversation(page, 'Ilvo')
  return { client, page, field: composer(page), clipboard: () => clipboardText(client) }
}

test('in a field, words are selected, cut, brought back, copied and pasted', async () => {
  const { client, page, field, clipboard } = await inConversation()
  await fillComposer(page, 'High tide')
  await chooseOn(field, 'Select all')
  await expect.poll(() => page.evaluate('String(getSelection())')).toBe('High tide')
  await chooseOn(field, 'Cut')
  await expectDraft(page, '')
  expect(await clipboard()).toBe('High tide')

  await chooseOn(field, 'Undo')
  await expectDraft(page, 'High tide')
  await chooseOn(field, 'Redo')
  await expectDraft(page, '')
  await chooseOn(field, 'Paste')
  await expectDraft(page, 'High tide')

  await field.dblclick(ON_THE_TEXT)
  await chooseOn(field, 'Copy')
  await expect.poll(clipboard).toBe('High')
  await client.desk.setClipboard('Low')
  await chooseOn(field, 'Paste')
  await expectDraft(page, 'Low tide')
  await expect(field).toBeFocused()
})

test('the keyboard alone pastes at the caret, and Escape gives the field its focus back', async () => {
  const { client, page, field } = await inConversation()
  const { keyboard } = page
  await client.desk.setClipboard('seven')
  await fillComposer(page, 'At ')
  await keyboard.press('ContextMenu')
  await expect(menuItem(page, 'Undo')).toBeFocused()
  for (const key of ['End', 'ArrowUp', 'Enter']) await keyboard.press(key)
  await expectDraft(page, 'At seven')

  await keyboard.press('ContextMenu')
  await expect(menuItem(page, 'Undo')).toBeFocused()
  await keyboard.press('Escape')
  await expect(field).toBeFocused()
})

test('a selection in a message is copied, and searched for in the browser', async () => {
  const { client, page, clipboard } = await inConversation()
  const words = messagesOnScreen(page)
  await words.selectText()
  await chooseOn(words, 'Copy')
  await expect.poll(clipboard).toBe('Keel & bolts')

  await chooseOn(words, 'Search the web for “Keel & bolts”')
  await expect
    .poll(() => client.desk.record())
    .toMatchObject({ opened: [expect.stringMatching(/^https:.+\/search\?q=Keel%20%26%20bolts$/)], windows: [{}] })
})

test('before signing in there is a menu too, but no password leaves its field', async () => {
  const { client, page } = await atSignIn('Mirel')
  await client.desk.setClipboard('mirel@example.com')
  await rightClick(emailField(page))
  await menuItem(page, 'Paste').click()
  await expect(emailField(page)).toHaveValue('mirel@example.com')

  await passwordField(page).fill('not for the clipboard')
  await passwordField(page).selectText()
  await rightClick(passwordField(page))
  await expect(menuItem(page, 'Paste')).toBeEnabled()
  for (const name of ['Cut', 'Copy']) await expect(menuItem(page, name)).toBeDisabled()
})
