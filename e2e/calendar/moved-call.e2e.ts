import { test } from 'vitest'
import { borrowCaller, connectAs, expect, openCommunity, sharedService } from '../support/index.ts'

test('when a meeting goes on in another room, one toast leads back to it', async () => {
  const service = await sharedService()
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const { id: communityId, name } = service.createCommunity(ada.id, { memberIds: [bea.id] })
  const { id: eventId } = service.createEvent(ada.id, communityId, { title: 'Sync', startsAt: Date.now() - 600_000 })
  const { page } = await borrowCaller(service, ada)
  const isInside = () => service.roomMembers(service.eventRoom(eventId)).length

  await openCommunity(page, name)
  const strip = page.getByRole('region', { name: 'Upcoming event' })
  await strip.getByRole('button', { name: 'Join' }).click()
  await strip.getByText('You’re in this call').waitFor()
  await expect.poll(isInside).toBe(1)

  service.loseRoom(service.eventRoom(eventId))
  const other = await connectAs(service, bea)
  other.send({ type: 'community-event-join', communityId, eventId })
  await other.take()
  expect(isInside()).toBe(0)

  const rejoin = page
    .getByRole('region', { name: 'Notifications' })
    .getByRole('button', { name: 'Rejoin', exact: true })
  await rejoin.click()
  await expect.poll(isInside).toBe(1)
  await strip.getByText('You’re in this call').waitFor()
})
