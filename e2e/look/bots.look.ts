import type { Page } from 'playwright'
import { test } from 'vitest'
import { barriersOn } from '../support/accessibility.ts'
import {
  borrowSignedIn,
  button,
  expect,
  openCommunity,
  openSettings,
  photograph,
  sharedService,
} from '../support/index.ts'

const LONG = 'The Harbour Master’s Tide Tables'
const ARABIC = 'ورشة بناء السفن عند الرصيف الشمالي'

async function yardWithBots() {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const channels = ['general', 'orders', ARABIC, '潮水船厂下水日筹备委员会'].map((name) => ({ name }))
  const yard = service.createCommunity(mirel.id, { name: 'Tidewater Yard', channels })
  const tides = service.createBot(mirel.id, { name: LONG, description: 'Posts high and low water every morning.' })
  service.createBot(mirel.id, { name: ARABIC })
  service.installBot(yard.id, tides.botId)
  const client = await borrowSignedIn(service, mirel)
  return { botId: tides.botId, client, page: client.page }
}

async function examine(page: Page, name: string) {
  await photograph(page, name)
  expect(await barriersOn(page)).toEqual([])
}

test('the dialog of a bot link', async () => {
  const { client, page, botId } = await yardWithBots()
  await client.startCopy(`palvorin://bot/${botId}`).exited
  await expect(button(page, 'Update permissions')).toBeVisible()
  await examine(page, 'bots-add')
  await button(page, 'Update permissions').click()
  await expect(button(page, 'Done')).toBeVisible()
  await examine(page, 'bots-added')
})

test('the developer pane', async () => {
  const { page } = await yardWithBots()
  await openSettings(page, 'Developer')
  await expect(page.getByRole('list', { name: 'Your bots' })).toBeVisible()
  await examine(page, 'bots-developer')
})

test('a community’s bots', async () => {
  const { page } = await yardWithBots()
  await openCommunity(page, 'Tidewater Yard')
  await button(page, 'Community options').click()
  await page.getByRole('menuitem', { name: 'Manage bots' }).click()
  await expect(button(page, 'Install')).toBeVisible()
  await examine(page, 'bots-pane')
  await page.getByRole('checkbox', { name: `Add reactions for ${LONG}` }).uncheck()
  await button(page, 'Change channel scope').click()
  await button(page, 'Allow every public channel').scrollIntoViewIfNeeded()
  await examine(page, 'bots-scope')
})
