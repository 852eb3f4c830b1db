import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

test('the inbox, a decision, a member’s day and their approved leave', async () => {
  const open = await openKit('approver')
  for (const scene of ['plain', 'awkward']) {
    const page = await open(scene)
    await page
      .getByRole('button', { name: /^Undo / })
      .first()
      .click()
    await photograph(page, `approver-${scene}`)
  }
})
