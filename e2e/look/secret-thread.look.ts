import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

test('a secret thread and a friend’s safety number, in their states', async () => {
  const open = await openKit('secret-thread')
  for (const section of ['talk', 'changed', 'tampered', 'empty']) {
    const page = await open(section)
    await page.getByText(/^Safety number/).waitFor()
    await photograph(page, `secret-thread-${section}`)
    if (section !== 'talk') continue
    await page.getByRole('button', { name: 'Verify in person…' }).click()
    await photograph(page, 'secret-thread-verify')
  }
})
