import { render, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { FriendRecord, ServerFrame } from '../../shared/frames/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useBlockedIds, useFriendsApi } from '../domains/friends/index.ts'
import { useSessionsApi } from '../domains/logins/index.ts'
import { pick } from '../ground/state/source.ts'
import { playDomains } from './test-domains.tsx'

const ilvo: FriendRecord = { userId: 'ilvo', username: 'Ilvo#1000', displayName: 'Ilvo', status: 'online' }

const READERS = {
  friends: () => useFriendsApi((api) => api.friends),
  unread: () => useDmsApi((api) => api.unread),
  actions: () => useDmsApi(pick('sendDm', 'markRead')),
  sessions: () => useSessionsApi((api) => api.sessions),
  blocked: useBlockedIds,
}

const draws: string[] = []

function Screen({ name, useRead }: { name: string; useRead(): unknown }) {
  useRead()
  draws.push(name)
  return null
}

test('a frame redraws only the screens that select what it changes', () => {
  const onDirectMessage = vi.fn()
  const { wrapper, hear } = playDomains({}, { onDirectMessage })
  const drawnFor = (frame: ServerFrame) => {
    draws.length = 0
    hear(frame)
    return draws
  }
  render(
    Object.entries(READERS).map(([name, useRead]) => <Screen key={name} name={name} useRead={useRead} />),
    { wrapper },
  )
  drawnFor({ type: 'friend-list', friends: [ilvo], incoming: [], outgoing: [] })

  const message = { id: 'm1', fromUserId: 'ilvo', toUserId: 'me', body: 'Morning', ts: 5 }
  expect(drawnFor({ type: 'dm', message })).toEqual(['unread'])
  expect(onDirectMessage).toHaveBeenCalledWith(message, 'Ilvo', false)
  expect(drawnFor({ type: 'presence', userId: 'ilvo', status: 'away' })).toEqual(['friends'])
  expect(drawnFor({ type: 'dm-typing', fromUserId: 'ilvo', isTyping: true })).toEqual([])
  expect(drawnFor({ type: 'pong' })).toEqual([])
})

test('outside the provider an accessor fails with its own name, and nobody is blocked', () => {
  expect(() => renderHook(READERS.unread)).toThrow('useDmsApi used outside <GatewayProvider>')
  expect(renderHook(useBlockedIds).result.current.size).toBe(0)
})
