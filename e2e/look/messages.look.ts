/*
 * Photographs message rows from the kit page, each section in its listed layouts, then opens the
 * first section again for the popups. setLayout changes an attribute on the open page, so one page
 * serves all layouts of a section. press finds a row by its text, and its steps share a page, so
 * their order matters.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

const setLayout = (page: Page, layout: string) =>
  page.locator(':root').evaluate((root, layout) => root.setAttribute('data-chat-layout', layout), layout)

async function press(page: Page, words: string, button: string) {
  const row = page.getByRole('article').filter({ hasText: words })
  await row.hover()
  await row.getByRole('button', { name: button }).last().click()
}

test('every kind of row, in every layout, and its popups', async () => {
  const open = await openKit('messages')
  for (const [section, layouts] of [
    ['kinds', ['default', 'sides', 'cards', 'compact']],
    ['awkward', ['default', 'sides']],
  ] as const) {
    const page = await open(section)
    for (const layout of layouts) {
      await setLayout(page, layout)
      await photograph(page, `messages-${section}-${layout}`)
    }
  }

  const page = await open('kinds')
  await press(page, 'Bring the bunting', 'More actions')
  await photograph(page, 'messages-menu')
  await page.keyboard.press('Escape')
  await press(page, 'Crane is booked', 'More actions')
  await page.getByRole('menuitem', { name: 'Ban from community' }).click()
  await photograph(page, 'messages-ban')
  await page.getByRole('button', { name: 'Ban', exact: true }).click()
  // Nothing closes the edit before the next press, so the last picture is taken with both actions
  // done.
  await press(page, 'That’s a relief', 'More actions')
  await page.getByRole('menuitem', { name: 'Edit message' }).click()
  await press(page, 'all twelve', 'Add reaction')
  await photograph(page, 'messages-strip')
})
