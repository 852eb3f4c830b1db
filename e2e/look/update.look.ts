import { test } from 'vitest'
import { newUpdateKey } from '../../shared/update-signing.ts'
import { photograph, startClient, startService, startSignedIn } from '../support/index.ts'
import { INSTALLED, publishUpdate, restartButton, UNSTARTABLE_INSTALLER } from '../support/updates.ts'

test('the update banners', async () => {
  const service = await startService()
  publishUpdate(service, { signedWith: newUpdateKey().secretKey })
  const { page } = await startSignedIn(service, service.createAccount('Ada'), INSTALLED)
  await page.getByText('couldn’t confirm').waitFor()
  await photograph(page, 'update-unverified')

  publishUpdate(service, { installer: UNSTARTABLE_INSTALLER })
  await page.getByRole('button', { name: 'Try again' }).click()
  await restartButton(page).waitFor()
  await photograph(page, 'update-ready')

  await restartButton(page).click()
  await page.getByText('couldn’t install').waitFor()
  await photograph(page, 'update-blocked')
})

test('the update-required screen', async () => {
  const service = await startService({ minVersion: '2.0.0' })
  const client = await startClient({ service, ...INSTALLED })
  const check = client.page.getByRole('button', { name: 'Check for the update' })
  await check.waitFor()
  await photograph(client.page, 'update-required')

  publishUpdate(service)
  const heal = service.faults.hangHttp('/updates/Palvorin')
  await check.click()
  await client.page.getByText('Downloading the update…').waitFor()
  await photograph(client.page, 'update-required-downloading')

  heal()
  await (await client.restart()).getByRole('button', { name: 'Restart to update', disabled: false }).waitFor()
  await photograph(client.page, 'update-required-ready')
})

test('a copy that was never installed', async () => {
  const service = await startService()
  const { page } = await startSignedIn(service, service.createAccount('Ada'), { ...INSTALLED, packaged: 'stray' })
  await page.getByText('was run from a folder').waitFor()
  await photograph(page, 'update-stray')

  service.setMinVersion('2.0.0')
  await page.getByRole('button', { name: 'Download Palvorin' }).waitFor()
  await photograph(page, 'update-required-stray')
})
