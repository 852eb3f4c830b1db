import type { Locator } from 'playwright'
import { test } from 'vitest'
import { newTool } from '../../service/testing/ai-tool.ts'
import { audit } from '../support/accessibility.ts'
import {
  atHome,
  button,
  connectAs,
  conversationRow,
  expect,
  newFriendOf,
  openSettings,
  photograph,
  settingRow,
} from '../support/index.ts'

const NAMES = ['Ilvo', 'عبد الرحمن بن محمد الهاشمي', '造船的人', 'W'.repeat(32), 'Saskia']

test('AI access, consent and drafts', async () => {
  const { service, self, page } = await atHome('Mirel')
  const friends = NAMES.map((name) => newFriendOf(service, self, name))
  const ids = friends.map(({ id }) => id)
  const { examine, barriers } = audit()
  async function picture(name: string, at: Locator) {
    await page.setViewportSize({ width: 1180, height: 800 })
    await at.evaluate((element) => element.scrollIntoView({ block: 'start' }))
    await examine(page, name)
    await photograph(page, `ai-${name}`)
  }

  await openSettings(page, 'AI access')
  await picture('empty', page.getByText('Open Privacy'))
  await page.getByRole('textbox', { name: 'Token name' }).fill('Harbour helper')
  await button(page, 'Create').click()
  await picture('reveal', settingRow(page, 'aiAccess.create'))
  await button(page, 'Done').click()

  const groupId = service.createGroup(self.id, ids.slice(0, 2), 'Thursday crew').id
  service.createCommunity(self.id)
  const tool = await newTool(service, await connectAs(service, self), {
    name: 'M'.repeat(32),
    caps: 63,
    expiry: 'week',
  })
  for (const name of ['list_friends', 'list_friends', 'get_my_schedule']) await tool.call(name)
  await tool.call('send_dm', { to: NAMES[1], body: 'مرحبا' })
  await tool.configure({ askFirst: true, recipients: ids.slice(0, 2), places: [{ kind: 'group', groupId }] })
  await tool.call('send_dm', { to: 'Ilvo', body: 'We sail at six.\nBring the charts, and something warm.' })
  await tool.call('send_dm', { to: 'Ilvo', body: 'هل ما زلنا على موعدنا يوم الخميس؟ '.repeat(8) })
  await picture('drafts', page.getByText('Open Privacy'))
  await button(page, `Show permissions for ${'M'.repeat(32)}`).click()
  await picture('permissions', settingRow(page, 'aiAccess.tokens'))
  await picture('scope', page.getByText('Who it may message'))
  await picture('reach', settingRow(page, 'aiAccess.create'))

  const decided = { requestedAt: 1, decidedAt: Date.now() - 3_600_000 }
  const states = ['pending', 'allowed', 'off', 'declined', 'allowed']
  const permissions = ids.map((fromUserId, at) => ({ fromUserId, state: states[at] ?? '', held: 2, ...decided }))
  service.faults.rewrite({ type: 'ai-permissions' }, (frame) => ({ ...frame, permissions }))
  await openSettings(page, 'Privacy')
  await page.getByRole('checkbox', { name: 'Let any friend’s AI message me' }).click()
  await page.getByRole('button', { name: /^4 friends/ }).click()
  await picture('privacy', settingRow(page, 'privacy.lastSeen'))
  await page.getByRole('button', { name: /^Allow AI messages from/ }).click()
  await picture('declined', settingRow(page, 'privacy.aiPeople'))

  await button(page, 'Close settings').click()
  service.post(ids[0] ?? '', self.id, 'Any news?')
  await conversationRow(page, 'Ilvo').click()
  await picture('cards', page.getByRole('region', { name: 'AI messages from Ilvo' }))
  expect(barriers).toEqual([])
}, 240_000)
