/*
 * Walks the roles pane through three sections of its gallery and hands the page to visit at each
 * scene, so the caller decides what happens there. visit is awaited before the next click, which
 * keeps a scene still meanwhile. Scenes within a section build on each other, so their order
 * matters.
 */
import type { Page } from 'playwright'
import { openKit } from '../../support/index.ts'

/**
 * A string matches any part of a button's name, whatever its case; a caller that needs the whole
 * name passes an anchored pattern such as /^Save$/.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** Goes through the roles pane and its dialogs, and stops at each scene. */
export async function walkRoles(visit: (page: Page, scene: string) => Promise<void>) {
  const open = await openKit('roles')
  const page = await open('member')
  await page.getByRole('button', { name: 'Delete role' }).waitFor()
  await visit(page, 'pane')
  await page.getByRole('checkbox', { name: 'Manage roles' }).click()
  await press(page, /^Save$/)
  await visit(page, 'self-loss')
  await press(page, 'Manage members…')
  await page.getByRole('checkbox', { name: 'Bea' }).click()
  // The gallery's server doesn't answer this change, so the scene to wait for is the failed one.
  await page.getByText('Couldn’t add', { exact: true }).waitFor()
  await visit(page, 'members')
  await press(page, 'Done')
  await press(page, 'Edit bridge for Crew')
  await page.getByRole('combobox', { name: 'Role' }).selectOption('everyone')
  await page.getByRole('radiogroup', { name: 'Send messages' }).getByRole('radio', { name: 'Deny' }).click()
  await visit(page, 'overrides')

  const empty = await open('empty')
  await press(empty, 'New role')
  await visit(empty, 'new')

  const awkward = await open('awkward')
  await press(awkward, 'Rose')
  await press(awkward, 'Delete role')
  await press(awkward, /^W{64} Adds/)
  await visit(awkward, 'awkward')
  await press(awkward, 'Manage members…')
  await visit(awkward, 'awkward-members')
  await press(awkward, 'Done')
  await press(awkward, /^Edit /)
  await visit(awkward, 'awkward-overrides')
}
