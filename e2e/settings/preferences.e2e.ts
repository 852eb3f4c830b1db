import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  atHome,
  button,
  type Client,
  conversationRow,
  expect,
  goToAnotherProgram,
  mainWindow,
  newFriendOf,
  openSettings,
  startService,
  startSignedIn,
} from '../support/index.ts'
import { INSTALLED } from '../support/updates.ts'

const box = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true })

const TRAY = 'Keep running in the tray when I close the window'
const LOGIN_ITEM = 'Start Palvorin when I sign in to Windows'

const countNotes = ({ page }: Client) =>
  page.evaluate(() => {
    const played = { notes: 0 }
    const { start } = OscillatorNode.prototype
    OscillatorNode.prototype.start = function (when) {
      played.notes++
      start.call(this, when)
    }
    Object.assign(window, { played })
  })

test('switches act at once and after a restart; keybinds are stored', async () => {
  const service = await startService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  const client = await startSignedIn(service, ada, INSTALLED)
  const desk = () => client.desk.record()

  await openSettings(client.page)
  await expect(box(client.page, LOGIN_ITEM)).toBeChecked()
  for (const name of [TRAY, LOGIN_ITEM, 'Stay responsive while minimized']) await box(client.page, name).click()
  await button(client.page, 'Notifications').click()
  await box(client.page, 'Hide message content in notifications').check()
  // Not every sound is on at first, so the first press turns all on.
  await button(client.page, 'Turn sound on or off for every event').click()
  await expect(box(client.page, 'Friend comes online: sound')).toBeChecked()
  await button(client.page, 'Turn sound on or off for every event').click()
  await button(client.page, 'Keybinds').click()
  await button(client.page, 'Leave call: not set').click()
  await client.page.keyboard.press('Control+F8')
  await button(client.page, 'Push to mute: not set').click()
  await client.page.keyboard.press('Space')
  await expect(button(client.page, 'Push to mute: Space')).toBeFocused()

  async function expectTheChoicesToHold(secret: string) {
    await expect.poll(async () => (await desk()).loginItem).toBeNull()
    await expect.poll(() => mainWindow(client)).toMatchObject({ throttled: true })
    await countNotes(client)
    await goToAnotherProgram(client)
    service.post(bea.id, ada.id, secret)
    await expect.poll(async () => (await desk()).notifications).toHaveLength(1)
    expect(JSON.stringify((await desk()).notifications)).not.toContain(secret)
    expect(await client.page.evaluate('played.notes')).toBe(0)
  }
  await expectTheChoicesToHold('The key is under the mat')

  const page = await client.restart()
  await expect(conversationRow(page, 'Bea')).toBeVisible()
  await expectTheChoicesToHold('The code is 4711')
  await openSettings(page, 'Keybinds')
  for (const name of ['Leave call: Ctrl + F8', 'Push to mute: Space', 'Toggle mute: not set'])
    await expect(button(page, name)).toBeVisible()

  await button(page, 'Notifications').click()
  await box(page, 'Direct messages: sound').check()
  service.post(bea.id, ada.id, 'Hear this')
  await expect.poll(() => page.evaluate('played.notes')).toBeGreaterThan(0)

  await Promise.all([client.program.exited, client.desk.closeWindow().catch(() => {})])
})

test('crash reports leave only when the person sends them', async () => {
  const { service, page } = await atHome('Ada')
  await page.evaluate(() => palvorin.diagnostics.reportError({ kind: 'renderer-error', message: 'A test fault' }))
  await expect.poll(() => page.evaluate(async () => (await palvorin.diagnostics.getState()).reports.length)).toBe(1)
  await page.reload()
  const settings = await openSettings(page, 'Diagnostics')
  await expect(box(page, 'Automatically send crash reports')).not.toBeChecked()
  await expect(settings).toContainText('1 report ready to send.')
  expect(service.crashReports()).toEqual([])

  const send = settings.getByRole('button', { name: 'Send now' })
  const heal = service.faults.refuseHttp('/crash', 503)
  await send.click()
  await expect(settings).toContainText('The report is kept')
  heal()
  await send.click()
  await expect(settings).toContainText('Report sent — thank you!')
  await expect(send).toBeDisabled()
  expect(service.crashReports()).toHaveLength(1)
})
