import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  answer,
  choose,
  deleteMessage,
  editMessage,
  expect,
  forwardDialog,
  menuItem,
  messageRow,
  messagesOnScreen,
  newFriendOf,
  openSecretChat,
  pressOnMessage,
  reactTo,
  reconnectingBanner,
  secretFriends,
  startService,
  writeSecret,
} from '../support/index.ts'

const forwardingSwitch = (page: Page) => page.getByRole('checkbox', { name: 'Allow forwarding out' })

async function offersForward(page: Page, words: string) {
  await pressOnMessage(page, words, 'More actions')
  await page.getByRole('menu').waitFor()
  const offered = await menuItem(page, 'Forward').isVisible()
  await page.keyboard.press('Escape')
  return offered
}

test('the last of two offline edits wins on both sides, and words leave the chat only while both allow it', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const cy = newFriendOf(service, ada.account, 'Cy')
  const [adas, beas] = [ada.client, bea.client]
  await Promise.all([openSecretChat(adas.page, 'Bea'), openSecretChat(beas.page, 'Ada')])
  for (const words of ['At six', 'Forget this']) await writeSecret(beas.page, words)
  // A message that arrives moves the row away from under the pointer.
  await expect(messagesOnScreen(adas.page)).toHaveText(['At six', 'Forget this'])
  await reactTo(adas.page, 'At six', '👍')
  await deleteMessage(beas.page, 'Forget this')
  await expect(messageRow(beas.page, 'At six').getByRole('button', { name: /👍.*1|1.*👍/ })).toBeVisible()

  const heal = service.faults.keepOffline(bea.account.id)
  await expect(reconnectingBanner(beas.page)).toBeVisible()
  for (const words of ['At seven', 'At eight']) await editMessage(beas.page, 'At six', words)
  const unsent = () => beas.page.evaluate(async () => JSON.stringify(await palvorin.outbox.loadSecret()))
  await expect.poll(unsent).toContain('At eight') // sealed and stored
  await beas.restart()
  heal()
  await openSecretChat(beas.page, 'Ada')
  for (const { page } of [adas, beas]) await expect(messagesOnScreen(page)).toHaveText(['At eight'])

  await forwardingSwitch(adas.page).click()
  await expect(beas.page.getByText('allowed forwarding out of this chat.')).toBeVisible()
  expect(await offersForward(adas.page, 'At eight')).toBe(false)
  await forwardingSwitch(beas.page).click()
  await openSecretChat(await adas.restart(), 'Bea')
  await expect.poll(() => offersForward(adas.page, 'At eight')).toBe(true)
  await pressOnMessage(adas.page, 'At eight', 'More actions')
  await choose(adas.page, 'Forward')
  await answer(adas.page, 'Forward')
  await forwardDialog(adas.page).getByRole('button', { name: 'Cy' }).click()
  await expect.poll(() => service.thread(ada.account.id, cy.id)).toMatchObject([{ body: 'At eight' }])
  expect(JSON.stringify(service.thread(ada.account.id, cy.id))).not.toContain(bea.account.id)

  await forwardingSwitch(beas.page).click()
  await expect.poll(() => offersForward(adas.page, 'At eight')).toBe(false)
})
