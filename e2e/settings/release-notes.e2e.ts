import { test } from 'vitest'
import { SK } from '../../src/ground/prefs/keys.ts'
import { accountButton, expect, openSettings, releaseNotes, startService, startSignedIn } from '../support/index.ts'

test('the notes open once after an update, never for a new person, and on request', async () => {
  const service = await startService()
  const client = await startSignedIn(service, service.createAccount('Ada'), { version: '0.0.9' })
  const stored = () => client.page.evaluate((key) => localStorage.getItem(key), SK.whatsNew)
  await expect.poll(stored).toContain('0.0.9')
  await expect(releaseNotes(client.page)).toBeHidden()

  const notes = releaseNotes(await client.restart({ version: '9.0.0' }))
  await expect(notes).toContainText('since you were last here')
  await expect(notes).toContainText('The first release of Palvorin')
  await notes.getByRole('button', { name: 'Got it' }).click()

  const page = await client.restart({ version: '9.0.0' })
  await expect(accountButton(page)).toBeVisible()
  const settings = await openSettings(page)
  await expect(releaseNotes(page)).toBeHidden()
  const view = settings.getByRole('button', { name: 'View what’s new' })
  await view.click()
  await expect(releaseNotes(page).getByRole('heading', { name: 'Release notes' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(view).toBeFocused()
})
