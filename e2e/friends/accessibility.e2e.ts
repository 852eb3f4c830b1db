import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  button,
  choose,
  expect,
  friendsTab,
  openForward,
  openFriendsTab,
  openProfile,
  searchHits,
  searchMessages,
  submitHandle,
} from '../support/index.ts'
import { ANSWER, mirelWithFriends, openIlvo } from '../support/scenes.ts'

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

test('no barriers in the dialogs for people, search and forwarding', async () => {
  const { barriers, examine } = audit()
  const { page } = await mirelWithFriends()

  await openFriendsTab(page, 'All')
  await openProfile(page, 'Ilvo')
  await expect(page.getByText('Member since')).toBeVisible()
  await button(page, 'QR code').click()
  await examine(page, 'profile card')
  await button(page, 'More options').click()
  await choose(page, 'Report')
  await expect(page.getByLabel('Report reason')).toBeFocused()
  await examine(page, 'report')
  await button(page, 'Cancel').click()
  await expect(button(page, 'More options')).toBeFocused()
  await page.keyboard.press('Escape')

  await searchMessages(page, 'the')
  await expect(searchHits(page)).toHaveCount(2)
  await examine(page, 'search')
  await page.keyboard.press('Escape')

  await openIlvo(page)
  await openForward(page, ANSWER)
  await examine(page, 'forward')
  expect(barriers).toEqual([])
})
