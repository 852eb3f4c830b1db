import { test } from 'vitest'
import {
  addDevice,
  answerQuestion,
  button,
  closeSettings,
  expect,
  messagesOnScreen,
  openContactCard,
  openSecretChat,
  openSecretSettings,
  secretFriends,
  settingRow,
  signInForm,
  startService,
  vaultRecordOf,
  verifyContact,
  writeSecret,
} from '../support/index.ts'
import { deviceIdOf, listedIds } from './steps.ts'

const WORDS = ['Before the theft', 'From the kept one', 'Glad you are back'] as const

test('after a theft the kept device is asked and gets its keys by seal, and the friend follows without a question', async () => {
  const service = await startService()
  const { ada, bea } = await secretFriends(service)
  const { account, client: home } = ada
  const kept = await addDevice(service, ada)
  const stolen = await addDevice(service, ada)
  await button(kept.page, 'Yes, it was me').click()
  await verifyContact(bea.client, 'Ada')
  await openSecretChat(bea.client.page, 'Ada')
  await writeSecret(bea.client.page, WORDS[0])
  const stolenKey = vaultRecordOf(stolen, account.id).aikSk

  // All have one name here; the list keeps the roster's order.
  const others = listedIds(service, account)?.filter((sdId) => sdId !== deviceIdOf(home, account)) ?? []
  const settings = await openSecretSettings(home.page)
  await button(home.page, 'A device was lost or stolen…').click()
  const boxes = settingRow(home.page, 'secretChats.lost').getByRole('checkbox')
  await boxes.nth(others.indexOf(deviceIdOf(stolen, account))).check()
  await button(home.page, 'Remove and change keys').click()
  await answerQuestion(home, 'and change your keys?', 'Remove and change keys')
  await expect(settings).toContainText('Done — your keys changed.')
  await closeSettings(home.page)
  await expect(signInForm(stolen.page)).toBeVisible()
  expect(listedIds(service, account)?.toSorted()).toEqual([home, kept].map((each) => deviceIdOf(each, account)).sort())

  const newKey = vaultRecordOf(home, account.id).aikSk
  expect(newKey).not.toBe(stolenKey)
  await expect.poll(() => vaultRecordOf(kept, account.id).aikSk).toBe(newKey)
  const asked = (await openSecretSettings(kept.page)).getByText(
    'Your keys were changed on another device. Was this you?',
  )
  await expect(asked).toBeVisible()
  await button(kept.page, 'Yes, this was me').click()
  await answerQuestion(kept, 'Did you change your keys on another device?', 'Yes, this was me')
  await expect(asked).toBeHidden()
  await closeSettings(kept.page)

  await Promise.all([openSecretChat(kept.page, 'Bea'), openSecretChat(home.page, 'Bea')])
  await writeSecret(kept.page, WORDS[1])
  await expect(bea.client.page.getByText('Their previous keys vouched for the new ones.')).toBeVisible()
  await writeSecret(bea.client.page, WORDS[2])
  for (const { page } of [home, kept, bea.client]) await expect(messagesOnScreen(page)).toHaveText(WORDS)
  await expect(await openContactCard(bea.client.page, 'Ada')).toContainText('Safety number not verified')
})
