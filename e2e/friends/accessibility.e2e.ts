import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import { expect, friendsTab, openFriendsTab, submitHandle } from '../support/index.ts'
import { mirelWithFriends } from '../support/scenes.ts'

test('no barriers among friends', async () => {
  const { barriers, examine } = audit()
  const { service, page, ilvo, saskia } = await mirelWithFriends()
  const record = (name: string, userId = name) =>
    ({ userId, displayName: name, username: `${name}#4821`, status: 'offline' }) as const

  await submitHandle(page, 'Nobody#0001')
  await expect(page.getByText('No one with that handle')).toBeVisible()
  await examine(page, 'add a friend')

  service.faults.push({
    type: 'friend-list',
    friends: [{ ...record('Ilvo', ilvo.id), status: 'online' }, record('Saskia', saskia.id)],
    incoming: [record('Noor')],
    outgoing: [record('Joss')],
    blocked: [record('Rook')],
  })
  await expect(friendsTab(page, 'Blocked')).toBeVisible()
  for (const tab of ['Online', 'All', 'Pending', 'Blocked'] as const) {
    await openFriendsTab(page, tab)
    await examine(page, `friends, ${tab}`)
  }
  expect(barriers).toEqual([])
})
