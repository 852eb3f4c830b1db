/*
 * Checks the rules of the role editor against a played server: what is sent, when a save counts as
 * done, and what happens when others change the same role. `openPane` sets up the viewer and
 * returns the ways to play echoes, read the writes and cut the connection. Time is faked, so waits
 * and time-outs are stepped through with `pass`.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { everyoneRole } from '../../../../shared/communities/test-records.ts'
import type { CommunityRecord, RoleRecord } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { ECHO_WAIT_MS } from '../../../domains/communities/index.ts'
import { CREW, GUESTS, MEMBERS, YARD, YardRoles } from './test-yard.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * `act` lets React finish the updates that the timers set off before the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
// Asking for hidden elements too skips the slow check of each one's styles.
const byRole = (role: string, name: string | RegExp) => screen.getByRole(role, { name, hidden: true })
const button = (name: string | RegExp) => byRole('button', name)
const press = (name: string | RegExp) => fireEvent.click(button(name))
/**
 * Matches the start of the name only, because the chips on a row, such as "can’t grant", are part
 * of its label.
 */
const box = (name: string) => byRole('checkbox', new RegExp(`^${name}`))
const flip = (name: string) => fireEvent.click(box(name))
const nameField = () => byRole('textbox', 'Role name')
const typeName = (value: string) => fireEvent.change(nameField(), { target: { value } })
const says = (text: string | RegExp) => screen.queryAllByText(text).length > 0
const ladder = () =>
  within(screen.getByRole('group', { name: 'Roles' }))
    .getAllByRole('button')
    .map((row) => row.textContent.split(' ')[0])

/** Opens on Crew, the highest role below my own. */
function openPane(community: CommunityRecord = YARD) {
  const { wrapper, hear, takeSent, play } = playDomains()
  hear({ type: 'community-list', communities: [community] })
  const { unmount } = render(<YardRoles />, { wrapper })
  hear({ type: 'community-roster', communityId: 'yard', members: MEMBERS })
  return {
    hear,
    unmount,
    takeSent,
    // Leaves out requests for data. Reading also empties the list, so each call gives only what
    // was sent since the last one.
    writes: () => takeSent().filter(({ type }) => !type.endsWith('-req')),
    // Plays the server's answer to a change. The same message stands for a change made by someone
    // else, so the editor has to tell the two apart by their content.
    echo: (...roles: RoleRecord[]) =>
      hear(...roles.map((role) => ({ type: 'community-role-upsert', communityId: 'yard', role }) as const)),
    setOnline: (authed: boolean) => play({ connection: { authed } }),
  }
}

const crewUpdate = (patch: object) => ({ type: 'community-role-update', communityId: 'yard', roleId: 'crew', ...patch })

