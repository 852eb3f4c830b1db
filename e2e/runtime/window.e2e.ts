import { beforeAll, test } from 'vitest'
import { type Client, expect, mainWindow } from '../support/index.ts'
import { expectNote, invoke, notes, startFixture } from './fixture.ts'

let client: Client
beforeAll(async () => {
  client = await startFixture({ colorScheme: 'dark' })
})

test('the page has the size and the colour scheme of its window', async () => {
  const seen = () =>
    client.page.evaluate(() => [innerWidth, innerHeight, matchMedia('(prefers-color-scheme: dark)').matches])
  expect(await seen()).toEqual([900, 600, true])
  await client.desk.resizeWindow(820, 540)
  await client.desk.setColorScheme('light')
  await expect.poll(seen).toEqual([820, 540, false])
})

test('the program is asked before the page navigates or opens a window', async () => {
  const { page } = client
  const home = page.url()
  await page.getByRole('link', { name: 'New window' }).click()
  await page.evaluate(() => open('https://away.example/script'))
  await page.getByRole('link', { name: 'Same window' }).click()
  await expectNote(client, 'refused navigation https://away.example/same')
  await page.evaluate(() => location.assign('file:///etc/hostname'))
  await expectNote(client, 'refused navigation file:///etc/hostname')

  expect(notes(client)).toContain('refused window https://away.example/new')
  expect(notes(client)).toContain('refused window https://away.example/script')
  expect(
    page
      .context()
      .pages()
      .map((page) => page.url()),
  ).toEqual([home])
})

test("the program's handler decides on permissions", async () => {
  const outcomes = await client.page.evaluate(async () => {
    const asked = [
      navigator.mediaDevices.getUserMedia({ audio: true }),
      navigator.mediaDevices.getDisplayMedia(),
      navigator.clipboard.readText(),
      new Promise((found, failed) => navigator.geolocation.getCurrentPosition(found, failed)),
    ]
    return [...(await Promise.allSettled(asked)).map(({ status }) => status), await Notification.requestPermission()]
  })
  expect(outcomes).toEqual(['fulfilled', 'rejected', 'rejected', 'rejected', 'denied'])
})

test('a right-click reaches the program, whose edit commands use the clipboard', async () => {
  const field = client.page.getByLabel('Words')
  await client.desk.setClipboard('pasted words')
  await field.click({ button: 'right' })
  await expect(field).toHaveValue('pasted words')

  await field.fill('cut words')
  await field.selectText()
  await field.click({ button: 'right', position: { x: 10, y: 8 } })
  await expect(field).toHaveValue('')
  expect((await client.desk.record()).clipboard.text).toBe('cut words')
})

test('a notification is clicked, a dialog answered and the screen locked', async () => {
  await invoke(client, 'notify', 'First')
  await invoke(client, 'notify', 'Second')
  await client.desk.clickNotification('First')
  await expectNote(client, 'clicked First')
  expect((await client.desk.record()).notifications).toMatchObject([{ title: 'Second' }])

  const answer = invoke(client, 'ask')
  await expect.poll(async () => (await client.desk.record()).dialogs).toMatchObject([{ message: 'Again?' }])
  await client.desk.answerDialog('Yes')
  expect(await answer).toBe(1)

  await client.desk.lockScreen()
  await expectNote(client, 'screen locked')
})

test('a window whose closing is refused lives on, hidden and without the focus', async () => {
  expect(await client.desk.closeWindow()).toBe(false)
  expect(await mainWindow(client)).toMatchObject({ visible: false, focused: false })
  await expect.poll(() => client.page.evaluate(() => document.hasFocus())).toBe(false)

  await client.desk.focusWindow()
  expect(await mainWindow(client)).toMatchObject({ visible: true, focused: true, loads: 1 })
})

test('a crashed page is reported, and has its bridge again after the reload', async () => {
  for (const crashes of [1, 2]) {
    await client.desk.crashPage()
    await client.attach()
    expect(await invoke(client, 'echo', crashes)).toBe(crashes)
    expect(notes(client).filter((note) => note === 'gone crashed')).toHaveLength(crashes)
  }
  await client.page.evaluate(() => console.warn('back', 2))
  await expectNote(client, 'console warning back 2')
})

test('a hanging page is reported, and so is its return', async () => {
  const hanging = await startFixture({ hangAfterMs: 200 })
  await hanging.desk.hangPage(1000)
  await expect.poll(() => notes(hanging).slice(-2)).toEqual(['unresponsive', 'responsive'])
})
