// The whole root, real from the socket to the screens, on a server that sends whatever the protocol lets through.
import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CH } from '../../bridge/channels.ts'
import { SERVER_FRAME_TABLES } from '../../shared/frames/index.ts'
import { FIRM, STAFF } from '../domains/time/test-company.ts'
import { testNetwork } from '../ground/gateway/test-network.ts'
import { markOnboarded } from '../ground/prefs/index.ts'
import { ConfirmProvider, ToastProvider } from '../ground/ui/feedback/index.ts'
import { playMain } from '../test-bridge.ts'
import { App } from './App.tsx'
import { oddFrames } from './test-frames.ts'

const network = testNetwork()

vi.mock(import('../../shared/frames/readers.ts'), async (original) => {
  const { withValues } = await import('./test-frames.ts')
  return withValues(await original())
})
vi.mock(import('../ground/gateway/socket.ts'), () => ({
  get SYSTEM_ENVIRONMENT() {
    return network
  },
}))
vi.mock(import('../ground/gateway/desktop-adapter.ts'), async (original) => {
  const adapter = await original()
  return { ...adapter, desktopAdapter: { ...adapter.desktopAdapter, getSessionToken: async () => 'token' } }
})
// happy-dom has no message channels, by which opened rows give the page its turns.
vi.mock(import('../domains/secret/desktop-dms.ts'), () => ({
  desktopSecretDms: () => ({ outbox: undefined, yieldEvery: async () => {} }),
}))

const person = (name: string) => ({ userId: name.toLowerCase(), username: `${name}#0001`, displayName: name })
const friends = ['Ann', 'Bob'].map((name) => ({ ...person(name), status: 'online' }))
const channels = [{ id: 'general', kind: 'text', name: 'general', position: 0 }]

/** What the server says at a sign-in, and again after a reconnect. */
const GREETING = [
  { type: 'auth-ok', self: { ...person('Me'), id: 'me' }, features: { myEvents: true, holidays: true, aiDms: true } },
  { type: 'friend-list', friends, incoming: [], outgoing: [] },
  { type: 'group-list', groups: [{ id: 'crew', name: 'Crew', ownerId: 'me', members: friends }] },
  { type: 'community-list', communities: [{ ...FIRM, channels }] },
  { type: 'community-roster', communityId: 'firm', members: STAFF },
]

/** By notification tag: the label that tells that the place is on the screen. */
const PLACES = {
  friends: 'Friends',
  'dm:ann': 'Conversation with Ann',
  'group:crew': 'Conversation in Crew',
  'channel:firm:general': 'Channel #general',
}

/** They end the session, as they should. */
const LAST_WORDS = ['auth-failed', 'rejected']

/** On the first socket, the gateway's: a frame can open a call, which gets a socket of its own. */
const receive = (...frames: object[]) =>
  act(async () => {
    for (const frame of frames) network.sockets[0]?.receive(frame)
  })

async function start() {
  const main = playMain()
  main.serve(CH.notify.getFocus, () => true)
  main.serve(CH.diagnostics.getState, () => ({ logDir: '', reports: [] }))
  markOnboarded('me')
  await act(async () =>
    render(
      <ToastProvider>
        <ConfirmProvider>
          <App />
        </ConfirmProvider>
      </ToastProvider>,
    ),
  )
  await act(async () => network.latest().accept())
  await receive(...GREETING)
  return async (place: string, label: string) => {
    act(() => main.push(CH.notify.activated, place))
    await screen.findByLabelText(label)
  }
}

test('no odd, damaged or repeated frame breaks a slice or a screen', async () => {
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const open = await start()
  const table = Object.assign({}, ...SERVER_FRAME_TABLES)
  const broken: string[] = []

  for (const [at, [place, label]] of Object.entries(PLACES).entries()) {
    await open(place, label)
    for (const frames of oddFrames(table, 2, at)) {
      const { type = '' } = frames[0] ?? {}
      if (LAST_WORDS.includes(type)) continue
      await receive(...frames, ...frames.toReversed())
      if (screen.queryByText('This couldn’t be shown')) broken.push(`${place}: ${type}`)
    }
    // Whatever it was told, the next greeting sets right.
    await receive(...GREETING)
    screen.getByRole('button', { name: 'firm' })
  }
  broken.push(...warn.mock.calls.map(String).filter((line) => line.startsWith('[gateway] handling')))
  expect(broken).toEqual([])
})
