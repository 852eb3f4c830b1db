/*
 * Photographs the sections of the UI kit's gallery one by one, then the settings section once more
 * in compact density.
 */
import { test } from 'vitest'
import { kitSections, openKit, photograph } from '../support/index.ts'

test("every section of the UI kit's gallery", async () => {
  for await (const { section, page } of kitSections(await openKit())) {
    await photograph(page, `kit-${section}`)
    if (!['controls', 'identity', 'menus'].includes(section)) continue
    await page.emulateMedia({ forcedColors: 'active' })
    await photograph(page, `kit-${section}-forced-colours`)
  }
})

test('settings in the compact density', async () => {
  const page = await (await openKit())('settings')
  // Sets the same root attribute that the gallery itself fills from density=compact in its
  // address.
  await page.locator(':root').evaluate((root) => root.setAttribute('data-density', 'compact'))
  await photograph(page, 'kit-settings-compact')
})
