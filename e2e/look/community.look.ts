/*
 * Photographs a community in three situations: an ordinary one with its menus, one with awkward
 * names and a crowd, and one without a text channel. Each test prepares its own community on a
 * service and signs Mirel in. She is a plain member in the second and the owner in the third,
 * which decides what the page offers her.
 */
import { test } from 'vitest'
import { PERM } from '../../shared/permissions.ts'
import {
  borrowSignedIn,
  button,
  channelRow,
  expect,
  manageMember,
  memberList,
  openCommunity,
  photograph,
  sharedService,
} from '../support/index.ts'
import { mirelAtTheYard } from '../support/yard.ts'

const LONG = 'The Worshipful Company of Shipwrights, Riggers and Sailmakers 64'
const ARABIC = 'ورشة بناء السفن عند الرصيف الشمالي للميناء القديم'
const CHINESE = '潮水船厂下水日筹备委员会全体成员讨论区'

test('a company: its channel, members and menus', async () => {
  const { page } = await mirelAtTheYard()
  await photograph(page, 'community')

  await button(page, 'Create text channel').click()
  await channelRow(page, 'orders').hover()
  await photograph(page, 'community-create')

  // Folded away, the sidebar leaves the member list room in the smallest window too.
  await page
    .getByRole('button', { name: /sidebar/i })
    .first()
    .click()
  await manageMember(page, 'Hanne')
  await photograph(page, 'community-member-menu')
  await page.getByRole('menuitem', { name: 'Manage roles' }).click()
  await photograph(page, 'community-member-roles')
  // Closes only the roles, so the member's menu is still there for the ban that follows.
  await page.keyboard.press('Escape')
  await page.getByRole('menuitem', { name: 'Ban from community' }).click()
  await photograph(page, 'community-member-ban')
})

test('awkward names, 200 members, and no right to post', async () => {
  const service = await sharedService()
  const [owner, mirel] = [service.createAccount('Hanne'), service.createAccount('Mirel')]
  const channels = [LONG, ARABIC, CHINESE].map((name) => ({ name, topic: `${ARABIC} ${LONG}` }))
  const yard = service.createCommunity(owner.id, { name: LONG, memberIds: [mirel.id], channels })
  // The callback counts from 1: members 1 to 3 take the awkward names, and from the fourth on they
  // are called 'Yard hand 4' and so forth. With the owner and Mirel the 200 make the 202 that the
  // list must show.
  const crowd = service.addCrowd(yard.id, 200, (number) => [LONG, ARABIC, CHINESE][number - 1] ?? `Yard hand ${number}`)
  service.createRole(yard.id, { name: LONG, color: 'rose', memberIds: [mirel.id] })
  service.updateCommunity(yard.id, { channelRetentionDays: 30 })
  // Leaves everyone with nothing but the right to view, which takes away Mirel's right to post.
  service.updateRole(service.everyoneRole(yard.id).id, { permissions: PERM.VIEW })
  const { page } = await borrowSignedIn(service, mirel)
  await openCommunity(page, LONG)
  await expect(memberList(page)).toContainText('Members — 202')
  const customStatus = { emoji: '⛵', text: ARABIC, expiresAt: null }
  // Pushed only once the list is on screen, so these presences arrive as live changes. The slice
  // picks the same three members that have the awkward names.
  for (const userId of crowd.slice(0, 3))
    service.faults.push({ type: 'presence', userId, status: 'online', customStatus })
  await channelRow(page, CHINESE).hover()
  await photograph(page, 'community-awkward')
})

test('no text channel, and leaving', async () => {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  service.createCommunity(mirel.id, { name: 'Sailing Club', channels: [] })
  const { page } = await borrowSignedIn(service, mirel)
  await openCommunity(page, 'Sailing Club')
  await button(page, 'Community options').click()
  await photograph(page, 'community-empty')
  await page.getByRole('menuitem', { name: 'Leave community' }).click()
  // Mirel owns the community, so leaving brings up a button to delete it; waiting for that keeps
  // the picture from being taken too early.
  await expect(button(page, 'Delete community')).toBeVisible()
  await photograph(page, 'community-leave')
})
