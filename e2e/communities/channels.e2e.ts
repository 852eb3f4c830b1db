import { test } from 'vitest'
import { inviteRejectText } from '../../shared/communities/invite-refusals.ts'
import { PERM } from '../../shared/permissions.ts'
import {
  borrowSignedIn,
  channelRow,
  channelRows,
  composer,
  connectAs,
  connectAsBot,
  expect,
  manageMember,
  memberRow,
  messageRow,
  openChannel,
  openCommunity,
  sharedService,
  submitMessage,
  suggestions,
  typeInComposer,
} from '../support/index.ts'

/** Ada owns the Yard, and Bea is a plain member. */
async function yardOfAdaAndBea() {
  const service = await sharedService()
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const yard = service.createCommunity(ada.id, { name: 'Yard', memberIds: [bea.id] })
  const orders = service.createChannel(yard.id, 'orders')
  async function enter(person: typeof ada) {
    const { page } = await borrowSignedIn(service, person)
    await openCommunity(page, 'Yard')
    return page
  }
  return { service, ada, bea, yard, enter, inOrders: { communityId: yard.id, channelId: orders.id } }
}

test('a mention shows on both devices, and is gone from both once one reads it', async () => {
  const { ada, bea, service, enter, inOrders } = await yardOfAdaAndBea()
  const [desk, laptop] = [await enter(bea), await enter(bea)]
  service.postInChannel(ada.id, inOrders.channelId, '@Bea the oak is here', {
    mentions: [{ userId: bea.id, name: 'Bea' }],
  })
  for (const page of [desk, laptop]) await expect(channelRow(page, 'orders')).toHaveText('orders@1')

  await openChannel(laptop, 'orders')
  await expect(messageRow(laptop, '@Bea')).toBeVisible()
  for (const page of [desk, laptop]) await expect(channelRow(page, 'orders')).toHaveText('orders')
})

test('losing the right to post takes the composer away at once, and a forged message is refused', async () => {
  const { service, bea, yard, enter, inOrders } = await yardOfAdaAndBea()
  const everyone = service.everyoneRole(yard.id)
  service.updateRole(everyone.id, { permissions: everyone.permissions & ~PERM.POST })
  const writers = service.createRole(yard.id, { name: 'Writers', permissions: PERM.POST, memberIds: [bea.id] })
  const page = await enter(bea)
  await openChannel(page, 'orders')
  await submitMessage(page, 'Six planks, please')
  const written = () => service.channelThread(bea.id, inOrders.channelId).map(({ body }) => body)
  await expect.poll(written).toEqual(['Six planks, please'])

  service.updateRole(writers.id, { permissions: 0 })
  await expect(page.getByText("You don't have permission to post in this channel.")).toBeVisible()
  await expect(composer(page)).toHaveCount(0)

  const forger = await connectAs(service, bea)
  forger.send({ type: 'channel-send', ...inOrders, body: 'Sixty planks', clientNonce: 'forged' })
  expect(await forger.takeOnly('channel-rejected')).toMatchObject([{ clientNonce: 'forged' }])
  expect(written()).toEqual(['Six planks, please'])
})

test('a command with a wrong argument explains itself, and its private reply reaches only the one who ran it', async () => {
  const { service, ada, bea, yard, enter } = await yardOfAdaAndBea()
  const count = { name: 'count', description: 'How many', type: 'integer', required: true } as const
  const tally = service.createBot(ada.id, {
    name: 'Tally',
    commands: [{ name: 'book', description: 'Books slings', options: [count] }],
  })
  service.installBot(yard.id, tally.botId)
  const [bot, other] = [await connectAsBot(service, tally), await connectAs(service, ada)]
  const page = await enter(bea)

  await typeInComposer(page, '/bo')
  await expect(suggestions(page)).toContainText(['book'])
  await composer(page).press('Tab')
  await typeInComposer(page, 'x ')
  await composer(page).press('Enter')
  await expect(page.getByText('count must be a whole number').first()).toBeVisible()
  expect(await bot.takeOnly('command-invoked')).toEqual([])

  await submitMessage(page, '/book 2')
  await expect(async () => {
    const [invoked] = await bot.takeOnly('command-invoked')
    if (!invoked) throw new Error('The bot has not been asked yet')
    bot.send({
      type: 'command-reply',
      interactionId: invoked.interactionId,
      body: 'Two slings are yours',
      private: true,
    })
  }).toPass()
  await expect(messageRow(page, 'Two slings are yours')).toBeVisible()
  expect(JSON.stringify(await other.take())).not.toContain('Two slings')
})

test('channels moved by mouse and by keyboard stand in the same order for all', async () => {
  const { service, ada, bea, yard, enter } = await yardOfAdaAndBea()
  service.createChannel(yard.id, 'timber')
  const [owner, member] = [await enter(ada), await enter(bea)]

  await channelRow(owner, 'timber').dragTo(channelRow(owner, 'general'))
  await expect(channelRows(owner)).toHaveText(['timber', 'general', 'orders'])
  await channelRow(owner, 'general').press('Alt+ArrowDown')
  for (const page of [owner, member]) await expect(channelRows(page)).toHaveText(['timber', 'orders', 'general'])
  await expect(channelRow(owner, 'general')).toBeFocused()
})

test('someone kicked for an hour is told the time left by an invite', async () => {
  const { service, ada, bea, yard, enter } = await yardOfAdaAndBea()
  const page = await enter(ada)
  await manageMember(page, 'Bea', 'Kick for a while…', '1 hour')
  await page.getByRole('button', { name: 'Kick', exact: true }).click()
  await expect(memberRow(page, 'Bea')).toHaveCount(0)

  const kicked = await connectAs(service, bea)
  kicked.send({ type: 'community-invite-peek', code: service.createInvite(yard.id) })
  const [info] = await kicked.takeOnly('community-invite-info')
  expect(inviteRejectText(info?.reason, info?.lockedUntil)).toMatch(/^You can rejoin in (1 hour|5\d minutes)$/)
})
