// What the stories of this folder share.
import type { Page } from 'playwright'
import { sdIdOf } from '../../main/secret/vault/keys.ts'
import type { Service, TestAccount } from '../../service/index.ts'
import {
  answerQuestion,
  button,
  type Client,
  closeSettings,
  expect,
  openSecretSettings,
  settingsDialog,
  shownRecoveryCode,
  vaultRecordOf,
} from '../support/index.ts'

export const APPROVED = 'Approved: it can read your secret chats.'
export const NOT_APPROVED = 'Not approved yet.'

export const deviceIdOf = (client: Client, { id }: TestAccount) => sdIdOf(vaultRecordOf(client, id))

export const listedIds = (service: Service, { id }: TestAccount) =>
  service.secretHead(id)?.devices.map(({ sdId }) => sdId)

/** Names are isolated inside sentences, so a sentence is found by what follows the name. */
export const redBanner = (page: Page) =>
  page.getByRole('alert').filter({ hasText: 'list of devices didn’t add up, so' })

/** Returns the code. */
export async function saveRecoveryKey(client: Client): Promise<string> {
  const { page } = client
  await openSecretSettings(page)
  await button(page, 'Save a recovery key').click()
  const code = await shownRecoveryCode(client)
  await button(page, 'I saved it').click()
  await answerQuestion(client, 'Save this recovery key?', 'Save it')
  await expect(settingsDialog(page)).toContainText('Your recovery key is saved.')
  await closeSettings(page)
  return code
}

/** Leaves the settings open. */
export async function startFresh(client: Client) {
  await openSecretSettings(client.page)
  await button(client.page, 'Start fresh…').click()
  await button(client.page, 'Start fresh').click()
  await answerQuestion(client, 'Start your secret chats fresh', 'Start fresh')
}
