// Secret chats, as a person uses them. Every device is a client of its own: keys outlive a sign-out.
import type { Page } from 'playwright'
import type { SecretAccountRecord } from '../../main/secret/vault/record.ts'
import type { Service, TestAccount } from '../../service/index.ts'
import { type Client, type ClientOptions, startClient } from './client.ts'
import { findLeaks, readSealed, type Secrets } from './disk.ts'
import { expect } from './expect.ts'
import { friendRow, openFriendsTab } from './friends.ts'
import { tempFolder } from './lifetime.ts'
import { openProfile, profileCard } from './people.ts'
import { answerJoin, answerQuestion, codeWindow, codeWindowCount } from './questions.ts'
import { startService } from './service.ts'
import { openSettings, settingRow, settingsDialog } from './settings.ts'
import { signIn, signUp, startSignedIn } from './sign-in.ts'
import { messageRow, submitMessage, waitingRows } from './thread.ts'

export interface SecretUser {
  account: TestAccount
  client: Client
}

/** A service whose disk and traffic can be searched. */
export async function watchedService() {
  const dataDir = tempFolder()
  const service = await startService({ dataDir })
  const sent: unknown[] = []
  service.faults.rewrite({}, (frame) => void sent.push(frame))
  const traffic = () => JSON.stringify([sent, service.faults.received(), service.faults.requests()])
  /** "<name> in <place>" for each secret that the service stored, received or sent. */
  const leaksOf = (secrets: Secrets) => findLeaks({ home: dataDir, program: { output: traffic } }, secrets)
  return { service, leaksOf }
}

/** An account that signs up on a device gets its identity there, without a question. */
export async function signUpWithSecretChats(
  service: Service,
  name: string,
  version = 2,
  options?: ClientOptions,
): Promise<SecretUser> {
  const client = await startClient({ service, ...options })
  const account = await signUp(client.page, service, name)
  await signIn(client.page, account)
  await expect.poll(() => service.secretHead(account.id)?.version).toBe(version)
  return { account, client }
}

/** Two friends, each with one device that reads secret chats. */
export async function secretFriends(service: Service, version = 2): Promise<{ ada: SecretUser; bea: SecretUser }> {
  const [ada, bea] = await Promise.all([
    signUpWithSecretChats(service, 'Ada', version),
    signUpWithSecretChats(service, 'Bea', version),
  ])
  service.makeFriends(ada.account.id, bea.account.id)
  return { ada, bea }
}

export const openSecretSettings = (page: Page) => openSettings(page, 'Secret chats')

export async function closeSettings(page: Page) {
  await page.keyboard.press('Escape')
  await expect(settingsDialog(page)).toBeHidden()
}

export async function openSecretChat(page: Page, name: string) {
  await openFriendsTab(page, 'All')
  await friendRow(page, name).click()
  await page.getByRole('button', { name: /^(Start a|Open the) secret chat$/ }).click()
  await expect(page.getByText(`Secret chat with ${name}`).first()).toBeVisible()
}

/** Into the open secret chat, until the service has stored it. */
export async function writeSecret(page: Page, words: string) {
  await submitMessage(page, words)
  await expect(messageRow(page, words)).toBeVisible()
  await expect(waitingRows(page)).toHaveCount(0)
}

/** Opens the friend's profile, and returns it. Its status line says how far they are trusted. */
export async function openContactCard(page: Page, name: string) {
  await openFriendsTab(page, 'All')
  await openProfile(page, name)
  return profileCard(page, name)
}

/** Marks the friend as verified, and returns the groups of the safety number that was shown. */
export async function verifyContact(client: Client, name: string): Promise<string[]> {
  const { page } = client
  const card = await openContactCard(page, name)
  await card.getByRole('button', { name: 'Verify in person…' }).click()
  await page.getByRole('button', { name: 'Compare numbers instead…' }).click()
  const { numbers } = await answerQuestion(client, 'Mark this contact as verified?', 'Verified')
  await expect(card).toContainText('Safety number verified')
  await page.keyboard.press('Escape')
  await expect(card).toBeHidden()
  return numbers
}

/** A further device of an account that has an identity. It offers its code to a phone first; that window is closed. */
export async function startUnapproved(service: Service, account: TestAccount): Promise<Client> {
  const client = await startSignedIn(service, account)
  await codeWindow(client, 'secret-qr')
  await client.desk.closeWindow(1)
  await expect.poll(() => codeWindowCount(client)).toBe(0)
  return client
}

/** Types the newcomer's code on the approver, up to the approver's question. Both have their settings open then. */
export async function offerApproval(approver: Client, newcomer: Client) {
  const [, shown] = await Promise.all([openSecretSettings(approver.page), openSecretSettings(newcomer.page)])
  await shown.getByRole('button', { name: 'Use a code instead' }).click()
  const field = settingRow(approver.page, 'secretChats.approve').getByRole('textbox')
  await field.fill(await shown.locator('code').innerText())
  await field.press('Enter')
}

/** The whole approval by typed code. Returns the numbers that each side was asked to compare. */
export async function approveByCode(approver: Client, newcomer: Client) {
  await offerApproval(approver, newcomer)
  const { numbers: onApprover } = await answerQuestion(approver, 'read your secret chats?', 'Approve')
  const onNewcomer = await answerJoin(newcomer, 'Finish')
  await expect(settingsDialog(approver.page)).toContainText('Approved. It can now read your secret chats.')
  await expect(settingsDialog(newcomer.page)).toContainText('This device can now read your secret chats.')
  await Promise.all([closeSettings(approver.page), closeSettings(newcomer.page)])
  return { onApprover, onNewcomer }
}

/** One more approved device of that person. */
export async function addDevice(service: Service, { account, client }: SecretUser): Promise<Client> {
  const newcomer = await startUnapproved(service, account)
  await approveByCode(client, newcomer)
  return newcomer
}

/** What the client's vault holds of that account. */
export function vaultRecordOf(client: Client, userId: string): SecretAccountRecord {
  const stored = Object.values(readSealed<Record<string, string>>(client, 'secret-chats.json'))
  const records = stored.map((text): SecretAccountRecord => JSON.parse(text))
  const record = records.find((each) => each.userId === userId && 'edSk' in each)
  if (!record) throw new Error(`The vault holds nothing of ${userId}`)
  return record
}

/** Its private keys, for `findLeaks` and `leaksOf`. */
export function privateKeysOf(client: Client, { id, displayName }: TestAccount): Secrets {
  const { xSk, edSk, aikSk, hk } = vaultRecordOf(client, id)
  const keys = Object.entries({ xSk, edSk, aikSk, hkSk: hk?.current?.sk })
  return Object.fromEntries(
    keys.map(([name, key]) => {
      if (!key) throw new Error(`The vault holds no ${name}`)
      return [`${name} of ${displayName}`, Buffer.from(key, 'base64url')]
    }),
  )
}
