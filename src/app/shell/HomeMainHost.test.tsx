import { render, screen } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { ADA } from '../../domains/dms/test-dms.ts'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { DmThreadHost, GroupThreadHost } from '../../screens/chats/index.ts'
import { HomeMainHost } from './HomeMainHost.tsx'

vi.mock('../../screens/calendar/index.ts', () => ({ MyCalendarPage: () => 'calendar' }))
vi.mock('../../screens/friends/index.ts', () => ({ FriendsPage: () => 'friends' }))
vi.mock('../../screens/chats/group/GroupThreadHost.tsx', () => ({ GroupThreadHost: () => 'group' }))
vi.mock('../../screens/chats/secret/SecretThreadHost.tsx', () => ({
  SecretThreadHost: () => <input aria-label="Secret draft" />,
}))

const self = { id: 'me', username: 'Mirel#2070', displayName: 'Mirel' }
const group = groupOf('g', [])
const HOST = { self, onSelectFriend() {}, onClose() {} }

beforeAll(() => Promise.all([DmThreadHost.preload(), GroupThreadHost.preload()]), 60_000)

test.each([
  ['calendar', { myCalendarOpen: true, group, dmFriend: ADA }],
  ['group', { group, dmFriend: ADA }],
  ['friends', { myCalendarOpen: true, group, dmFriend: ADA, self: null }],
])('of several selections, %s is shown', (shown, selection) => {
  expect(render(<HomeMainHost {...HOST} {...selection} />).container.textContent).toBe(shown)
})

test('a secret conversation gets the secret thread, and a fresh one for each friend', () => {
  const { rerender } = render(<HomeMainHost {...HOST} dmFriend={ADA} secret />)
  const adas = screen.getByLabelText('Secret draft')
  rerender(<HomeMainHost {...HOST} dmFriend={{ ...ADA, userId: 'kit' }} secret />)
  expect(screen.getByLabelText('Secret draft')).not.toBe(adas)
})
