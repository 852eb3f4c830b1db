/*
 * Walks through the invites, the bans, the audit log and a channel's settings as the owner of a
 * community, auditing and photographing each. The service is filled before the page opens, with
 * long and right-to-left names in the places where a row could break. Later scenes lean on earlier
 * ones: lifting a ban on the bans tab makes the entry that the audit log must show first.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  borrowSignedIn,
  button,
  channelRow,
  expect,
  newFriendOf,
  openCommunity,
  photograph,
  settingRow,
  settingsTab,
  sharedService,
} from '../support/index.ts'

/**
 * Sixty-four characters long, as the last word says.
 */
const LONG = 'The Worshipful Company of Shipwrights, Riggers and Sailmakers 64'
const ARABIC = 'ورشة بناء السفن عند الرصيف الشمالي للميناء القديم'

const firstItem = (page: Page, id: string) => settingRow(page, id).getByRole('listitem').first()

test('invites, bans, the audit log and a channel’s settings', async () => {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  for (const name of ['Hanne', 'سلمى']) newFriendOf(service, mirel, name)
  const channels = [{ name: 'general' }, { name: LONG, topic: ARABIC }]
  const yard = service.createCommunity(mirel.id, { name: 'Tidewater Yard', channels })
  // The callback counts from 1, so members 1 and 2 get the long and the Arabic name, and member 3
  // falls through to 'Ilvo', whose ban is lifted below.
  const crowd = service.addCrowd(yard.id, 3, (number) => [LONG, ARABIC][number - 1] ?? 'Ilvo')
  for (const userId of crowd) service.ban(yard.id, userId)
  service.createRole(yard.id, { name: LONG })
  service.createInvite(yard.id, { maxUses: 5, expiresIn: 200_000 })
  // A negative lifetime makes an invite that has already run out, next to the live one.
  service.createInvite(yard.id, { expiresIn: -1 })

  const { page } = await borrowSignedIn(service, mirel)
  const { barriers, examine } = audit()
  const look = async (name: string) => {
    await examine(page, name)
    await photograph(page, `community-panes-${name}`)
  }
  await openCommunity(page, 'Tidewater Yard')
  await button(page, 'Community options').click()
  await page.getByRole('menuitem', { name: 'Invite people' }).click()
  await expect(firstItem(page, 'community.inviteLinks')).toBeVisible()
  await firstItem(page, 'community.inviteFriends').getByRole('button').click()
  await look('invites')

  await settingsTab(page, 'Bans').click()
  await expect(firstItem(page, 'community.bans')).toBeVisible()
  await look('bans')
  await button(page, 'Unban Ilvo').click()
  await expect(button(page, 'Unban Ilvo')).toBeHidden()

  await settingsTab(page, 'Audit log').click()
  await expect(firstItem(page, 'community.auditLog')).toContainText('let a member back in')
  await look('audit')

  await page.keyboard.press('Escape')
  await channelRow(page, LONG).hover()
  // `exact` keeps out buttons whose names merely contain these words, and `last` settles on one
  // where several match.
  await page.getByRole('button', { name: 'Edit channel', exact: true }).last().click()
  await button(page, 'Delete channel').click()
  await look('channel')
  // Checked once at the end, so that a barrier in one scene doesn't cost the pictures of the next.
  expect(barriers).toEqual([])
})
