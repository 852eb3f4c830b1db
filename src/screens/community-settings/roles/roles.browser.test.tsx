/*
 * Checks in a real browser what depends on layout, dragging and true focus: moving roles, the
 * one-column view, and a member list of thousands. Each test opens the pane at a chosen width
 * through `openPane`, plays messages from the server with `hear`, and reads what the pane sent
 * with `takeSent`.
 */
import '../../../ground/design/index.css'
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { memberOf } from '../../../../shared/communities/test-records.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { MEMBERS, YARD, YardRoles } from './test-yard.tsx'

const button = (name: string | RegExp) => page.getByRole('button', { name })
const box = (name: string) => page.getByRole('checkbox', { name })

/**
 * The width decides between one column and two: 560 gives the first, 900 the second. What was sent
 * while opening is taken off at the end, so a test sees only the messages that it caused.
 */
async function openPane(width: number, members = MEMBERS) {
  await page.viewport(width, 700)
  const domains = playDomains()
  domains.hear(
    { type: 'community-list', communities: [YARD] },
    { type: 'community-roster', communityId: 'yard', members },
  )
  render(<YardRoles />, { wrapper: domains.wrapper })
  domains.takeSent()
  return domains
}

test('a role is dragged above another, but not above one’s own', async () => {
  const { takeSent } = await openPane(900)
  // Bosun is the viewer's own rank, so this drop must send nothing. The single message expected
  // below comes from the second drag.
  await userEvent.dragAndDrop(button(/^Guests/), button(/^Bosun/))
  await userEvent.dragAndDrop(button(/^Guests/), button(/^Crew/))
  expect(takeSent()).toMatchObject([{ orderedRoleIds: ['captain', 'bosun', 'guests', 'crew'] }])
  // No element is named here: the key press reaches Guests only if the drag has left the focus on
  // it.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}')
  expect(takeSent()).toMatchObject([{ orderedRoleIds: ['captain', 'bosun', 'crew', 'guests'] }])
  await expect.element(button(/^Guests/)).toHaveFocus()
})

test('in one column the focus follows between the list and the editor', async () => {
  await openPane(560)
  await button(/^All roles/).click()
  await expect.element(button(/^Crew/)).toHaveFocus()
  await button(/^Guests/).click()
  await expect.element(button(/^All roles Guests · 4th of 4/)).toHaveFocus()
  await button(/^All roles/).click()
  await button('New role').click()
  await expect.element(page.getByRole('textbox', { name: 'Role name' })).toHaveFocus()
})

test('when the open role is deleted elsewhere, no other takes its place until it is picked', async () => {
  const { hear } = await openPane(900)
  const name = page.getByRole('textbox', { name: 'Role name' })
  await button(/^Guests/).click()
  await name.click()
  // The role goes away while its name field has the focus. The key that follows must not end up in
  // the name of another role, which is why Crew is checked for its own name at the end.
  hear({ type: 'community-role-removed', communityId: 'yard', roleId: 'guests' })
  await userEvent.keyboard('x')
  await expect.element(page.getByText('Guests was deleted. Pick a role.')).toBeVisible()
  await expect.element(name).not.toBeInTheDocument()
  await button(/^Crew/).click()
  await expect.element(name).toHaveValue('Crew')
})

test('among 5,000 members a row stays in place when it is ticked, and "Added" waits for the roster', async () => {
  const crowd = Array.from({ length: 5000 }, (_, at) => memberOf(`Sailor ${at}`))
  const { hear } = await openPane(900, [...MEMBERS, ...crowd])
  await button('Manage members…').click()
  await expect.element(box('Saskia')).toHaveFocus()
  // The accessible name of a box is the member's name followed by the reason why it is blocked.
  for (const name of ['Me that’s you', 'Owner outranks you', 'Ilvo same rank as you']) {
    await expect.element(box(name)).toBeDisabled()
  }
  // Only a small part of the 5,000 rows may be in the document at a time.
  expect(page.getByRole('listitem').elements().length).toBeLessThan(40)

  await box('Noor').click()
  await expect.element(page.getByText('Adding…')).toBeVisible()
  // Since most rows aren't in the document, the place is read from the position that the row
  // states for itself, not from its index among its siblings.
  const place = () => box('Noor').element().closest('li')?.ariaPosInSet
  const before = place()
  // The change to the roster is what turns "Adding…" into "Added"; the press alone isn't enough.
  hear({ type: 'community-member-delta', communityId: 'yard', added: [memberOf('Noor', { roleIds: ['crew'] })] })
  await expect.element(page.getByText('Added Noor.')).toBeInTheDocument()
  expect(place()).toBe(before)
})

test('the focus finds the channel picker when the button that opened a channel is gone', async () => {
  const { hear } = await openPane(900)
  const overrides = [{ roleId: 'crew', allow: PERM.VIEW, deny: 0 }]
  hear({ type: 'community-overrides', communityId: 'yard', channels: [{ channelId: 'bridge', overrides }] })
  await button('Edit bridge for Crew').click()
  // Without overrides the channel leaves the list, and its "Edit" button with it. Closing the
  // dialog then can't give the focus back to that button.
  hear({ type: 'channel-overrides', channelId: 'bridge', overrides: [] })
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Hide or open a channel for this role…')).toHaveFocus()
})