describe('saving a role', () => {
  test('only the changed field is sent, and "Saved" waits for its own echo', () => {
    const { writes, echo } = openPane()
    // The spaces around the name are there to be trimmed before it is sent.
    typeName(' Deck ')
    press('Save')
    expect(writes()).toEqual([crewUpdate({ name: 'Deck' })])
    // This change has a new colour but still the old name, so it can't be the answer to the
    // rename. "Saved" has to wait for the next one.
    echo({ ...CREW, color: 'rose' })
    expect([says('Saving…'), says('Saved')]).toEqual([true, false])
    echo({ ...CREW, color: 'rose', name: 'Deck' })
    expect([says('Saving…'), says('Saved')]).toEqual([false, true])
  })

  test('an unanswered save is listed as unsaved again', () => {
    openPane()
    flip('Kick members')
    press('Save')
    // Once the wait is over without an echo, the change counts as unsaved again, and the bar names
    // the section it belongs to.
    pass(ECHO_WAIT_MS)
    expect([says('Unsaved changes: Moderation'), says('Saved')]).toEqual([true, false])
  })

  test('the echo of the first of two saves leaves the second in place', () => {
    const { echo } = openPane()
    for (const right of ['Kick members', 'Manage messages']) {
      flip(right)
      press('Save')
    }
    // Answers only the first save. The second right must stay ticked, and the bar may say neither
    // "Saved" nor "Unsaved changes", since one save is still open.
    echo({ ...CREW, permissions: CREW.permissions | PERM.KICK })
    expect(box('Manage messages')).toHaveProperty('checked', true)
    expect([says('Saved'), says(/Unsaved changes/)]).toEqual([false, false])
    echo({ ...CREW, permissions: CREW.permissions | PERM.KICK | PERM.MANAGE_MESSAGES })
    expect(says('Saved')).toBe(true)
  })

  test('one change can answer two saves of different fields', () => {
    const { echo } = openPane()
    typeName('Deck')
    press('Save')
    flip('Kick members')
    press('Save')
    // The server may fold both saves into one message; each then finds its own field in it.
    echo({ ...CREW, name: 'Deck', permissions: CREW.permissions | PERM.KICK })
    expect([says('Saving…'), says('Saved')]).toEqual([false, true])
  })

  test('a role changed elsewhere during an edit keeps both changes, and says so', () => {
    const { writes, echo } = openPane()
    flip('Kick members')
    // The others rename the role and take INVITE away. The untouched name follows theirs, while
    // the flipped right stays.
    echo({ ...CREW, name: 'Hands', permissions: PERM.MANAGE_ROLES })
    expect(nameField()).toHaveProperty('value', 'Hands')
    expect(says(/Someone else changed this role/)).toBe(true)

    typeName('Deck')
    echo({ ...CREW, name: 'Riggers', permissions: PERM.MANAGE_ROLES })
    // After both sides have renamed the role, the heading shows the saved name and the field keeps
    // the draft.
    expect(screen.getByRole('heading', { name: 'Riggers' })).toBeTruthy()
    press('Save')
    // Only the flipped bit is put on top of the others' permissions. INVITE, which they removed,
    // doesn't come back with the save.
    expect(writes()).toEqual([crewUpdate({ name: 'Deck', permissions: PERM.MANAGE_ROLES | PERM.KICK })])
  })

  test('taking away one’s own "Manage roles" needs a second, late press on the same draft', () => {
    const { writes } = openPane()
    flip('Manage roles')
    press('Save')
    expect(says(/You won’t be able to change roles from here afterwards/)).toBe(true)
    pass(600)
    // Flipping a right there and back leaves the draft as it was, but it still calls off the
    // confirmation: the button is "Save" again and the wait starts over.
    flip('Kick members')
    flip('Kick members')
    press('Save')
    pass(300)
    // Comes 300 ms after the new warning and must be ignored, so that a double press can't
    // confirm. The same press is taken at 600 ms.
    press('Save anyway')
    expect(writes()).toEqual([])
    pass(300)
    press('Save anyway')
    expect(writes()).toEqual([crewUpdate({ permissions: PERM.INVITE })])
  })

  test('a save made offline waits without being called lost', () => {
    const { writes, setOnline } = openPane()
    setOnline(false)
    flip('Kick members')
    press('Save')
    // Ten times the usual wait passes. The write has been handed over, but without a connection no
    // time-out may call it lost.
    pass(10 * ECHO_WAIT_MS)
    expect([writes(), says('Saving…')]).toEqual([[crewUpdate({ permissions: CREW.permissions | PERM.KICK })], true])
  })

  test('@everyone keeps VIEW, and warns of a power that every member would get', () => {
    const { writes } = openPane({ ...YARD, roles: [everyoneRole(PERM.POST), ...YARD.roles.slice(1)] })
    press(/^@everyone/)
    expect(says(/Unsaved changes/)).toBe(false)
    flip('Kick members')
    expect(says(/including anyone who joins later/)).toBe(true)
    press('Save')
    expect(writes()).toMatchObject([{ roleId: 'everyone', permissions: PERM.VIEW | PERM.POST | PERM.KICK }])
  })

  test('leaving unsaved changes asks first', () => {
    openPane()
    typeName('Deck')
    press(/^Guests/)
    press('Keep editing')
    expect(nameField()).toHaveProperty('value', 'Deck')
    // "Keep editing" has dropped the planned switch, so Guests has to be pressed again to bring
    // the question back.
    press(/^Guests/)
    press('Discard and open Guests')
    expect(nameField()).toHaveProperty('value', 'Guests')
  })
})

