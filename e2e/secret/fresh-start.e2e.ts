import { test } from 'vitest'
import {
  answerQuestion,
  button,
  closeSettings,
  composer,
  expect,
  messagesOnScreen,
  openSecretChat,
  openSecretSettings,
  secretFriends,
  settingsDialog,
  signIn,
  signOut,
  signUpWithSecretChats,
  startService,
  startUnapproved,
  verifyContact,
  writeSecret,
} from '../support/index.ts'
import { APPROVED, startFresh } from './steps.ts'

test('a password thief asks to start fresh; the signed-out owner sees it and stops it', async () => {
  const service = await startService()
  const { account, client: owner } = await signUpWithSecretChats(service, 'Ada')
  const head = service.secretHead(account.id)
  await signOut(owner.page, 'Keep them')

  const thief = await startUnapproved(service, account)
  await startFresh(thief)
  await expect(settingsDialog(thief.page)).toContainText('Your request to start fresh')
  expect(service.pendingReset(account.id)).toBeDefined()

  const banner = (await owner.restart()).getByRole('alert').filter({ hasText: 'password' })
  await expect(banner).toContainText('Someone asked to start your secret chats fresh.')
  await button(owner.page, 'Stop this reset').click()
  await expect(banner).toContainText('Cancelled. Change your password')
  expect([service.pendingReset(account.id), service.secretHead(account.id)]).toEqual([undefined, head])
  await expect(settingsDialog(thief.page)).not.toContainText('Your request to start fresh')

  await signIn(owner.page, account)
  await expect(await openSecretSettings(owner.page)).toContainText(APPROVED)
})

test('after a friend starts fresh, nothing can be written to them until their new number is accepted', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const { page } = ada.client
  const oldNumber = await verifyContact(ada.client, 'Bea')
  await openSecretChat(page, 'Bea')
  await writeSecret(page, 'Under the old keys')

  await startFresh(bea.client)
  await expect(settingsDialog(bea.client.page)).toContainText('Started fresh.')
  await closeSettings(bea.client.page)
  const block = page.getByText('safety number changed. Review it before you send.')
  await expect(block).toBeVisible()
  await expect(composer(page)).toBeHidden()
  const newNumber = await verifyContact(bea.client, 'Ada')
  expect(newNumber).not.toEqual(oldNumber)
  await openSecretChat(bea.client.page, 'Ada')
  await writeSecret(bea.client.page, 'It is still me')
  await expect(page.getByText('Review their new safety number to read this.')).toBeVisible()

  await button(page, 'Compare new number…').click()
  await answerQuestion(ada.client, 'new safety number?', 'Cancel')
  await button(page, 'Compare new number…').click()
  await expect(block).toBeVisible()
  expect((await answerQuestion(ada.client, 'new safety number?', 'Accept')).numbers).toEqual(newNumber)
  await writeSecret(page, 'So it is')
  for (const { client } of [ada, bea])
    await expect(messagesOnScreen(client.page)).toContainText(['It is still me', 'So it is'])
})

test('a fresh start that nobody stops lands on the computer that asked, and the friend is warned that nothing vouched', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const { page } = ada.client
  await openSecretChat(page, 'Bea')
  await writeSecret(page, 'Under the old keys')
  await bea.client.kill()

  const next = await startUnapproved(service, bea.account)
  await startFresh(next)
  await expect(settingsDialog(next.page)).toContainText('Your request to start fresh')
  service.landPendingReset(bea.account.id)
  await expect(settingsDialog(next.page)).toContainText(APPROVED)
  await closeSettings(next.page)

  await button(page, 'Compare new number…').click()
  expect((await answerQuestion(ada.client, 'new safety number?', 'Accept')).detail).toContain('did not vouch')
  await writeSecret(page, 'Welcome back')
  await openSecretChat(next.page, 'Ada')
  await expect(messagesOnScreen(next.page)).toHaveText(['Welcome back'])
  await writeSecret(next.page, 'Thanks')
})
