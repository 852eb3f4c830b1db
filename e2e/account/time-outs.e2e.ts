// Signing in and out while the server is slow or away. These tests mostly wait for a real clock.
import { test } from 'vitest'
import {
  accountButton,
  adaAndBea,
  adaSignedIn,
  expect,
  PATIENCE_MS,
  signInForm,
  startClient,
  startSignedIn,
  submitSignIn,
} from '../support/index.ts'

test('with the service down, the sign-in screen comes after 8 s, and the home by itself once it is back', async () => {
  const { service, client } = await adaSignedIn()
  await service.close()
  const page = await client.restart()
  await expect(page.getByRole('status').filter({ hasText: 'Connecting…' })).toBeVisible()
  await expect(signInForm(page)).toBeVisible()
  expect(await page.evaluate(() => performance.now())).toBeGreaterThan(8000)

  await service.reopen()
  await expect(accountButton(page)).toBeVisible({ timeout: 2 * PATIENCE_MS })
})

test('a server that never answers ends a sign-in with an error, and cannot undo a sign-out by making it wait', async () => {
  const { service, ada, bea } = await adaAndBea()
  const [arriving, leaving] = await Promise.all([startClient({ service }), startSignedIn(service, bea)])
  service.faults.hangHttp('/auth/login')
  const answerSignOuts = service.faults.hangHttp('/auth/logout')
  await submitSignIn(arriving.page, ada)

  await leaving.page.evaluate((url) => void palvorin.auth.logout(url), service.url)
  await expect.poll(() => service.faults.requests('/auth/logout')).toHaveLength(1)
  answerSignOuts()
  await expect(signInForm(await leaving.restart())).toBeVisible()
  await expect.poll(() => service.sessions(bea.id)).toEqual([])

  await expect(signInForm(arriving.page).getByRole('alert')).toContainText('Can’t reach the server', {
    timeout: 2 * PATIENCE_MS,
  })
})
