// The lists of someone with many friends and channels, and what a presence costs in a large community.
import { test } from 'vitest'
import {
  channelRow,
  expect,
  friendRow,
  friendsTab,
  median,
  memberRow,
  openCommunity,
  openFriendsTab,
  printFigure,
  railIcon,
  startService,
  startSignedIn,
} from '../support/index.ts'
import { scriptMsOf, timed } from './measure.ts'

const FRIENDS = 1000
const CHANNELS = 300
const MEMBERS = 5000
const ROLES = 60
const PRESENCES = 20
const ROUNDS = 7
const BUDGET_MS = 50

test('many friends and channels', async () => {
  const service = await startService()
  const ada = service.createAccount('Ada')
  for (let number = 0; number < FRIENDS; number++)
    service.makeFriends(ada.id, service.createAccount(`Friend ${(number * 7919) % FRIENDS}`).id)
  const channels = Array.from({ length: CHANNELS }, (_, number) => ({ name: `channel-${number}` }))
  service.createCommunity(ada.id, { name: 'Yard', channels })

  const { page } = await startSignedIn(service, ada)
  const friends: number[] = []
  const communities: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await openFriendsTab(page, 'Pending')
    friends.push(await timed(page, 'click', () => friendsTab(page, 'All').click()))
    await expect(friendRow(page, 'Friend 0')).toBeVisible()
    communities.push(await timed(page, 'click', () => openCommunity(page, 'Yard')))
    await expect(channelRow(page, 'channel-0')).toBeVisible()
    await railIcon(page, 'Direct Messages').click()
  }
  printFigure(`Opening a list of ${FRIENDS} friends`, median(friends), 'ms', BUDGET_MS)
  printFigure(`Opening a community of ${CHANNELS} channels`, median(communities), 'ms', BUDGET_MS)
})

test('presences in a large community', async () => {
  const service = await startService()
  const ada = service.createAccount('Ada')
  const { id } = service.createCommunity(ada.id, { name: 'Yard' })
  for (let number = 0; number < ROLES; number++) service.createRole(id, { name: `Role ${number}` })
  const crowd = service.addCrowd(id, MEMBERS - 1, (number) => `Hand ${(number * 7919) % MEMBERS}`)
  const { page } = await startSignedIn(service, ada)
  await openCommunity(page, 'Yard')
  await expect(memberRow(page, 'Ada')).toBeVisible()

  const ms = await scriptMsOf(page, async () => {
    for (const userId of crowd.slice(0, PRESENCES)) {
      service.faults.push({ type: 'presence', userId, status: 'online' })
      await page.waitForTimeout(50) // each on its own, not as one batch
    }
  })
  printFigure(`Script for one presence among ${MEMBERS} members`, ms / PRESENCES, 'ms')
})
