// What happens in the middle of something else.
import { test } from 'vitest'
import {
  accountButton,
  adaAndBea,
  answer,
  button,
  callBea,
  callScreen,
  callTile,
  choose,
  composer,
  conversationRow,
  expect,
  expectDraft,
  hangUp,
  openConversation,
  openSettings,
  pressInRing,
  question,
  settingsDialog,
  toasts,
  twoCallers,
  waitingRows,
  writeMessage,
} from '../support/index.ts'

test('a ring whose connection dies is heard once there is a new one', async () => {
  const { service, ada, a, b } = await twoCallers()
  const heal = service.faults.lose({ who: ada.id, type: 'call-invite' })
  await button(a.page, 'Call Bea').click()
  await expect.poll(() => service.faults.received({ who: ada.id, type: 'dm-call-join' })).toHaveLength(1)
  heal()
  service.faults.drop(ada.id)
  await pressInRing(b.page)
  await expect(callTile(a.page, 'Bea')).toBeVisible()
  await expect(toasts(a.page)).not.toContainText('connection')
})

test('who signs out while words wait for a connection is told that they would be lost', async () => {
  const { service, ada, borrowAda } = await adaAndBea()
  const { page } = await borrowAda()
  const warning = question(page).getByText(/hasn’t been sent yet/)
  const askToSignOut = async () => {
    await accountButton(page).click()
    await choose(page, 'Sign out')
    await expect(question(page)).toBeVisible()
  }
  const heal = service.faults.keepOffline(ada.id)
  await writeMessage(page, 'Almost there')
  await askToSignOut()
  await expect(warning).toBeVisible()
  await answer(page, 'Cancel')
  heal()
  await expect(waitingRows(page)).toHaveCount(0)
  await askToSignOut()
  await expect(warning).toBeHidden()
})

test('when a call ends behind the settings, what is typed there stays out of the conversation', async () => {
  const { a, b } = await twoCallers()
  const bio = a.page.getByPlaceholder('Tell people a little about yourself')
  await openConversation(a.page, 'Bea')
  await callBea(a, b)
  await openSettings(a.page, 'Profile')
  await bio.pressSequentially('I varnish')
  await hangUp(a)
  await expect(callScreen(a.page)).toHaveCount(0)
  await expect(composer(a.page)).toBeVisible()
  await a.page.keyboard.type(' hulls')
  await expect(bio).toHaveValue('I varnish hulls')

  await hangUp(b)
  await button(b.page, 'Call Ada').click()
  await pressInRing(a.page)
  await expect(settingsDialog(a.page)).toBeHidden()
  await hangUp(a)
  await expect(settingsDialog(a.page)).toBeVisible()
  await a.page.keyboard.type('to nobody')
  await expect(bio).toHaveValue('I varnish hulls')
  await a.page.keyboard.press('Escape')
  await conversationRow(a.page, 'Bea').click()
  await expectDraft(a.page, '')
})
