import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import { MINUTE_MS } from '../../../../shared/days.ts'
import type { CommunityBanEntry } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { handOnFocus } from '../../../ground/ui/overlay/index.ts'
import { CommunityBansSection } from './CommunityBansSection.tsx'

beforeAll(handOnFocus)
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const button = (name: string) => screen.getByRole('button', { name })
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent
const ban = (name: string, expiresAt: number | null = null) => ({
  userId: name,
  displayName: name,
  createdAt: 0,
  expiresAt,
})

function openPane(mask: number) {
  const { wrapper, hear, takeSent, play } = playDomains()
  const yard = communityOf('yard', { myPerms: { community: mask, channels: {} } })
  hear({ type: 'community-list', communities: [yard] })
  render(<CommunityBansSection community={yard} />, { wrapper })
  takeSent()
  return {
    takeSent,
    connect: (authed: boolean) => play({ connection: { authed } }),
    list: (...bans: CommunityBanEntry[]) => hear({ type: 'community-bans', communityId: 'yard', bans }),
  }
}

test('an unbanned row leaves with the next list, and hands on the focus', async () => {
  const { list, takeSent } = openPane(PERM.BAN)
  const unban = (name: string) => {
    button(`Unban ${name}`).focus()
    // By key. The second click of a double click doesn't count.
    for (const detail of [0, 2]) fireEvent.click(button(`Unban ${name}`), { detail })
    expect(takeSent()).toEqual([{ type: 'community-unban', communityId: 'yard', userId: name }])
    screen.getByText(name)
  }
  list(ban('Al'), ban('Bea'), ban('Cy'))
  unban('Bea')
  list(ban('Al'), ban('Cy'))
  await expect.poll(focused).toBe('Unban Cy')
  unban('Cy')
  list(ban('Al'))
  await expect.poll(focused).toBe('Unban Al')
  unban('Al')
  list()
  await expect.poll(focused).toBe('Bans and timed kicks')
})

test('who may only kick can end a timed kick but no ban, and the kick runs out by itself', () => {
  openPane(PERM.KICK).list(ban('Al'), ban('Bea', Date.now() + 30_000))
  expect(screen.getAllByRole('button')).toEqual([button('Let Bea back in now')])
  act(() => vi.advanceTimersByTime(MINUTE_MS))
  expect(screen.queryByText('Bea')).toBeNull()
})

test('a held list is asked for once more after an outage, whose changes were never sent', () => {
  const { takeSent, connect, list } = openPane(PERM.BAN)
  list(ban('Al'))
  connect(false)
  expect(takeSent()).toEqual([])
  connect(true)
  act(() => vi.advanceTimersByTime(MINUTE_MS))
  expect(takeSent()).toEqual([{ type: 'community-bans-req', communityId: 'yard' }])
  screen.getByText('Al')
})

test('a list that doesn’t arrive can be asked for again', () => {
  const { takeSent } = openPane(PERM.BAN)
  act(() => vi.advanceTimersByTime(SCHEDULE_LOAD_TIMEOUT_MS))
  takeSent()
  fireEvent.click(button('Try again'))
  expect(takeSent()).toEqual([{ type: 'community-bans-req', communityId: 'yard' }])
  expect(screen.getByRole('status').textContent).toBe('Loading…')
})
