import { test } from 'vitest'
import {
  answerQuestion,
  button,
  composer,
  expect,
  messageList,
  messagesOnScreen,
  openContactCard,
  openSecretChat,
  secretFriends,
  startService,
  verifyContact,
  writeSecret,
} from '../support/index.ts'
import { redBanner, saveRecoveryKey } from './steps.ts'

test('a forked or older head turns the friend red, also after a restart, until the numbers are compared again', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const { client } = ada
  await saveRecoveryKey(bea.client)
  const number = await verifyContact(bea.client, 'Ada')
  await Promise.all([openSecretChat(client.page, 'Bea'), openSecretChat(bea.client.page, 'Ada')])
  await writeSecret(client.page, 'While all was well')

  for (const lie of ['olderHead', 'fork'] as const) {
    const heal = service.lies[lie](ada.account.id, bea.account.id)
    await expect(await openContactCard(client.page, 'Bea')).toContainText('Safety number can’t be trusted')
    heal()
    await openSecretChat(await client.restart(), 'Bea')
    await expect(redBanner(client.page)).toBeVisible()
    await expect(composer(client.page)).toBeHidden()

    await button(client.page, 'Trust again…').click()
    await answerQuestion(client, 'Trust this contact again?', 'Cancel')
    await button(client.page, 'Trust again…').click()
    await expect(redBanner(client.page)).toBeVisible()
    expect((await answerQuestion(client, 'Trust this contact again?', 'Trust again')).numbers).toEqual(number)
    await writeSecret(client.page, `After ${lie}`)
  }
  await expect(messagesOnScreen(bea.client.page)).toHaveText(['While all was well', 'After olderHead', 'After fork'])
})

test('a swapped author, ciphertext or row gets a red line, and its words are not shown', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  await openSecretChat(bea.client.page, 'Ada')
  for (const words of ['Other author', 'Other ciphertext', 'Served twice']) await writeSecret(bea.client.page, words)
  const [first = '', second = '', third = ''] = service.secretThread(ada.account.id, bea.account.id).map(({ id }) => id)

  const who = ada.account.id
  const lies = [
    { tell: () => service.lies.swapAuthor(who, first), shown: ['Other ciphertext', 'Served twice'] },
    { tell: () => service.lies.swapCiphertext(who, second, third), shown: ['Other author', 'Served twice'] },
    { tell: () => service.lies.repeatRow(who, third), shown: ['Other author', 'Other ciphertext', 'Served twice'] },
  ]
  for (const { tell, shown } of lies) {
    const heal = tell()
    await openSecretChat(await ada.client.restart(), 'Bea')
    await expect(messageList(ada.client.page).getByText('Signature check failed')).toHaveCount(1)
    await expect(messagesOnScreen(ada.client.page)).toHaveText(shown)
    heal()
  }
})
