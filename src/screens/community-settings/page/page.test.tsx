/*
 * Tests the whole settings page on a community called Yard, from the rights a member holds to the
 * frames that are sent. `change` alters the record or the rights under the open page, and
 * `takeSent` returns the frames sent so far, so a save and its answer can be checked apart. The
 * search index is also checked against the rows that the panes really render.
 */
import { fireEvent, screen, within } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { everyoneRole, memberOf, roleOf } from '../../../../shared/communities/test-records.ts'
import { ALL_PERMS, PERM } from '../../../../shared/permissions.ts'
import { allowed, openYard } from '../../community/test-community.tsx'
import { CommunitySettingsPage } from './CommunitySettingsPage.tsx'
import { COMMUNITY_SETTINGS_INDEX } from './entries/index.ts'
import { PANES } from './panes.ts'
import { COMMUNITY_TABS } from './tabs.ts'

// The panes are loaded on demand. Loading them beforehand lets the tests query a pane right after
// rendering, and the hook gets up to a minute for it.
beforeAll(() => Promise.all(Object.values(PANES).map((pane) => pane.preload())), 60_000)

/**
 * Being the owner takes the id as well as the rights: `ownerId` must equal the `selfId` that
 * `open` passes to the page.
 */
const OWNER = { ownerId: 'me', ...allowed(ALL_PERMS) }
const MANAGER = allowed(PERM.MANAGE_COMMUNITY)

/**
 * `fields` is spread after the name, so a test may replace the name too.
 */
function open(fields: Parameters<typeof openYard>[1], initialTab = 'overview') {
  const onDeleted = vi.fn()
  const yard = openYard(
    ({ community }) => (
      <CommunitySettingsPage {...{ community, initialTab, onDeleted }} selfId="me" onClose={() => {}} />
    ),
    { name: 'Yard', ...fields },
  )
  return { ...yard, onDeleted }
}

/**
 * `queryAllByRole` gives an empty list when no tab is open, where `getAllByRole` would throw.
 */
const tabs = () =>
  within(screen.getByRole('navigation'))
    .queryAllByRole('button')
    .map((tab) => tab.textContent)
const heading = () => screen.getByRole('heading', { level: 2 }).textContent
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const enter = (field: HTMLElement, value: string | number) =>
  fireEvent.change(field, { target: { value: String(value) } })
const nameField = () => screen.getByRole('textbox', { name: 'Community name' })
const retention = () => screen.getByRole('combobox', { name: 'Delete channel messages after' })

// Each case gives the rights, the features switched off and the tabs expected, in order. The last
// two differ only in that invites are off, which must add the Invites tab for a manager.
test.each([
  [PERM.KICK, [], ['Bans']],
  [PERM.BAN | PERM.VIEW_AUDIT_LOG, [], ['Audit log', 'Bans']],
  [PERM.INVITE, [], ['Invites']],
  [PERM.MANAGE_COMMUNITY, [], ['Overview', 'Bots']],
  [PERM.MANAGE_COMMUNITY, ['invites'], ['Overview', 'Invites', 'Bots']],
])('the rights %i with %j switched off open %j', (mask, disabledFeatures, expected) => {
  // "constructor" is a property that plain objects inherit, so a lookup that accepted inherited
  // keys would take it for a tab. The page must open the first allowed tab instead.
  open({ ...allowed(mask), disabledFeatures }, 'constructor')
  expect(tabs()).toEqual(expected)
  expect(heading()).toBe(expected[0])
})

test('the shown tab follows the rights', () => {
  const { change } = open(OWNER, 'roles')
  change(MANAGER)
  expect(heading()).toBe('Overview')
  change(allowed(0))
  expect(screen.getByText('You don’t have permission to change anything in this community.')).toBeTruthy()
  // Without overrides the owner's rights apply again, and the page must go back to Roles, the tab
  // first asked for, rather than stay on Overview.
  change({})
  expect(heading()).toBe('Roles')
})

test('every entry has its row, and every row its entry', () => {
  // A company, its owner and all the server features that the gates ask for: with any of them
  // missing, some rows would not be rendered and the comparison would fail.
  const { roster, play } = open({ ...OWNER, kind: 'company', roles: [everyoneRole(), roleOf('crew', 1, 0)] })
  const leave = { leaveCarry: true, leavePayouts: true, leaveBuckets: true, leavePayroll: true, sickRetention: true }
  play({ connection: { features: { ...leave, workLocations: true, workLimits: true } } })
  roster(memberOf('Me'))
  for (const label of tabs()) {
    fireEvent.click(within(screen.getByRole('navigation')).getByText(label))
    const rows = [...document.querySelectorAll('[data-setting-id]')].map((row) => row.getAttribute('data-setting-id'))
    const entries = COMMUNITY_SETTINGS_INDEX.filter(({ tab }) => COMMUNITY_TABS[tab].label === label)
    // Compared as sets, since order does not matter. A row without an entry could not be found by
    // searching, and an entry without a row would lead nowhere.
    expect(new Set(rows)).toEqual(new Set(entries.map(({ id }) => id)))
  }
})

