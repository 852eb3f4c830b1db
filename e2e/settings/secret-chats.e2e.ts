import { test } from 'vitest'
import { SECRET_CHATS_ENTRIES } from '../../src/screens/settings/entries/secret-chats.ts'
import { barriersOn } from '../support/accessibility.ts'
import { expect, openSettings, settingRow, startService, startSignedIn } from '../support/index.ts'
import { answerQuestion, shownRecoveryCode } from '../support/questions.ts'

test('a first computer has every row that the search offers, saves a recovery key, and offers a linked phone its secret chats', async () => {
  const service = await startService()
  const client = await startSignedIn(service, service.createAccount('Ada'))
  const { page } = client
  await openSettings(page, 'Secret chats')
  await page.getByRole('button', { name: 'Set up', exact: true }).click()
  await answerQuestion(client, 'Set up secret chats on this computer?', 'Set up')
  for (const { id, label } of SECRET_CHATS_ENTRIES) await expect(settingRow(page, id)).toContainText(label)

  await page.getByRole('button', { name: 'Save a recovery key' }).click()
  await shownRecoveryCode(client)
  await page.getByRole('button', { name: 'I saved it' }).click()
  await answerQuestion(client, 'Save this recovery key?', 'Save it')
  await expect(page.getByText('Your recovery key is saved.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Make a new recovery key' })).toBeVisible()
  expect(await barriersOn(page)).toEqual([])

  await openSettings(page, 'Devices & sign-in')
  await expect(settingRow(page, 'devices.link')).toContainText('It also lets your phone read your secret chats')
})
