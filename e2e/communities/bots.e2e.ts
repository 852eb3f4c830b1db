import { test } from 'vitest'
import { PERM } from '../../shared/permissions.ts'
import {
  borrowSignedIn,
  button,
  connectAsBot,
  expect,
  openCommunity,
  settingRow,
  sharedService,
} from '../support/index.ts'

/** Ada is a plain member whose role holds `permissions`. */
async function yard(permissions: number) {
  const service = await sharedService()
  const [olga, ada] = [service.createAccount('Olga'), service.createAccount('Ada')]
  const communityId = service.createCommunity(olga.id, { name: 'Yard', memberIds: [ada.id] }).id
  const role = service.createRole(communityId, { name: 'Bosun', permissions, memberIds: [ada.id] })
  const tally = service.createBot(olga.id, { name: 'Tally' })
  const installed = () => service.community(olga.id, communityId).bots
  const client = await borrowSignedIn(service, ada)
  return { service, olga, communityId, role, tally, installed, client, page: client.page }
}

test('a bot link needs the right, shows a refusal, and says "added" only once it is so', async () => {
  const { service, communityId, role, tally, installed, client, page } = await yard(0)
  await client.startCopy(`palvorin://bot/${tally.botId}`).exited
  const dialog = page.getByRole('dialog', { name: 'Add a bot' })
  await expect(dialog).toContainText('You need Manage community somewhere')
  await expect(button(page, 'Add bot')).toHaveCount(0)

  // She can't give what she doesn't hold.
  service.updateRole(service.everyoneRole(communityId).id, { permissions: PERM.VIEW })
  service.updateRole(role.id, { permissions: PERM.MANAGE_COMMUNITY })
  await button(page, 'Add bot').click()
  await expect(dialog).toContainText('You can only give or take permissions that you hold yourself.')
  expect(installed()).toEqual([])

  await dialog.getByRole('checkbox', { name: 'Send messages' }).uncheck()
  await button(page, 'Add bot').click()
  await expect(dialog).toContainText('Tally was added to Yard.')
  expect(installed()).toMatchObject([{ botId: tally.botId, permissions: PERM.VIEW }])
  await button(page, 'Done').click()
  await expect(dialog).toHaveCount(0)
})

test('a bot that may only read cannot post, and limited to one channel it receives only that one', async () => {
  const { service, olga, communityId, tally, installed, page } = await yard(PERM.MANAGE_COMMUNITY)
  const deck = service.createChannel(communityId, 'deck').id
  const hold = service.createChannel(communityId, 'hold').id
  await openCommunity(page, 'Yard')
  await button(page, 'Community options').click()
  await page.getByRole('menuitem', { name: 'Manage bots' }).click()
  await page.getByRole('textbox', { name: 'Bot install link or id' }).fill(tally.botId)
  await page.getByRole('checkbox', { name: 'Send messages', exact: true }).uncheck()
  await button(page, 'Install').click()
  const cards = settingRow(page, 'community.botsInstalled')
  await expect(cards).toContainText('Every public text channel')

  const bot = await connectAsBot(service, tally)
  bot.send({ type: 'channel-send', communityId, channelId: deck, body: 'Ahoy', clientNonce: 'n1' })
  expect(await bot.takeOnly('channel-rejected')).toHaveLength(1)
  expect(service.channelThread(olga.id, deck)).toEqual([])

  async function heard() {
    service.postInChannel(olga.id, deck, 'On deck')
    service.postInChannel(olga.id, hold, 'In the hold')
    return (await bot.takeOnly('channel-message')).map(({ message }) => message.body)
  }
  expect(await heard()).toEqual(['On deck', 'In the hold'])
  await button(page, 'Change channel scope').click()
  await cards.getByRole('checkbox', { name: 'deck' }).check()
  await button(page, 'Limit to these channels').click()
  await expect(cards).toContainText('Scoped to 1 channel(s) you can see')
  expect(await heard()).toEqual(['On deck'])

  await cards.getByRole('button', { name: 'Remove' }).click()
  await expect(cards).toContainText('No bots are installed in this community.')
  expect([installed(), await heard()]).toEqual([[], []])
})