// "danger" needs the owner gate and "approve leave" a company, whereas "year" is a keyword of the
// retention entry, which a manager reaches.
test.each([
  ['danger', OWNER, true],
  ['danger', MANAGER, false],
  ['approve leave', OWNER, false],
  ['approve leave', { ...OWNER, kind: 'company' as const }, true],
  ['year', MANAGER, true],
  ['eject', MANAGER, false],
])('the search for "%s" offers only what the member reaches (%#)', (query, fields, found) => {
  open(fields)
  enter(screen.getByRole('searchbox', { name: 'Search community settings' }), query)
  expect(screen.queryByRole('list', { name: 'Matching settings' }) !== null).toBe(found)
})

test('a save sends only what changed, keeps unknown switches, and is "Saved" once the record says so', () => {
  // "polls" is not a known feature and "voice" is listed twice. The save must keep the first, send
  // the second only once and add "reactions" between them.
  const { takeSent, change } = open({ ...OWNER, disabledFeatures: ['voice', 'polls', 'voice'] })
  enter(nameField(), '  Dock ')
  fireEvent.click(screen.getByRole('checkbox', { name: 'Reactions' }))
  enter(retention(), 30)
  expect(screen.getByText('Unsaved changes: Identity, Features, Message history')).toBeTruthy()
  // The button mentions deletion because history that was kept forever is now cut to 30 days.
  press('Save and delete')

  const patches = [
    { name: 'Dock' },
    { disabledFeatures: ['polls', 'reactions', 'voice'] },
    { channelRetentionDays: 30 },
  ]
  expect(takeSent()).toEqual(patches.map((patch) => ({ type: 'community-update', communityId: 'yard', ...patch })))
  expect(screen.queryAllByText('Saved')).toEqual([])
  // Merges the three patches into one record, as the server's answer would show them. Until then
  // the page must not claim that anything is saved.
  change(Object.assign({}, ...patches))
  expect(screen.queryAllByText('Saved')).not.toEqual([])
})

test('an edit outlasts a change of another field, and discarding an unanswered save is not "Saved"', () => {
  const { change } = open(MANAGER)
  // A blank name stands for the present one, so it is not a change to save.
  enter(nameField(), '  ')
  expect(screen.queryByText(/^Unsaved/)).toBeNull()
  enter(nameField(), 'Dock')
  // Only the period changed in the record, so only that field follows it. The typed name stays,
  // and the period is disabled because a manager is not the owner.
  change({ channelRetentionDays: 14 })
  expect(nameField()).toHaveProperty('value', 'Dock')
  expect(retention()).toHaveProperty('value', '14')
  expect(retention()).toHaveProperty('disabled', true)
  press('Save')
  // The record still says Yard, so discarding restores that name, and the save that was taken back
  // must not leave "Saved" behind.
  press('Discard')
  expect(nameField()).toHaveProperty('value', 'Yard')
  expect(screen.queryAllByText('Saved')).toEqual([])
})

// Only 7 is both above 0 and below the present 30, so only it shortens the history. 90 is longer
// and 0 keeps messages forever.
test.each([
  [7, 'Save and delete'],
  [90, 'Save'],
  [0, 'Save'],
])('going from 30 days to %i offers "%s"', (days, label) => {
  const { takeSent } = open({ ...OWNER, channelRetentionDays: 30 })
  enter(retention(), days)
  press(label)
  expect(takeSent()).toMatchObject([{ channelRetentionDays: days }])
})

test('deleting takes the exact name', () => {
  const { takeSent, onDeleted } = open(OWNER)
  const typed = () => screen.getByRole('textbox', { name: 'Type Yard to confirm deletion' })
  press('Delete community')
  enter(typed(), 'yard')
  // The opener is gone by now, so this presses the button of the confirmation, which has the same
  // text. It is disabled, since "yard" is not "Yard".
  press('Delete community')
  press('Cancel')
  expect(takeSent()).toEqual([])
  expect(screen.getByRole('button', { name: 'Delete community' })).toBe(document.activeElement)

  press('Delete community')
  // The outer spaces are ignored, so this counts as the exact name and the delete frame goes out.
  enter(typed(), ' Yard ')
  press('Delete community')
  expect(takeSent()).toEqual([{ type: 'community-delete', communityId: 'yard' }])
  expect(onDeleted).toHaveBeenCalledOnce()
})
