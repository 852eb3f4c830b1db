import { test } from 'vitest'
import { systemClock } from '../../shared/clock.ts'
import { DAY_MS } from '../../shared/days.ts'
import {
  borrowSignedIn,
  button,
  expect,
  messageRow,
  openCommunity,
  openCommunitySettings,
  sharedService,
} from '../support/index.ts'

test('a shorter history takes old messages from both open clients', async () => {
  let behindMs = 2 * DAY_MS
  const service = await sharedService({ clock: { ...systemClock, now: () => Date.now() - behindMs } })
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const yard = service.createCommunity(ada.id, { name: 'Yard', memberIds: [bea.id], channels: [{ name: 'general' }] })
  const channelId = yard.channels[0]?.id ?? ''
  service.postInChannel(bea.id, channelId, 'Old news')
  behindMs = 0
  service.postInChannel(bea.id, channelId, 'Fresh news')

  const { page: owner } = await borrowSignedIn(service, ada)
  const { page: member } = await borrowSignedIn(service, bea)
  for (const page of [owner, member]) {
    await openCommunity(page, 'Yard')
    await expect(messageRow(page, 'Old news')).toBeVisible()
  }

  await openCommunitySettings(owner)
  await owner.getByRole('combobox', { name: 'Delete channel messages after' }).selectOption('1 day')
  await button(owner, 'Save and delete').click()
  await expect(button(owner, 'Discard')).toHaveCount(0)
  await button(owner, 'Close community settings').click()

  for (const page of [owner, member]) {
    await expect(messageRow(page, 'Fresh news')).toBeVisible()
    await expect(messageRow(page, 'Old news')).toHaveCount(0)
  }
  expect(service.channelThread(bea.id, channelId)).toMatchObject([{ body: 'Fresh news' }])
})
