/*
 * Photographs the welcome that a new account gets after signing in, with a short and a long name,
 * and the member picker from the kit. In the welcome a handle is sent twice, and each picture
 * waits for the note that answers it.
 */
import { test } from 'vitest'
import { expect, openKit, photograph, startClient, startService, submitSignIn, welcome } from '../support/index.ts'

test.each([
  ['welcome', 'Mirel'],
  ['welcome-long-name', 'Wilhelmina van der Westhuizen-Ro'],
])('%s', async (picture, name) => {
  const service = await startService()
  const { page } = await startClient({ service })
  await submitSignIn(page, service.createAccount(name))
  await expect(welcome(page)).toBeVisible()
  await photograph(page, picture)

  const field = welcome(page).getByRole('textbox')
  // 'Kit' alone lacks the number and is turned down; the second round sends the full handle of a
  // real account, so the request goes through.
  for (const [state, handle, note] of [
    ['misshapen', 'Kit', 'Include the #number'],
    ['sent', service.createAccount('Kit').handle, 'Request sent'],
  ] as const) {
    await field.fill(handle)
    await field.press('Enter')
    await expect(welcome(page)).toContainText(note)
    await photograph(page, `${picture}-${state}`)
  }
})

test('the member picker with friends picked', async () => {
  const page = await (await openKit())('picker')
  for (const name of ['Ilvo', 'Noor']) await page.getByRole('button', { name }).click()
  await photograph(page, 'member-picker')
})
