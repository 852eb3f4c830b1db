import { act, fireEvent, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { communityOf, everyoneRole, memberOf, roleOf } from '../../../../shared/communities/test-records.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { openCommunitySettings } from '../../../domains/communities/index.ts'
import { createStore, useStore } from '../../../ground/state/store.ts'
import { allowed, openYard } from '../test-community.tsx'
import { CommunitySidebarHost, type SidebarHostProps } from './CommunitySidebarHost.tsx'

vi.mock('../../community-settings/index.ts', () => ({
  hasSettingsTab: () => true,
  CommunitySettingsPage: (page: { initialTab: string; onClose(): void }) => (
    <button type="button" onClick={page.onClose}>
      Settings at {page.initialTab}
    </button>
  ),
  ChannelSettings: () => 'Channel settings',
}))

const MANAGER = allowed(PERM.VIEW | PERM.MANAGE_CHANNELS)
const channels = [{ id: 'slip', kind: 'voice' as const }, { id: 'a' }, { id: 'b' }, { id: 'c' }]

const callInFront = createStore(false)

const Sidebar = (props: Omit<SidebarHostProps, 'showingCall'>) => (
  <CommunitySidebarHost {...props} showingCall={useStore(callInFront)} />
)

function open(fields: Parameters<typeof openYard>[1], popInvites = false) {
  const root = {
    onOpenCalendar: vi.fn(),
    onSelectChannel: vi.fn(),
    onReturnToCall: vi.fn(),
    onLeaveCall: vi.fn(),
    onInvitesPopped: vi.fn(),
    onLeftCommunity: vi.fn(),
  }
  return {
    root,
    ...openYard((props) => <Sidebar {...props} {...root} popInvites={popInvites} />, {
      channels,
      ...fields,
    }),
  }
}

const button = (name: string) => screen.getByRole('button', { name })

function drag(moved: string, target: string) {
  fireEvent.dragStart(button(moved))
  fireEvent.dragOver(button(target))
  fireEvent.drop(button(target))
}
const step = (moved: string, key: string) => fireEvent.keyDown(button(moved), { key, altKey: true })

test.each([
  [drag, 'c', 'a', 'c a b slip'],
  [drag, 'a', 'c', 'b a c slip'],
  [drag, 'a', 'slip', undefined],
  [step, 'a', 'ArrowDown', 'b a c slip'],
  [step, 'c', 'ArrowUp', 'a c b slip'],
  [step, 'a', 'ArrowUp', undefined],
  [step, 'c', 'ArrowDown', undefined],
])('move %#: the server is asked for the whole order, or for nothing', (move, moved, where, order) => {
  const { takeSent } = open(MANAGER)
  move(moved, where)
  expect(takeSent()).toMatchObject(order ? [{ type: 'channel-reorder', orderedChannelIds: order.split(' ') }] : [])
})

test('a plain member can neither create nor move channels, and is told why a voice channel is shut', () => {
  const { takeSent, hear } = open({ disabledFeatures: ['voice'] })
  step('a', 'ArrowDown')
  expect(takeSent()).toEqual([])
  expect(screen.queryByRole('button', { name: /^(Create|Edit|Invite)/ })).toBeNull()
  expect(button('slip').getAttribute('title')).toBe('Voice calls are switched off in this community')
  expect(button('slip').getAttribute('tabindex')).toBe('-1')

  hear({ type: 'voice-state', communityId: 'yard', channelId: 'slip', participantIds: ['bea', 'me'] })
  expect(screen.getByRole('list', { name: 'In slip' }).textContent).toMatch(/Someone.*MeYou/)
})

test('a channel is created under its trimmed name, never a blank one', async () => {
  const { takeSent } = open(MANAGER)
  await userEvent.click(button('Create voice channel'))
  await userEvent.keyboard(' {Enter}dock {Enter}')
  expect(takeSent()).toEqual([{ type: 'channel-create', communityId: 'yard', kind: 'voice', name: 'dock' }])
  expect(screen.queryByRole('textbox')).toBeNull()
  expect(document.activeElement).toBe(button('Create voice channel'))
})

test.each([
  ['a member', PERM.VIEW, false],
  ['someone who may only kick', PERM.KICK, true],
  ['someone who may only ban', PERM.BAN, true],
  ['a reader of the audit log', PERM.VIEW_AUDIT_LOG, true],
])('whether %s is offered the settings of a social community', async (_, mask, offered) => {
  open(allowed(mask))
  await userEvent.click(button('Community options'))
  expect(screen.queryByRole('menuitem', { name: 'Community settings' }) !== null).toBe(offered)
})

test('leaving says what will become of the community', async () => {
  const { root, roster, takeSent } = open({ ownerId: 'me', roles: [everyoneRole(), roleOf('mates', 1)] })
  await userEvent.click(button('Community options'))
  await userEvent.click(screen.getByRole('menuitem', { name: 'Leave community' }))
  const dialog = screen.getByRole('dialog', { name: 'Leave yard' })
  expect(dialog.textContent).toMatch('leaving may transfer ownership')

  const me = memberOf('Me')
  roster(me, memberOf('Al'), memberOf('Bea'))
  expect(dialog.textContent).toMatch('ownership to the most senior remaining member. You')
  roster(me, memberOf('Al'), memberOf('Bea', { roleIds: ['mates'] }))
  expect(dialog.textContent).toMatch('ownership to Bea. You')
  roster(me)
  await userEvent.click(button('Delete community'))
  expect(takeSent().at(-1)).toEqual({ type: 'community-leave', communityId: 'yard' })
  expect(root.onLeftCommunity).toHaveBeenCalledOnce()
})

test('one overlay at a time: a new community’s invites, a channel’s settings, then a link from elsewhere', async () => {
  const { root } = open(MANAGER, true)
  await userEvent.click(button('Settings at invites'))
  expect(root.onInvitesPopped).toHaveBeenCalledOnce()
  for (const edit of screen.getAllByRole('button', { name: 'Edit channel' })) fireEvent.click(edit)
  expect(screen.queryByText('Channel settings')).not.toBeNull()

  const onReturn = vi.fn()
  act(() => void openCommunitySettings('yard', { tab: 'roles', onReturn }))
  expect(screen.queryByText('Channel settings')).toBeNull()
  await userEvent.click(button('Settings at roles'))
  expect(onReturn).toHaveBeenCalledOnce()
})

test('a channel’s dialog goes with the channel, and doesn’t come back with it', () => {
  const { hear } = open({ ...MANAGER, channels: [{ id: 'a' }] })
  fireEvent.click(button('Edit channel'))
  expect(screen.queryByText('Channel settings')).not.toBeNull()
  for (const listed of [[], [{ id: 'a' }]]) {
    hear({ type: 'community-upsert', community: communityOf('yard', { ...MANAGER, channels: listed }) })
    expect(screen.queryByText('Channel settings')).toBeNull()
  }
})

test('an answered call sets the settings aside until it is over; what is opened over it shows', () => {
  open(MANAGER, true)
  const shown = () => screen.queryAllByRole('button', { name: /^Settings at/ }).map(({ textContent }) => textContent)
  act(() => callInFront.set(true))
  expect(shown()).toEqual([])
  act(() => callInFront.set(false))
  expect(shown()).toEqual(['Settings at invites'])

  act(() => callInFront.set(true))
  act(() => void openCommunitySettings('yard', { tab: 'roles' }))
  expect(shown()).toEqual(['Settings at roles'])
  act(() => callInFront.set(false))
})
