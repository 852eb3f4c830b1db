import { test } from 'vitest'
import {
  addDevice,
  expect,
  messagesOnScreen,
  openContactCard,
  openSecretChat,
  secretFriends,
  startService,
  vaultRecordOf,
  verifyContact,
  writeSecret,
} from '../support/index.ts'

test('two devices of version 1 move to version 2 when the service offers it, and the friend notices nothing', async () => {
  const service = await startService()
  service.setFeatures({ secretV2: false })
  const { ada, bea } = await secretFriends(service, 1)
  const second = await addDevice(service, ada)
  await verifyContact(bea.client, 'Ada')
  await openSecretChat(bea.client.page, 'Ada')
  await writeSecret(bea.client.page, 'In the old format')

  service.setFeatures({ secretV2: true })
  for (const { account } of [ada, bea]) await expect.poll(() => service.secretHead(account.id)?.version).toBe(2)
  const historyKeys = () => [ada.client, second].map((client) => vaultRecordOf(client, ada.account.id).hk?.current?.sk)
  await expect.poll(historyKeys).toEqual([expect.any(String), expect.any(String)])
  expect(new Set(historyKeys()).size).toBe(1)

  await openSecretChat(second.page, 'Bea')
  await writeSecret(second.page, 'In the new one')
  await writeSecret(bea.client.page, 'No difference here')
  for (const { page } of [second, bea.client]) {
    await expect(messagesOnScreen(page)).toHaveText(['In the old format', 'In the new one', 'No difference here'])
    await expect(page.getByText(/keys changed|older format|safety number changed/)).toHaveCount(0)
  }
  await expect(await openContactCard(bea.client.page, 'Ada')).toContainText('Safety number verified')
})