describe('creating and deleting', () => {
  test('a role created offline stays on "Creating…", is asked for once, and opens even when it comes late', () => {
    const { writes, echo, setOnline } = openPane()
    setOnline(false)
    press('New role')
    expect(document.activeElement).toBe(nameField())
    typeName('Ship  guests ')
    press('Create role')
    pass(10 * ECHO_WAIT_MS)
    // The second press must not queue another role. The check after the reconnect expects exactly
    // one message.
    press('Create role')
    expect([writes(), says('Creating…')]).toEqual([[], true])

    setOnline(true)
    // Spaces at the ends are trimmed, but the two in the middle are sent as typed.
    expect(writes()).toMatchObject([{ type: 'community-role-create', name: 'Ship  guests' }])
    pass(ECHO_WAIT_MS)
    expect([says('Creating…'), says('Create role')]).toEqual([false, true])
    // The echo comes after the wait has run out, and with a single space in the name. It must
    // still be known as the role that was asked for, and be opened. Rank 0.5 puts it below the
    // other four, hence 5th of 5.
    echo({ ...GUESTS, id: 'second', name: 'Ship guests', rank: 0.5 })
    expect(says(/^0 members · 5th of 5$/)).toBe(true)
  })

  test('a role that is discarded while it waits for the connection is never created', () => {
    const { writes, setOnline } = openPane()
    setOnline(false)
    press('New role')
    typeName('Cooks')
    press('Create role')
    // The request is still waiting for the connection, so discarding it has to take it out of the
    // queue.
    press('Discard')
    setOnline(true)
    expect(writes()).toEqual([])
  })

  test('deleting asks first, and moves on to the next role', () => {
    const { writes } = openPane()
    press('Delete role')
    // The focus starts on "Cancel", so pressing Enter by habit doesn't delete anything.
    expect(document.activeElement).toBe(button('Cancel'))
    // The count of members is found through the description of the button, which shows that the
    // question is tied to it.
    fireEvent.click(screen.getByRole('button', { name: 'Delete', description: /Crew ?\? 2 members lose it\.$/ }))
    expect(writes()).toMatchObject([{ type: 'community-role-delete', roleId: 'crew' }])
    // The next role is open by now, and its heading takes the focus in place of the button that
    // has gone.
    expect(document.activeElement).toBe(screen.getByRole('heading', { name: 'Guests' }))
  })
})

describe('authority', () => {
  test('a role of one’s own rank can only be read, and a lower one only given what one holds', () => {
    openPane()
    // Both rights belong to the same editable role; Ban is locked only because the viewer doesn't
    // hold it.
    expect([box('Kick members'), box('Ban members')].map((input) => input.matches(':disabled'))).toEqual([false, true])
    flip('Only what I can change')
    expect(screen.queryByRole('checkbox', { name: /^Ban members/ })).toBeNull()

    press(/^Bosun/)
    expect(screen.getAllByRole('checkbox').filter((input) => !input.matches(':disabled'))).toEqual([])
    expect(nameField()).toHaveProperty('disabled', true)
    expect(screen.queryByRole('button', { name: /Delete role|Move up/ })).toBeNull()
  })

  test('an edit is dropped when the role rises out of reach', () => {
    const { echo } = openPane()
    typeName('Deck')
    // Rank 9 lifts Crew above the viewer, so the draft could no longer be saved, and the field
    // goes back to the stored name.
    echo({ ...CREW, rank: 9 })
    expect(nameField()).toHaveProperty('value', 'Crew')
  })

  test('moves show at once and survive their own echoes, but not someone else’s order', () => {
    // As owner the viewer may move any of these roles, so the limit of their own rank doesn't get
    // in the way.
    const { writes, echo } = openPane({ ...YARD, ownerId: 'me' })
    const moveUp = () => fireEvent.keyDown(button(/^Guests/), { key: 'ArrowUp', altKey: true })
    moveUp()
    moveUp()
    expect(writes().at(-1)).toMatchObject({ orderedRoleIds: ['captain', 'guests', 'bosun', 'crew'] })
    expect(says('Guests moved to position 2 of 5.')).toBe(true)
    // Confirms only the first of the two moves, with Guests just above Crew. The list must keep
    // showing the second move instead of jumping back.
    echo({ ...GUESTS, rank: 2 }, { ...CREW, rank: 1 })
    expect(ladder()).toEqual(['Captain', 'Guests', 'Bosun', 'Crew'])
    // No move of the viewer explains this rank. Their own order is given up, and the list follows
    // the stored ranks again.
    echo({ ...CREW, rank: 9 })
    expect(ladder()).toEqual(['Crew', 'Captain', 'Bosun', 'Guests'])
  })

  test('a role can’t be moved past one’s own', () => {
    const { writes } = openPane()
    // Crew is already the highest role below the viewer's own, so the press gives a spoken reason
    // and sends nothing.
    press('Move up')
    expect([writes(), says('Crew is already at the top of the roles you can move.')]).toEqual([[], true])
  })
})

