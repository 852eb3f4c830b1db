import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import { expect, startService, startSignedIn } from '../support/index.ts'
import { INSTALLED, publishUpdate, restartButton, UNSTARTABLE_INSTALLER } from '../support/updates.ts'

test('no barriers in the update’s banners, toasts and screen', async () => {
  const { barriers, examine } = audit()
  const service = await startService()
  publishUpdate(service, { installer: UNSTARTABLE_INSTALLER })
  const { page } = await startSignedIn(service, service.createAccount('Ada'), INSTALLED)
  await expect(restartButton(page)).toBeVisible()
  await examine(page, 'update ready')

  await restartButton(page).click()
  await expect(page.getByText('couldn’t install')).toBeVisible()
  await examine(page, 'update blocked')

  service.setMinVersion('2.0.0')
  await expect(page.getByText('Update Palvorin to keep using it')).toBeVisible()
  await examine(page, 'update required')
  expect(barriers).toEqual([])
})
