import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import { button, expect, manageMember } from '../support/index.ts'
import { mirelAtTheYard } from '../support/yard.ts'

test('no barriers in a community’s sidebar, channel and member list', async () => {
  const { barriers, examine } = audit()
  const { page } = await mirelAtTheYard()
  await button(page, 'Create text channel').click()
  await examine(page, 'community')

  await manageMember(page, 'Hanne')
  await examine(page, 'member menu')
  await page.getByRole('menuitem', { name: 'Manage roles' }).click()
  await examine(page, 'member roles')

  await button(page, 'Community options').click()
  await page.getByRole('menuitem', { name: 'Leave community' }).click()
  await examine(page, 'leaving')
  expect(barriers).toEqual([])
})
