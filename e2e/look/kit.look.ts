import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

test("every section of the UI kit's gallery", async () => {
  const open = await openKit()
  const links = (await open()).getByRole('navigation', { name: 'Sections' }).getByRole('link')
  await links.first().waitFor()

  for (const section of await links.allTextContents()) {
    const page = await open(section)
    await page.locator(`[data-section="${section}"]`).waitFor({ state: 'attached' })
    await photograph(page, `kit-${section}`)
    await page.close()
  }
})
