import { test } from 'vitest'
import { walkRoles } from '../look/roles/scenes.ts'
import { audit } from '../support/accessibility.ts'
import { expect } from '../support/index.ts'

test('the roles pane and its dialogs have no barriers', async () => {
  const { barriers, examine } = audit()
  await walkRoles(examine)
  expect(barriers).toEqual([])
})
