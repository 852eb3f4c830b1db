import { act, render, renderHook } from '@testing-library/react'
import { memo } from 'react'
import { expect, test, vi } from 'vitest'
import type { FriendRecord, ServerFrame } from '../../shared/frames/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useBlockedIds, useFriendsApi } from '../domains/friends/index.ts'
import { useSessionsApi } from '../domains/logins/index.ts'
import { createGatewayChannel } from '../ground/gateway/channel.ts'
import { GatewayProvider } from './contexts.tsx'
import { useGatewaySyncs } from './syncs.ts'

const ilvo: FriendRecord = { userId: 'ilvo', username: 'Ilvo#1000', displayName: 'Ilvo', status: 'online' }
const connection = {
  features: {},
  authed: true,
  presenceLive: true,
  updateRequired: null,
  getIceServers: () => [],
  getSessionId: () => null,
}

const draws: string[] = []
const channel = { ...createGatewayChannel(), selfIdRef: { current: 'me' } }
const onDirectMessage = vi.fn()
let handlers: readonly ((frame: ServerFrame) => void)[] = []

const Screen = memo(({ name, useApi }: { name: string; useApi(): unknown }) => {
  useApi()
  draws.push(name)
  return null
})

function Host() {
  const { apis, syncs } = useGatewaySyncs(channel, { serverUrl: null, isFocused: () => true, onDirectMessage })
  handlers = syncs.handlers
  return (
    <GatewayProvider value={{ ...apis, connection }}>
      {Object.entries({ useFriendsApi, useDmsApi, useSessionsApi, useBlockedIds }).map(([name, useApi]) => (
        <Screen key={name} name={name} useApi={useApi} />
      ))}
    </GatewayProvider>
  )
}

test("a domain's traffic redraws only the screens that read it", () => {
  const drawnFor = (frame: ServerFrame) => {
    draws.length = 0
    act(() => {
      for (const handle of handlers) handle(frame)
    })
    return draws
  }
  render(<Host />)
  drawnFor({ type: 'friend-list', friends: [ilvo], incoming: [], outgoing: [] })

  const message = { id: 'm1', fromUserId: 'ilvo', toUserId: 'me', body: 'Morning', ts: 5 }
  expect(drawnFor({ type: 'dm', message })).toEqual(['useDmsApi'])
  expect(onDirectMessage).toHaveBeenCalledWith(message, 'Ilvo', false)
  expect(drawnFor({ type: 'presence', userId: 'ilvo', status: 'away' })).toEqual(['useFriendsApi'])
  expect(drawnFor({ type: 'pong' })).toEqual([])
})

test('outside the provider an accessor fails with its own name, and nobody is blocked', () => {
  expect(() => renderHook(useDmsApi)).toThrow('useDmsApi used outside <GatewayProvider>')
  expect(renderHook(useBlockedIds).result.current.size).toBe(0)
})
