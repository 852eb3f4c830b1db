// A community of 5,000: its member list, moving between its channels, and its settings.
import { test } from 'vitest'
import {
  button,
  channelRow,
  expect,
  median,
  memberList,
  memberRow,
  messageRow,
  openChannel,
  openCommunity,
  openCommunitySettings,
  printFigure,
  settingsTab,
  startService,
  startSignedIn,
} from '../support/index.ts'
import { countDraws, drawnBy, timed } from './measure.ts'

const MEMBERS = 5000
const ROUNDS = 7
const BUDGET_MS = 50

test('a community of 5,000', async () => {
  const service = await startService()
  const ada = service.createAccount('Ada')
  const channels = [{ name: 'general' }, { name: 'orders' }]
  const yard = service.createCommunity(ada.id, { name: 'Yard', channels })
  // Not in the order of the alphabet, which would make sorting cheap.
  const [first = ''] = service.addCrowd(yard.id, MEMBERS - 1, (number) => `Hand ${(number * 7919) % MEMBERS}`)
  for (const { id } of yard.channels) service.postManyInChannel(first, id, 200)

  const { page } = await startSignedIn(service, ada)
  await openCommunity(page, 'Yard')
  await expect(memberList(page)).toContainText(`Members — ${MEMBERS}`)
  await openChannel(page, 'orders')
  await expect(messageRow(page, 'message 200')).toBeVisible()

  const openings: number[] = []
  const switches: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await button(page, 'Hide member list').click()
    openings.push(await timed(page, 'click', () => button(page, 'Toggle member list').click()))
    await expect(memberRow(page, 'Ada')).toBeVisible()
    switches.push(await timed(page, 'click', () => channelRow(page, round % 2 ? 'orders' : 'general').click()))
  }
  printFigure('Opening a member list of 5,000', median(openings), 'ms', BUDGET_MS)
  printFigure('Switching between channels', median(switches), 'ms', BUDGET_MS)

  await page.addInitScript(countDraws, 'nowForHours') // a prop of the member rows
  await page.reload()
  await openCommunity(page, 'Yard')
  await expect(memberRow(page, 'Ada')).toBeVisible()
  const comeOnline = () => service.faults.push({ type: 'presence', userId: first, status: 'online' })
  printFigure('Member rows drawn for one presence change', await drawnBy(page, comeOnline), '', 1)
})

test('an open settings page during 100 channel messages', async () => {
  const service = await startService()
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const yard = service.createCommunity(ada.id, { name: 'Yard', memberIds: [bea.id], channels: [{ name: 'general' }] })
  const { page } = await startSignedIn(service, ada)
  await page.addInitScript(countDraws, { under: 'initialTab' }) // a prop of the settings page
  await page.reload()
  await openCommunity(page, 'Yard')
  expect(await drawnBy(page, () => openCommunitySettings(page))).toBeGreaterThan(0)

  for (const tab of ['Overview', 'Roles']) {
    await settingsTab(page, tab).click()
    const drawn = await drawnBy(page, async () => {
      for (const { id } of yard.channels) service.postManyInChannel(bea.id, id, 100, (number) => `${tab} ${number}`)
      await expect(page.getByText(`${tab} 100`, { exact: true })).toBeAttached()
    })
    printFigure(`Components drawn in the settings (${tab}) during 100 channel messages`, drawn, '', 0)
  }
})
