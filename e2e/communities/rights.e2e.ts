// Nobody here owns the community: the owner may do everything, and would prove nothing.
import { test } from 'vitest'
import type { TestClient } from '../../service/testing/client.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import {
  borrowSignedIn,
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
