import { test } from 'vitest'
import { findLeaks } from '../support/disk.ts'
import {
  answerQuestion,
  button,
  closeSettings,
  expect,
  fillComposer,
  messagesOnScreen,
  openContactCard,
  openSecretChat,
  openSecretSettings,
  privateKeysOf,
  secretFriends,
  startUnapproved,
  submitMessage,
  typeRecoveryCode,
  waitingRows,
  watchedService,
  writeSecret,
} from '../support/index.ts'
import { deviceIdOf, listedIds, saveRecoveryKey } from './steps.ts'

const SAID = {
  BEFORE: 'Said before there was a recovery key',
  AFTER: 'Said after the key was put away',
  RESTORED: 'Said on the new computer',
  ANSWER: 'Said by the friend at last',
}
const UNSENT = { QUEUED: 'Written without a connection', DRAFT: 'Typed and never sent at all' }

test('the typed recovery code brings history back on a new install, and no secret is left in the clear anywhere', async () => {
  const { service, leaksOf } = await watchedService()
  const { ada, bea } = await secretFriends(service)
  const { account, client: gone } = ada
  await Promise.all([openSecretChat(gone.page, 'Bea'), openSecretChat(bea.client.page, 'Ada')])
  await writeSecret(gone.page, SAID.BEFORE)
  const code = await saveRecoveryKey(gone)
  await writeSecret(bea.client.page, SAID.AFTER)
  const oldKeys = privateKeysOf(gone, { ...account, displayName: 'the lost computer' })
  await gone.kill()

  const fresh = await startUnapproved(service, account)
  const settings = await openSecretSettings(fresh.page)
  await button(fresh.page, 'Restore with recovery key').click()
  const mistyped = (code.startsWith('A') ? 'B' : 'A') + code.slice(1)
  await typeRecoveryCode(fresh, mistyped)
  await typeRecoveryCode(fresh, code.toLowerCase())
  await answerQuestion(fresh, 'Restore your secret chats', 'Restore')
  await expect(settings).toContainText('Your secret chats are restored.')
  await closeSettings(fresh.page)
  expect(listedIds(service, account)).toEqual([deviceIdOf(fresh, account)])

  await openSecretChat(fresh.page, 'Bea')
  await expect(messagesOnScreen(fresh.page)).toHaveText([SAID.BEFORE, SAID.AFTER])
  await writeSecret(fresh.page, SAID.RESTORED)
  await writeSecret(bea.client.page, SAID.ANSWER)
  for (const { page } of [fresh, bea.client]) await expect(messagesOnScreen(page)).toHaveText(Object.values(SAID))
  await expect(await openContactCard(bea.client.page, 'Ada')).toContainText('Safety number not verified')

  service.faults.keepOffline(account.id)
  await submitMessage(fresh.page, UNSENT.QUEUED)
  await expect(waitingRows(fresh.page)).toHaveCount(1)
  await fillComposer(fresh.page, UNSENT.DRAFT)
  await fresh.desk.crashPage()
  await fresh.attach()
  const codes = { code, mistyped, typed: code.toLowerCase(), bare: code.replace(/\W/g, '') }
  const keys = { ...oldKeys, ...privateKeysOf(fresh, account), ...privateKeysOf(bea.client, bea.account) }
  const secrets = { ...SAID, ...UNSENT, ...codes, ...keys }
  expect(leaksOf(secrets)).toEqual([])
  for (const client of [fresh, bea.client, gone]) {
    await client.quit()
    const record = client === gone ? '' : JSON.stringify(await client.desk.record())
    const output = () => client.program.output() + record
    expect(findLeaks({ home: client.home, program: { output } }, secrets)).toEqual([])
  }
})