describe('channel access', () => {
  const overridesOf = (allow: number, deny: number) => ({
    channelId: 'bridge',
    overrides: [{ roleId: 'crew', allow, deny }],
  })
  const choose = (right: string, name: string) =>
    fireEvent.click(within(screen.getByRole('radiogroup', { name: right })).getByRole('radio', { name }))

  // Crew starts with VIEW allowed on this channel and nothing denied, and the dialog for the
  // channel is open.
  function openBridge() {
    const pane = openPane()
    pane.hear({ type: 'community-overrides', communityId: 'yard', channels: [overridesOf(PERM.VIEW, 0)] })
    press('Edit bridge for Crew')
    return pane
  }

  test('an unanswered read says so until it is asked again', () => {
    openPane()
    pass(10_000)
    expect(says('Couldn’t load this community’s channel overrides.')).toBe(true)
    press('Try again')
    expect([says(/Couldn’t load/), says('Loading channels…')]).toEqual([false, true])
  })

  test('a save goes out on top of what others changed', () => {
    const { hear, writes } = openBridge()
    choose('Send messages', 'Deny')
    // Someone else turns VIEW from allowed to denied while POST is being edited. The save has to
    // carry both, so `deny` is VIEW and POST together, and `allow` is empty.
    hear({ type: 'channel-overrides', ...overridesOf(0, PERM.VIEW) })
    expect(says(/Someone else changed this role’s overrides/)).toBe(true)
    press('Save')
    expect(writes()).toMatchObject([{ roleId: 'crew', allow: 0, deny: PERM.VIEW | PERM.POST }])
    expect(says('Saved')).toBe(false)
    hear({ type: 'channel-overrides', ...overridesOf(0, PERM.VIEW | PERM.POST) })
    expect(says('Saved')).toBe(true)
  })

  test('closing with unsaved changes is held, and the dialog goes with its role', () => {
    const { hear } = openBridge()
    choose('Send messages', 'Deny')
    press('Close')
    expect(says('Close with unsaved changes to Crew?')).toBe(true)
    // Pressing "Close" again doesn't force the dialog shut: it goes back to the usual bar, with
    // the changes still there.
    press('Close')
    expect(says('Unsaved changes: Send messages')).toBe(true)
    // Once the role is gone there is nothing to save the changes to, so the dialog closes without
    // asking.
    hear({ type: 'community-role-removed', communityId: 'yard', roleId: 'crew' })
    expect(screen.queryByRole('dialog')).toBeNull()
  })
})

test('an open channel dialog asks for its overrides again after a reconnect', () => {
  const { hear, takeSent, setOnline } = openPane()
  const asks = () => takeSent().filter(({ type }) => type === 'channel-overrides-req').length
  hear({ type: 'community-overrides', communityId: 'yard', channels: [] })
  press('Hide or open a channel for this role…')
  expect(asks()).toBe(1)
  setOnline(false)
  setOnline(true)
  // Reading the list empties it, so this 1 is a new request after the reconnect and not the first
  // one counted again.
  expect(asks()).toBe(1)
})
