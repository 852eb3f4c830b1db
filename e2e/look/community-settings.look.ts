/*
 * Photographs and audits the settings of a community as its owner sees them: the overview, the
 * confirmation of a deletion, the search and the roles. One page is carried through all four, and
 * the barriers found are compared with an empty list at the end.
 */
import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  borrowSignedIn,
  button,
  expect,
  openCommunity,
  openCommunitySettings,
  photograph,
  settingRow,
  settingsSearch,
  settingsTab,
  sharedService,
} from '../support/index.ts'

const NAME = 'حوض بناء السفن 造船厂 and the Honourable Company of Shipwrights'

test('the community settings: overview, search and roles', async () => {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const { id } = service.createCommunity(ada.id, { name: 'Yard' })
  service.createRole(id, { name: 'Crew' })
  const { page } = await borrowSignedIn(service, ada)
  const { barriers, examine } = audit()
  async function look(scene: string) {
    await photograph(page, `community-settings-${scene}`)
    await examine(page, scene)
  }

  await openCommunity(page, 'Yard')
  await openCommunitySettings(page)
  await look('overview')

  // Renamed through the service while the settings are open, so the next picture has a long name
  // in three scripts that reached a page already drawn.
  service.updateCommunity(id, { name: NAME })
  await page.getByRole('combobox', { name: 'Delete channel messages after' }).selectOption('30 days')
  await button(page, 'Delete community').click()
  await look('danger')

  await settingsSearch(page).fill('delete')
  await look('hits')

  await settingsTab(page, 'Roles').click()
  await expect(settingRow(page, 'community.roleIdentity')).toBeVisible()
  await look('roles')
  expect(barriers).toEqual([])
})
