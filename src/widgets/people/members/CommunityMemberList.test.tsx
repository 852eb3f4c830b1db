import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf, everyoneRole, memberOf, roleOf } from '../../../../shared/communities/test-records.ts'
import { HOUR_MS } from '../../../../shared/days.ts'
import type { CommunityRecord, RosterMember } from '../../../../shared/frames/index.ts'
import { ALL_PERMS, PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { CommunityMemberList } from './CommunityMemberList.tsx'
import { powersOver } from './row-facts.ts'

// Only to count: it is called once for every draw of a row.
vi.mock('./row-facts.ts', { spy: true })

beforeEach(() => {
  // The virtual list needs heights, which this document doesn't compute.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(40)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800)
})
afterEach(() => void vi.useRealTimers())

const ROLES = [everyoneRole(), roleOf('Crew', 1), roleOf('Mates', 2)]
const perms = (community: number) => ({ myPerms: { community, channels: {} } })
const AS_OWNER = { ownerId: 'me', ...perms(ALL_PERMS) }
const OWNER = memberOf('Owner')
const BEA = memberOf('Bea', { roleIds: ['Crew'] })

function List() {
  const community = useCommunitiesApi((api) => api.communities.yard)
  return community && <CommunityMemberList community={community} selfId="me" onClose={() => {}} />
}

function open(members: RosterMember[], fields: Partial<CommunityRecord> = {}) {
  const played = playDomains()
  const upsert = (changed: Partial<CommunityRecord>) =>
    played.hear({ type: 'community-upsert', community: communityOf('yard', { roles: ROLES, ...changed }) })
  upsert(fields)
  played.hear({ type: 'community-roster', communityId: 'yard', members })
  render(<List />, { wrapper: played.wrapper })
  played.takeSent()
  return { ...played, upsert }
}

const headings = () => screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)
const menus = () => screen.queryAllByRole('button', { name: /^Manage/ }).map((button) => button.title)
const press = (name: string, role = 'menuitem') => userEvent.click(screen.getByRole(role, { name }))

test('members stand once, under their highest role; without live presence nobody is offline', () => {
  const { play } = open([
    BEA,
    memberOf('Me', { roleIds: ['Crew', 'Mates'] }),
    OWNER,
    memberOf('Al', { status: 'offline', roleIds: ['Crew'] }),
  ])
  expect(headings()).toEqual(['Mates — 1', 'Crew — 1', 'Members — 1', 'Offline — 1'])
  play({ connection: { presenceLive: false } })
  expect(headings()).toEqual(['Mates — 1', 'Crew — 2', 'Members — 1'])
  expect(screen.getByRole('button', { name: 'Al. View profile' }).getAttribute('title')).toBe("View Al's profile")
})

test('a long list draws what is in view, redraws one row for a presence, and can be searched for a bot', async () => {
  const bots = [{ botId: 'tally', name: 'Tally', online: true, permissions: 0, scoped: false }]
  const { hear } = open(
    Array.from({ length: 500 }, (_, n) => memberOf(`Hand ${n}`)),
    { bots },
  )
  expect(screen.getAllByRole('button').length).toBeLessThan(40)

  vi.mocked(powersOver).mockClear()
  hear({ type: 'presence', userId: 'hand 1', status: 'away' })
  expect(vi.mocked(powersOver).mock.calls.map(([member]) => member.userId)).toEqual(['hand 1'])

  await userEvent.type(screen.getByRole('textbox', { name: 'Search members' }), ' TAL')
  expect(screen.queryByText('No members match “TAL”.')).not.toBeNull()
  expect(headings()).toEqual(['Bots — 1'])
})

test('there is no menu on equals or the owner, and the powers move with the ownership', async () => {
  const members = [OWNER, BEA, memberOf('Me', { roleIds: ['Mates'] }), memberOf('Peer', { roleIds: ['Mates'] })]
  const { upsert, takeSent } = open(members, perms(PERM.KICK))
  expect(menus()).toEqual(['Manage Bea'])

  upsert(AS_OWNER)
  expect(menus()).toEqual(['Manage your roles', 'Manage Peer', 'Manage Bea', 'Manage Owner'])
  await press('Manage Bea', 'button')
  await press('Transfer ownership')
  await press('Transfer', 'button')
  expect(takeSent()).toEqual([{ type: 'community-transfer-owner', communityId: 'yard', userId: 'bea' }])
  upsert({ ownerId: 'bea' })
  expect(menus()).toEqual([])
})

test('a timed kick steps back one face at a time, and only it sends a lockout', async () => {
  const { takeSent } = open([BEA, memberOf('Me')], AS_OWNER)
  await press('Manage Bea', 'button')
  await press('Kick for a while…')
  await press('Keep them out for 1 week')
  await press('Cancel', 'button')
  expect(document.activeElement).toBe(screen.getByRole('menuitem', { name: 'Keep them out for 1 hour' }))
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(screen.getByRole('menuitem', { name: 'Kick for a while…' }))

  await press('Kick from community')
  await press('Kick', 'button')
  await press('Manage Bea', 'button')
  await press('Kick for a while…')
  await press('Keep them out for 1 hour')
  await press('Kick', 'button')
  const kick = { type: 'community-remove-member', communityId: 'yard', userId: 'bea' }
  expect(takeSent()).toEqual([kick, { ...kick, lockoutMs: HOUR_MS }])
})

test('a ban asks first, and its question goes when the right does', async () => {
  const members = [BEA, memberOf('Me', { roleIds: ['Mates'] })]
  const { takeSent, upsert } = open(members, perms(PERM.BAN | PERM.KICK))
  await press('Manage Bea', 'button')
  await press('Ban from community')
  upsert(perms(PERM.KICK))
  expect(screen.queryByRole('alertdialog')).toBeNull()
  await userEvent.keyboard('{Escape}')

  upsert(perms(PERM.BAN))
  await press('Manage Bea', 'button')
  await press('Ban from community')
  await press('Ban', 'button')
  expect(takeSent()).toEqual([{ type: 'community-ban', communityId: 'yard', userId: 'bea' }])
})

test('a role’s tick follows the roster, and the menu stays open while its member changes section', async () => {
  const { takeSent, hear } = open([BEA, memberOf('Me')], AS_OWNER)
  await press('Manage Bea', 'button')
  await press('Manage roles')
  await press('Mates', 'menuitemcheckbox')
  await press('Crew', 'menuitemcheckbox')
  expect(takeSent()).toMatchObject([{ add: ['Mates'] }, { remove: ['Crew'] }])
  const ticked = () => screen.getByRole('menuitemcheckbox', { checked: true })
  expect(ticked().textContent).toMatch('Crew')
  hear({ type: 'community-member-delta', communityId: 'yard', added: [{ ...BEA, roleIds: ['Mates'] }] })
  expect(ticked().textContent).toMatch('Mates')
})

test('a row dims by itself when the hours end, and recovers when nothing more is known', () => {
  vi.useFakeTimers({ now: 0 })
  const workingHours = { working: true, transitions: [{ at: HOUR_MS, working: false }], until: 2 * HOUR_MS }
  open([memberOf('Bea', { workingHours })])
  const row = screen.getByRole('button', { name: /^Bea/ })
  act(() => void vi.advanceTimersByTime(HOUR_MS))
  expect(row.getAttribute('aria-label')).toBe('Bea, Online, Outside working hours. View profile')
  expect(row.parentElement?.className).toContain('dim')
  act(() => void vi.advanceTimersByTime(HOUR_MS + 1))
  expect(row.parentElement?.className).not.toContain('dim')
})
