import { test } from 'vitest'
import {
  accountButton,
  answerQuestion,
  button,
  closeWelcome,
  expect,
  messageRow,
  messagesOnScreen,
  openSecretChat,
  openSecretSettings,
  pressOnMessage,
  reconnectingBanner,
  replyLine,
  secretFriends,
  startService,
  startSignedIn,
  waitingRows,
  welcome,
  writeMessage,
  writeSecret,
} from '../support/index.ts'
import { APPROVED, deviceIdOf, listedIds } from './steps.ts'

test('killed after its first identity landed and before it heard so, the install is approved at its next start', async () => {
  const service = await startService()
  const account = service.createAccount('Ada')
  const client = await startSignedIn(service, account)
  const settings = await openSecretSettings(client.page)
  const heal = service.lies.dropWriteAnswers(account.id)
  await button(client.page, 'Set up').click()
  await answerQuestion(client, 'Set up secret chats on this computer?', 'Set up')
  await expect.poll(() => service.secretHead(account.id)).toBeDefined()
  await expect(settings).not.toContainText(APPROVED)
  await client.kill()
  const aikPub = service.secretHead(account.id)?.aikPub

  heal()
  await client.restart()
  // Having seen the welcome is among the last changes that a kill loses.
  await expect(accountButton(client.page)).toBeVisible()
  if (await welcome(client.page).isVisible()) await closeWelcome(client.page)
  await expect(await openSecretSettings(client.page)).toContainText(APPROVED)
  expect(service.secretHead(account.id)?.aikPub).toBe(aikPub)
  expect(listedIds(service, account)).toEqual([deviceIdOf(client, account)])
  expect(service.faults.received({ type: 'secret-identity-publish' })).toHaveLength(1)
})

test('written offline, then a quit and a start: each message arrives once, in order, with its reply', async () => {
  const WORDS = ['Which night?', 'Thursday', 'At high water', 'Bring the lamp'] as const
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const { client } = ada
  await Promise.all([openSecretChat(client.page, 'Bea'), openSecretChat(bea.client.page, 'Ada')])
  await writeSecret(bea.client.page, WORDS[0])
  await expect(messageRow(client.page, WORDS[0])).toBeVisible()

  const heal = service.faults.keepOffline(ada.account.id)
  await expect(reconnectingBanner(client.page)).toBeVisible()
  await pressOnMessage(client.page, WORDS[0], 'Reply')
  for (const words of WORDS.slice(1)) await writeMessage(client.page, words)
  await expect(waitingRows(client.page)).toHaveCount(3)
  await client.restart()
  heal()

  await expect(messagesOnScreen(bea.client.page)).toHaveText(WORDS)
  await openSecretChat(client.page, 'Bea')
  await expect(waitingRows(client.page)).toHaveCount(0)
  for (const { page } of [client, bea.client]) {
    await expect(messagesOnScreen(page)).toHaveText(WORDS)
    await expect(replyLine(messageRow(page, WORDS[1]))).toContainText(WORDS[0])
  }
  await openSecretChat(await client.restart(), 'Bea')
  await writeSecret(client.page, 'Done')
  expect(service.secretThread(ada.account.id, bea.account.id)).toHaveLength(WORDS.length + 1)
})
