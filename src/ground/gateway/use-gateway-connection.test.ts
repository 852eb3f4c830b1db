import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { createBridge } from '../../../bridge/api.ts'
import { createDesktopAdapter } from './desktop-adapter.ts'
import { testNetwork } from './test-network.ts'
import { type ConnectionOptions, useGatewayChannel, useGatewayConnection } from './use-gateway-connection.ts'

const usePage = (options: ConnectionOptions) => useGatewayConnection(useGatewayChannel(), options)

function mount() {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const pushes = new Map<string, (event: unknown) => void>()
  window.palvorin = createBridge({
    invoke: async (channel, serverUrl) => ({
      ok: true,
      value: channel === 'auth:get-token' ? `for ${serverUrl}` : null,
    }),
    send() {},
    on: (channel, listener) => pushes.set(channel, listener),
    removeListener: (channel) => pushes.delete(channel),
  })
  const adapter = createDesktopAdapter(window.palvorin)
  const net = testNetwork()
  const handle = vi.fn()
  const secretCapabilities = () => ({ secretChats: false, secretV2: false, secretText: false })
  const syncs = { handlers: [handle], resets: [], restoreOutbox() {}, outboxDropped() {}, secretCapabilities }
  const signIn = async () => {
    net.latest().accept()
    await vi.waitUntil(() => net.latest().sentTypes().includes('hello'), { interval: 1 })
    act(() => net.latest().receive({ type: 'auth-ok', self: { id: 'ann', username: 'Ann#0001', displayName: 'Ann' } }))
  }
  const page = renderHook(
    (epoch) => usePage({ ...epoch, adapter, syncs: { ...syncs }, signedIn: false, onAuth() {}, environment: net }),
    { initialProps: { serverUrl: 'wss://one.test', authEpoch: 0 } },
  )
  return { ...net, ...page, pushes, handle, signIn }
}

test('only a new address or sign-in starts a new connection, and the old one is no longer heard', async () => {
  const { result, rerender, sockets, latest, handle, signIn } = mount()
  await signIn()
  expect(latest().sent[1]).toMatchObject({ sessionToken: 'for wss://one.test', rotateTokens: true, longText: true })
  const api = result.current
  rerender({ serverUrl: 'wss://one.test', authEpoch: 0 })
  expect(result.current).toBe(api)
  expect(api.get().authed).toBe(true)

  rerender({ serverUrl: 'wss://one.test', authEpoch: 1 })
  rerender({ serverUrl: 'wss://two.test', authEpoch: 1 })
  sockets[0]?.receive({ type: 'presence', userId: 'bob', status: 'away' })
  expect(sockets.map((socket) => socket.state())).toEqual(['closed', 'closed', 'connecting'])
  expect([latest().url, result.current.get().authed, handle.mock.calls.length]).toEqual(['wss://two.test', false, 1])
})

test('a wake and a returning network probe the link, and nothing outlives the page', async () => {
  const { clock, latest, pushes, signIn, unmount } = mount()
  await signIn()
  for (const trigger of [() => pushes.get('system:woke')?.(null), () => window.dispatchEvent(new Event('online'))]) {
    latest().receive({ type: 'pong' })
    latest().sent.length = 0
    trigger()
    expect(latest().sentTypes()).toEqual(['ping'])
  }
  unmount()
  expect([pushes.size, clock.pendingTimers(), latest().state()]).toEqual([0, 0, 'closed'])
})
