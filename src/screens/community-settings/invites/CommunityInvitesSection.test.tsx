import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../../shared/days.ts'
import type { CommunityInviteLink } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { InviteProvider } from '../../../domains/communities/index.ts'
import { ownMessageAt } from '../../../ground/chat/test-messages.ts'
import { CommunityInvitesSection } from './CommunityInvitesSection.tsx'
import { expiryLabel } from './links.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const INVITE = { inviteBase: 'https://chat.example', openCommunity() {} }
const BEA = { userId: 'bea', username: 'Bea#0001', displayName: 'Bea', status: 'online' } as const
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const link = (code: string, fields?: Partial<CommunityInviteLink>) => ({ code, uses: 0, createdAt: 1, ...fields })

function openPane(disabledFeatures: string[] = []) {
  const { wrapper, hear, takeSent, play } = playDomains({ friends: { friends: [BEA] } })
  const yard = communityOf('yard', { disabledFeatures })
  hear({ type: 'community-list', communities: [yard] })
  takeSent()
  render(
    <InviteProvider value={INVITE}>
      <CommunityInvitesSection community={yard} />
    </InviteProvider>,
    { wrapper },
  )
  expect(takeSent()).toEqual([{ type: 'community-invite-list', communityId: 'yard' }])
  const list = (...invites: CommunityInviteLink[]) => hear({ type: 'community-invites', communityId: 'yard', invites })
  return { list, takeSent, hear, play }
}

test('the first link is made once, and after that by hand with the chosen limits', () => {
  const { list, takeSent } = openPane()
  list()
  list()
  expect(takeSent()).toEqual([{ type: 'community-invite-create', communityId: 'yard' }])
  expect(button('Invite').title).toBe('Preparing an invite link…')

  act(() => vi.advanceTimersByTime(8000))
  screen.getByText(/^No active invite links/)
  fireEvent.change(screen.getByLabelText('Expires'), { target: { value: '604800' } })
  fireEvent.change(screen.getByLabelText('Max uses'), { target: { value: '5' } })
  fireEvent.click(button('Create link'))
  expect(takeSent()).toEqual([{ type: 'community-invite-create', communityId: 'yard', expiresIn: 604_800, maxUses: 5 }])
})

test('revoking the last link leaves none', () => {
  const { list, takeSent } = openPane()
  list(link('ONLY'))
  // A double click counts once.
  for (const detail of [1, 2]) fireEvent.click(button('Revoke invite code ONLY'), { detail })
  list()
  expect(takeSent()).toEqual([{ type: 'community-invite-revoke', communityId: 'yard', code: 'ONLY' }])
  screen.getByText(/^No active invite links/)
})

test('a friend is sent the newest link that still admits someone, once, and reads "Sent" when the server has it', () => {
  const { list, takeSent, hear, play } = openPane()
  const usedUp = link('USED', { createdAt: 9, uses: 1, maxUses: 1 })
  const expiring = link('SOON', { createdAt: 8, expiresAt: Date.now() + MINUTE_MS })
  list(usedUp, expiring)
  act(() => vi.advanceTimersByTime(MINUTE_MS))
  fireEvent.click(button('Invite'))
  expect(button('Invite').title).toMatch('No invite link yet')

  list(link('OLD'), usedUp, link('GOOD', { createdAt: 5 }), link('TWIN', { createdAt: 5 }), expiring)
  play({ connection: { authed: false } })
  fireEvent.click(button('Invite'))
  fireEvent.click(button('Waiting…'))
  play({ connection: { authed: true } })
  button('Sending…')
  const messages = takeSent().filter((frame) => frame.type === 'dm-send')
  expect(messages).toMatchObject([{ toUserId: 'bea', body: 'https://chat.example/invite/GOOD' }])
  hear({ type: 'dm', message: ownMessageAt(1, { toUserId: 'bea', clientNonce: messages[0]?.clientNonce }) })
  button('Sent')
})

test('while invites are off, links can only be revoked', () => {
  const { list, takeSent } = openPane(['invites'])
  list()
  expect(takeSent()).toEqual([])
  list(link('KEPT'))
  expect(screen.getAllByRole('button')).toEqual([button('Revoke invite code KEPT')])
})

test.each([
  [36 * HOUR_MS, 'Expires in 1 day'],
  [3 * DAY_MS + HOUR_MS, 'Expires in 3 days'],
  [90 * MINUTE_MS, 'Expires in 1 hour'],
  [30_000, 'Expires in 1 min'],
  [0, 'Expired'],
])('%i ms left reads "%s"', (left, label) => expect(expiryLabel(left, 0)).toBe(label))
