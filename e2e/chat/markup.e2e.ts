// What of a drawn message takes the real clipboard, the real shell and the real worker.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { barriersOn } from '../support/accessibility.ts'
import {
  atHome,
  composer,
  conversationRow,
  expect,
  expectDraft,
  fillComposer,
  messagesOnScreen,
  newFriendOf,
} from '../support/index.ts'

async function receive(...bodies: string[]) {
  const { service, self, client, page } = await atHome('Ada')
  const bea = newFriendOf(service, self, 'Bea')
  for (const body of bodies) service.post(bea.id, self.id, body)
  await conversationRow(page, 'Bea').click()
  return { client, page }
}

/** Selects the only message, and copies it into the composer. */
async function expectCopy(page: Page, words: string) {
  await messagesOnScreen(page).click({ position: { x: 5, y: 10 } })
  await messagesOnScreen(page).selectText()
  await page.keyboard.press('Control+C')
  await fillComposer(page, '')
  await composer(page).press('Control+V')
  await expectDraft(page, words)
}

test('a spoiler copies as "[spoiler]" until it is revealed', async () => {
  const { page } = await receive('It was ||the butler|| after all')
  await expectCopy(page, 'It was [spoiler] after all')
  await page.getByRole('button', { name: 'Spoiler, click to reveal' }).click()
  await expectCopy(page, 'It was the butler after all')
})

test('large emoji copy as one line, also while they move', async () => {
  const { page } = await receive('🎉👋🏽🇳🇱')
  await messagesOnScreen(page).hover({ position: { x: 20, y: 20 } }) // which keeps the first one moving
  await expect(page.locator('.md-content svg').first()).toBeVisible()
  await expectCopy(page, '🎉👋🏽🇳🇱')
})

test('a deceptive link warns and opens outside; scripts and raw HTML do nothing', async () => {
  const { client, page } = await receive(
    '[bank.example](https://evil.example/) [press](javascript:window.close()) <img src=x onerror=window.close()>',
  )
  await expect(messagesOnScreen(page)).toHaveText(
    'bank.example (⚠ goes to evil.example) press <img src=x onerror=window.close()>',
  )
  await messagesOnScreen(page).getByRole('link').click()
  await expect.poll(() => client.desk.record()).toMatchObject({ opened: ['https://evil.example/'], windows: [{}] })
})

test('a body that is dear to parse arrives with its markup', async () => {
  const { page } = await receive(`__Tides__ &amp; ||times||\n\`\`\`js\n${'a(1);'.repeat(120)}\n\`\`\``)
  await expect(page.locator('.md-content u')).toHaveText('Tides')
  await expect(messagesOnScreen(page)).toContainText('Tides & ')
  await expect(page.locator('.hljs-number')).toHaveCount(120)
  expect(await barriersOn(page)).toEqual([])
})
