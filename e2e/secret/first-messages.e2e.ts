import { test } from 'vitest'
import { findLeaks } from '../support/disk.ts'
import {
  approveByCode,
  expect,
  messagesOnScreen,
  openContactCard,
  openSecretChat,
  privateKeysOf,
  secretFriends,
  startUnapproved,
  vaultRecordOf,
  verifyContact,
  watchedService,
  writeSecret,
} from '../support/index.ts'

const QUESTION = 'Is the key still under the third stone?'
const ANSWER = 'No, I moved it to the boathouse.'
const LATER = 'Then I will fetch it tonight.'

test('two fresh accounts exchange words that the service never sees, and are shown the same safety number', async () => {
  const { service, leaksOf } = await watchedService()
  const { ada, bea } = await secretFriends(service)
  await openSecretChat(ada.client.page, 'Bea')
  await writeSecret(ada.client.page, QUESTION)
  await openSecretChat(bea.client.page, 'Ada')
  await writeSecret(bea.client.page, ANSWER)
  for (const { client } of [ada, bea]) await expect(messagesOnScreen(client.page)).toHaveText([QUESTION, ANSWER])

  const [adas, beas] = await Promise.all([verifyContact(ada.client, 'Bea'), verifyContact(bea.client, 'Ada')])
  expect(adas).toHaveLength(12)
  expect(beas).toEqual(adas)

  const keys = { ...privateKeysOf(ada.client, ada.account), ...privateKeysOf(bea.client, bea.account) }
  const secrets = { QUESTION, ANSWER, ...keys }
  expect(leaksOf(secrets)).toEqual([])
  expect(service.thread(ada.account.id, bea.account.id)).toEqual([])
  // The search does find what the service has.
  const aikPub = Buffer.from(service.secretHead(ada.account.id)?.aikPub ?? '', 'base64url')
  expect(leaksOf({ aikPub })).toHaveLength(2)
  for (const { client } of [ada, bea]) {
    await client.quit()
    expect(findLeaks(client, secrets)).toEqual([])
  }
})

test('a second install joins by a typed code and reads earlier and new messages; the friend sees no change', async () => {
  const { service, leaksOf } = await watchedService()
  const { ada, bea } = await secretFriends(service)
  await verifyContact(bea.client, 'Ada')
  await Promise.all([openSecretChat(ada.client.page, 'Bea'), openSecretChat(bea.client.page, 'Ada')])
  await writeSecret(ada.client.page, QUESTION)
  await writeSecret(bea.client.page, ANSWER)

  const second = await startUnapproved(service, ada.account)
  const { onApprover, onNewcomer } = await approveByCode(ada.client, second)
  expect(onNewcomer).not.toEqual([])
  expect(onApprover).toEqual(expect.arrayContaining(onNewcomer))
  expect(service.secretHead(ada.account.id)?.devices).toHaveLength(2)
  expect(vaultRecordOf(second, ada.account.id).edSk).not.toBe(vaultRecordOf(ada.client, ada.account.id).edSk)

  await openSecretChat(second.page, 'Bea')
  await expect(messagesOnScreen(second.page)).toHaveText([QUESTION, ANSWER])
  await writeSecret(second.page, LATER)
  await writeSecret(bea.client.page, 'Good.')
  for (const { page } of [ada.client, second, bea.client]) {
    await expect(messagesOnScreen(page)).toHaveText([QUESTION, ANSWER, LATER, 'Good.'])
  }
  await expect(bea.client.page.getByText(/keys changed|safety number changed|tampered/)).toHaveCount(0)
  await expect(await openContactCard(bea.client.page, 'Ada')).toContainText('Safety number verified')
  expect(leaksOf({ QUESTION, LATER, ...privateKeysOf(second, ada.account) })).toEqual([])
})
