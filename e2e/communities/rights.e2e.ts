// Nobody here owns the community: the owner may do everything, and would prove nothing.
import { test } from 'vitest'
import type { TestClient } from '../../service/testing/client.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import {
  borrowSignedIn,
  button,
  channelRow,
  channelView,
  connectAs,
  expect,
  messageRow,
  openChannel,
  openCommunity,
  sharedService,
} from '../support/index.ts'

async function yard() {
  const service = await sharedService()
  const owner = service.createAccount('Olga')
  const ada = service.createAccount('Ada')
  const bea = service.createAccount('Bea')
  const cem = service.createAccount('Cem')
  const { id: communityId } = service.createCommunity(owner.id, { name: 'Yard', memberIds: [ada.id, bea.id, cem.id] })
  return { service, owner, ada, bea, cem, communityId }
}

/** The types of what the service answers to a frame that no screen would send. */
async function answersTo(connection: TestClient, frame: ClientFrame) {
  await connection.take()
  connection.send(frame)
  return (await connection.take()).map(({ type }) => type)
}

test('denying "View channel" to @everyone takes the channel from a member’s open client at once', async () => {
  const { service, ada, bea, communityId } = await yard()
  const channelId = service.createChannel(communityId, 'bridge').id
  const officers = service.createRole(communityId, {
    name: 'Officers',
    permissions: PERM.MANAGE_ROLES,
    memberIds: [ada.id],
  })
  service.setOverride(channelId, officers.id, { allow: PERM.VIEW })
  service.postInChannel(ada.id, channelId, 'We sail at six')

  const { page: member } = await borrowSignedIn(service, bea)
  await openCommunity(member, 'Yard')
  await openChannel(member, 'bridge')
  await expect(messageRow(member, 'We sail at six')).toBeVisible()

  const { page: admin } = await borrowSignedIn(service, ada)
  await openCommunity(admin, 'Yard')
  await channelRow(admin, 'bridge').hover()
  await channelRow(admin, 'bridge').locator('..').getByRole('button', { name: 'Edit channel permissions' }).click()
  const dialog = admin.getByRole('dialog', { name: 'Permissions for bridge' })
  await dialog.getByRole('radiogroup', { name: 'View channel' }).getByRole('radio', { name: 'Deny' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status').filter({ hasText: 'Saved' })).toBeAttached()

  await expect(channelRow(member, 'bridge')).toHaveCount(0)
  await expect(channelView(member, 'general')).toBeVisible()
  await expect(messageRow(member, 'We sail at six')).toHaveCount(0)

  const forger = await connectAs(service, bea)
  const roleId = service.everyoneRole(communityId).id
  const reopen = { type: 'channel-set-override', communityId, channelId, roleId, allow: 0, deny: 0 } as const
  expect(await answersTo(forger, reopen)).toEqual(['community-error'])
  forger.send({ type: 'channel-history-req', communityId, channelId })
  expect(await forger.takeOnly('channel-history')).toMatchObject([{ messages: [] }])
})

test('a role with "Manage roles" opens the roles pane live, and its holder can’t reach past it', async () => {
  const { service, owner, ada, bea, cem, communityId } = await yard()
  const crew = service.createRole(communityId, { name: 'Crew' })
  const bosun = service.createRole(communityId, { name: 'Bosun', permissions: PERM.MANAGE_ROLES, memberIds: [ada.id] })
  const captain = service.createRole(communityId, { name: 'Captain', permissions: PERM.BAN })
  const assign = (userId: string, roleId: string) =>
    ({ type: 'community-member-roles', communityId, userId, add: [roleId] }) as const

  const { page } = await borrowSignedIn(service, bea)
  await openCommunity(page, 'Yard')
  await button(page, 'Community options').click()
  const manageRoles = page.getByRole('menuitem', { name: 'Manage roles' })
  await expect(page.getByRole('menuitem', { name: 'Leave community' })).toBeVisible()
  await expect(manageRoles).toHaveCount(0)

  const olga = await connectAs(service, owner)
  olga.send(assign(bea.id, bosun.id))
  await manageRoles.click()
  await button(page, 'Manage members…').click()
  await page.getByRole('dialog', { name: 'Members with Crew' }).getByRole('checkbox', { name: 'Cem' }).click()
  await expect(page.getByText('Added Cem.')).toBeAttached()
  await button(page, 'Done').click()

  const bansTab = page.getByRole('navigation', { name: 'Community settings categories' }).getByText('Bans')
  await expect(bansTab).toHaveCount(0)
  service.updateRole(bosun.id, { permissions: PERM.MANAGE_ROLES | PERM.KICK })
  await expect(bansTab).toBeVisible()

  const forger = await connectAs(service, bea)
  const held = () => [service.community(owner.id, communityId), service.roster(communityId)]
  const before = held()
  const forged: ClientFrame[] = [
    { type: 'community-role-update', communityId, roleId: bosun.id, name: 'Admiral' },
    { type: 'community-role-delete', communityId, roleId: captain.id },
    { type: 'community-roles-reorder', communityId, orderedRoleIds: [bosun.id, captain.id, crew.id] },
    { type: 'community-role-update', communityId, roleId: crew.id, permissions: PERM.BAN },
    { type: 'community-role-create', communityId, name: 'Admins', permissions: PERM.ADMINISTRATOR },
    assign(cem.id, bosun.id),
    assign(bea.id, captain.id),
    assign(ada.id, crew.id),
    assign(owner.id, crew.id),
  ]
  for (const frame of forged) expect(await answersTo(forger, frame), JSON.stringify(frame)).toEqual(['community-error'])
  expect(held()).toEqual(before)
})
