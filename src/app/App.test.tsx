// The whole root over a played server. Calls and the profile card are played too: the root only wires them.

import { act, render, screen, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { type ComponentType, memo, Profiler, type ReactNode } from 'react'
import { beforeAll, beforeEach, expect, type Mock, test, vi } from 'vitest'
import { CH } from '../../bridge/channels.ts'
import type { FriendRecord, ServerFrame, UserRecord } from '../../shared/frames/index.ts'
import { AT_HOME, type CallState } from '../domains/calls/index.ts'
import { readDraft, secretDraftKey, writeDraft } from '../domains/drafts/index.ts'
import { testNetwork } from '../ground/gateway/test-network.ts'
import { isConversationMuted, MUTE_FOREVER, markOnboarded, SK, writeText } from '../ground/prefs/index.ts'
import { createStore } from '../ground/state/store.ts'
import { UNREAD_MS } from '../ground/ui/controls/index.ts'
import { ConfirmProvider, ToastProvider } from '../ground/ui/feedback/index.ts'
import type { CallScreen } from '../screens/call/CallScreen.tsx'
import { DmThreadHost } from '../screens/chats/index.ts'
import { AuthScreen } from '../screens/sign-in/index.ts'
import { playMain } from '../test-bridge.ts'
import { drawMarkdown } from '../widgets/messages/content/draw.ts'
import { type ProfileCard, type ReportModal, useProfileViewer } from '../widgets/people/index.ts'
import { App } from './App.tsx'

type PropsOf<Screen> = Screen extends ComponentType<infer Props> ? Props : never

const MIREL: UserRecord = { id: 'mirel', username: 'Mirel#2070', displayName: 'Mirel' }
const TEUN: UserRecord = { id: 'teun', username: 'Teun#3000', displayName: 'Teun' }
const ilvo: FriendRecord = { userId: 'ilvo', username: 'Ilvo#1000', displayName: 'Ilvo', status: 'online' }
const noor: FriendRecord = { userId: 'noor', username: 'Noor#2000', displayName: 'Noor', status: 'online' }

const hostDraws = vi.hoisted((): string[] => [])
const onDraw = vi.fn()
let network = testNetwork()
let main = playMain()
let calls = playCalls()

vi.mock(import('../ground/gateway/socket.ts'), () => ({
  get SYSTEM_ENVIRONMENT() {
    return network
  },
}))
vi.mock(import('../ground/gateway/desktop-adapter.ts'), async (real) => {
  const adapter = await real()
  return { ...adapter, desktopAdapter: { ...adapter.desktopAdapter, getSessionToken: async () => 'token' } }
})
vi.mock('../domains/calls/session/engine.ts', () => ({ createCallEngine: () => calls.engine }))
vi.mock(import('../domains/calls/state.ts'), async (real) => ({
  ...(await real()),
  createCallState: () => calls.state,
}))
vi.mock(import('../screens/call/CallScreen.tsx'), () => ({ CallScreen: PlayedCall }))
vi.mock(import('../widgets/people/profile-viewer.ts'), async (real) => ({
  ...(await real()),
  ProfileCard: Object.assign(PlayedCard, { preload: async () => {} }),
  ReportModal: Object.assign(PlayedReport, { preload: async () => {} }),
}))
vi.mock('./shell/HomeMainHost.tsx', async (real) => counting('HomeMainHost', await real()))
vi.mock('../screens/rail/frame/CommunityRail.tsx', async (real) => counting('CommunityRail', await real()))
vi.mock('../screens/rail/ConversationsRail.tsx', async (real) => counting('ConversationsRail', await real()))

/** The module with that host noting each time the root gives it new props. */
function counting(name: string, module: Record<string, ComponentType>) {
  const Host = module[name] ?? name
  // biome-ignore lint/correctness/noComponentHookFactories: made once, when its module is loaded
  const Counted = memo((props) => {
    hostDraws.push(name)
    return <Host {...props} />
  })
  return { ...module, [name]: Counted }
}

function playCalls() {
  const state = createStore<CallState>({ ...AT_HOME, room: '', name: '', clientId: '' })
  const nobody = { incomingRequest: null, controlledBy: null, controllingPeer: null, controlPausedByHost: false }
  const engine = {
    ...spies('start'),
    line: spies('enter', 'hangUp', 'release', 'setControlPolicy'),
    media: { state: createStore<object>({ notice: null }) },
    room: { state: createStore({ participants: new Map() }), chat: createStore({ unread: 0 }) },
    control: {
      state: createStore<object>(nobody),
      ...spies('grant', 'deny', 'stopBeingControlled', 'stopControlling'),
    },
  }
  const change = (changes: Partial<CallState>) => act(() => state.update((held) => ({ ...held, ...changes })))
  return { state, engine, change }
}

function spies<Name extends string>(...names: Name[]) {
  return Object.fromEntries(names.map((name) => [name, vi.fn()])) as Record<Name, Mock>
}

function Buttons({ of, children, ...actions }: { of: string; children?: ReactNode; [label: string]: unknown }) {
  return (
    <section aria-label={of}>
      {Object.entries(actions).map(([label, action]) => (
        <button key={label} type="button" onClick={() => typeof action === 'function' && action()}>
          {label}
        </button>
      ))}
      {children}
    </section>
  )
}

function PlayedCall({ header, thread, onLeave }: PropsOf<typeof CallScreen>) {
  const { openProfile } = useProfileViewer()
  return (
    <Buttons of={`call: ${header}`} hangUp={onLeave} profile={() => openProfile(noor)}>
      {thread}
    </Buttons>
  )
}

function PlayedCard({ fallback, muted, onCall, ...card }: PropsOf<typeof ProfileCard>) {
  const actions = { message: card.onMessage, block: card.onBlock, report: card.onReport }
  const mute = { [muted ? 'unmute' : 'mute']: card.onMute }
  return <Buttons of={`card: ${fallback.displayName}`} {...actions} {...mute} ring={() => onCall?.('video')} />
}

function PlayedReport({ displayName, onClose }: PropsOf<typeof ReportModal>) {
  return <Buttons of={`report: ${displayName}`} cancel={onClose} />
}

const receive = (...frames: ServerFrame[]) =>
  act(async () => {
    for (const frame of frames) network.latest().receive(frame)
  })
const sent = (type: string) => network.latest().sent.filter((frame) => frame.type === type)
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))
const shown = () =>
  [...document.querySelectorAll('section[aria-label*=": "], [aria-label^="Call from"]')]
    .filter((section) => !section.closest('[inert]'))
    .map((section) => section.getAttribute('aria-label'))
const rail = () => within(screen.getByRole('navigation', { name: 'Conversations' }))
const ringFrom = (from: FriendRecord): ServerFrame => ({ type: 'call-invite-in', roomId: 'r1', from, kind: 'video' })
const hangUp = () => calls.change(AT_HOME)

/** Until then, a press was meant for what the dialog covers. */
const untilRead = () => act(() => new Promise((resolve) => setTimeout(resolve, UNREAD_MS)))

async function callIlvo() {
  await receive(ringFrom(ilvo))
  await untilRead()
  await press('Answer with video')
  await vi.waitFor(() => expect(calls.engine.line.enter).toHaveBeenCalled())
  await act(async () => {})
}

async function greet(self: UserRecord) {
  markOnboarded(self.id)
  await act(async () => network.latest().accept())
  await receive({ type: 'auth-ok', self }, { type: 'friend-list', friends: [ilvo, noor], incoming: [], outgoing: [] })
}

async function signIn(self: UserRecord) {
  markOnboarded(self.id)
  main.serve(CH.auth.login, () => ({ status: 200, body: { self }, remembered: true }))
  await userEvent.type(screen.getByLabelText('Email'), 'someone@example.com')
  await userEvent.type(screen.getByLabelText('Password'), 'password{Enter}')
  await greet(self)
}

async function start() {
  const tree = (
    <ToastProvider>
      <ConfirmProvider>
        <Profiler id="app" onRender={onDraw}>
          <App />
        </Profiler>
      </ConfirmProvider>
    </ToastProvider>
  )
  await act(async () => render(tree))
  await greet(MIREL)
}

beforeAll(async () => {
  await Promise.all([DmThreadHost.preload(), AuthScreen.preload()])
})

beforeEach(() => {
  network = testNetwork()
  calls = playCalls()
  main = playMain()
  main.serve(CH.notify.getFocus, () => true)
  main.serve(CH.diagnostics.getState, () => ({ logDir: '', reports: [] }))
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

test('a call takes the main pane, stays mounted behind a conversation, and says what is wrong with it', async () => {
  await start()
  await callIlvo()
  expect([shown(), sent('dm-history-req')]).toMatchObject([['call: Ilvo'], [{ withUserId: 'ilvo' }]])
  const stage = screen.getByRole('region', { name: 'call: Ilvo' })
  within(stage).getByRole('textbox')

  calls.change({ connStatus: 'disconnected' })
  act(() => calls.engine.media.state.set({ notice: 'No microphone' }))
  screen.getByText('No microphone')
  screen.getByText(/^Can't reach signaling server at wss:/)

  act(() => main.push(CH.notify.activated, 'dm:noor'))
  expect([shown(), stage.isConnected, within(stage).queryByRole('textbox')]).toEqual([[], true, null])
  hangUp()
  expect(stage.isConnected).toBe(false)
})

test('a call area that failed leaves nothing behind once the call is over', async () => {
  await start()
  vi.spyOn(console, 'error').mockReturnValue()
  calls.engine.media.state.set({ notice: { not: 'text' } })
  await callIlvo()
  screen.getByText('This couldn’t be shown')
  hangUp()
  expect(screen.queryByText('This couldn’t be shown')).toBeNull()
})

test('when the root fails, the window keeps its title bar', async () => {
  await start()
  vi.spyOn(console, 'error').mockReturnValue()
  const fail = () => {
    throw new Error('broken')
  }
  calls.change({ callChat: Object.defineProperty({ kind: 'dm', userId: '' } as const, 'userId', { get: fail }) })
  screen.getByText('This couldn’t be shown')
  expect(screen.queryByRole('navigation', { name: 'Conversations' })).toBeNull()
  screen.getByRole('button', { name: 'Close' })
})

test('a ring shows only outside a call; the demand to update waits for the call’s end and stops the ring', async () => {
  await start()
  await callIlvo()
  expect(calls.engine.line.enter).toHaveBeenCalledWith({ micOn: true, camOn: true })
  await receive(ringFrom(noor))
  const stage = screen.getByRole('region', { name: 'call: Ilvo' })
  await receive({ type: 'auth-failed', reason: 'update-required', minVersion: '99.0.0' })
  expect([shown(), stage.isConnected]).toEqual([['call: Ilvo'], true])
  expect(screen.queryByText('Update Palvorin to keep using it')).toBeNull()

  await press('hangUp')
  await screen.findByText('Update Palvorin to keep using it', {}, { timeout: 30_000 })
  expect(shown()).toEqual([])
})

test('a request for control names the friend behind the peer, and so does the banner', async () => {
  await start()
  await callIlvo()
  const peer = { peerId: 'p1', name: 'IT support' }
  const { control, room } = calls.engine
  const participants = new Map([['p1', { userId: 'noor', name: peer.name }]])
  act(() => room.state.set({ participants }))
  act(() => control.state.update((roles) => ({ ...roles, incomingRequest: peer })))
  screen.getByRole('dialog', { name: 'Noor requests control' })
  await press('Allow control')
  act(() => control.state.update((roles) => ({ ...roles, incomingRequest: null, controlledBy: peer })))
  expect(screen.getByText(/is controlling your screen/).textContent).toMatch(/^Noor /)
  await press('Stop')
  expect(control.grant).toHaveBeenCalledOnce()
  expect(control.stopBeingControlled).toHaveBeenCalledOnce()
})

test('the profile card mutes and reports in place, and closes for everything else', async () => {
  await start()
  await callIlvo()
  for (const name of ['profile', 'mute', 'unmute', 'report']) await press(name)
  expect(sent('conversation-mute').map((frame) => frame.mutedUntil)).toEqual([MUTE_FOREVER, 0])
  expect(shown()).toEqual(['call: Ilvo', 'card: Noor', 'report: Noor'])
  for (const name of ['cancel', 'ring']) await press(name)
  screen.getByText('Calling Noor…')

  for (const name of ['profile', 'block']) await press(name)
  expect([shown(), sent('block-user')]).toEqual([['call: Ilvo'], []])
  await press('Block')
  expect(sent('block-user')).toMatchObject([{ userId: 'noor' }])

  for (const name of ['profile', 'message']) await press(name)
  expect(shown()).toEqual(['call: Ilvo'])
  hangUp()
  screen.getByRole('textbox', { name: /Noor/ })
})

/** Screens that load when the page is idle draw once more by themselves. */
const untilStill = () =>
  vi.waitFor(
    async () => {
      onDraw.mockClear()
      await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
      expect(onDraw).not.toHaveBeenCalled()
    },
    { timeout: 15_000 },
  )

test('frames about others give the memoised hosts no new props', async () => {
  await start()
  act(() => main.push(CH.notify.activated, 'dm:ilvo'))
  await untilStill()
  const drawnFor = async (frame: ServerFrame) => {
    hostDraws.length = 0
    await receive(frame)
    return [...hostDraws]
  }
  const message = { id: 'm1', fromUserId: 'noor', toUserId: 'mirel', body: 'Morning', ts: 5 }
  expect(await drawnFor({ type: 'presence', userId: 'noor', status: 'away' })).toEqual([])
  expect(await drawnFor({ type: 'dm-typing', fromUserId: 'noor', isTyping: true })).toEqual([])
  expect(await drawnFor({ type: 'features-update', features: { forwarding: true } })).toEqual([])
  expect(await drawnFor({ type: 'dm', message })).toEqual([])
})

test('typing and presence of someone who is not on the screen draw nothing', async () => {
  await start()
  await act(async () => main.push(CH.notify.activated, 'dm:ilvo'))
  await screen.findByRole('textbox')
  await untilStill()
  const drawsFor = async (userId: string) => {
    onDraw.mockClear()
    await receive(
      { type: 'presence', userId, status: 'away' },
      { type: 'dm-typing', fromUserId: userId, isTyping: true },
    )
    return onDraw.mock.calls.length
  }
  expect(await drawsFor('noor')).toBe(0)
  expect(await drawsFor('ilvo')).toBeGreaterThan(0)
})

const fillScreen = (fullscreenElement: Element | null) =>
  act(async () => {
    Object.assign(document, { fullscreenElement })
    document.dispatchEvent(new Event('fullscreenchange'))
  })

async function openSettings() {
  await press('Settings')
  await screen.findByRole('dialog')
}

test.each([
  ['a video in full screen', () => fillScreen(document.body), () => fillScreen(null)],
  ['the settings page', openSettings, () => userEvent.keyboard('{Escape}')],
])('a message behind %s is announced, and read only once it shows', async (_, cover, uncover) => {
  await start()
  await act(async () => main.push(CH.notify.activated, 'dm:ilvo'))
  await receive({ type: 'dm-history', withUserId: 'ilvo', messages: [], hasMore: false })
  await cover()
  await receive({
    type: 'dm',
    message: { id: 'm1', fromUserId: 'ilvo', toUserId: 'mirel', body: 'Slack water', ts: 5 },
  })
  within(screen.getByRole('region', { name: 'Notifications' })).getByText(/Slack water/)
  expect(sent('dm-read')).toEqual([])

  await uncover()
  expect(sent('dm-read')).toMatchObject([{ upToTs: 5 }])
})

test('an ended session takes secret drafts and drawn messages out of memory, and keeps ordinary drafts', async () => {
  await start()
  const secretKey = secretDraftKey('mirel', 'ilvo')
  writeDraft(secretKey, 'for your eyes', false)
  writeDraft('u:mirel:dm:ilvo', 'see you')
  const drawn = drawMarkdown('**for your eyes**', {})
  expect(drawMarkdown('**for your eyes**', {})).toBe(drawn)

  await receive({ type: 'rejected', reason: 'session-revoked' })
  expect([readDraft(secretKey, false), readDraft('u:mirel:dm:ilvo')]).toEqual(['', 'see you'])
  expect(drawMarkdown('**for your eyes**', {})).not.toBe(drawn)
})

test('an ended session leaves no card or question; the next person gets their own rail and mutes', async () => {
  writeText(SK.manualPresence, 'busy')
  await start()
  const conversations = [{ kind: 'dm' as const, id: 'ilvo', lastActivityTs: 5, unread: 0 }]
  await receive({ type: 'conversation-list', conversations, mutes: [{ convoId: 'ilvo', mutedUntil: MUTE_FOREVER }] })
  rail().getByText('Ilvo')
  await callIlvo()
  for (const name of ['profile', 'block']) await press(name)
  await press('profile')
  screen.getByRole('dialog', { name: 'Block Noor?' })

  await receive({ type: 'rejected', reason: 'session-revoked' })
  screen.getByText('This device was signed out.')
  expect([shown(), screen.queryByRole('dialog')]).toEqual([[], null])

  await signIn(TEUN)
  await receive({ type: 'conversation-list', conversations: [], mutes: [] })
  expect([shown(), rail().queryByText('Ilvo'), isConversationMuted('ilvo')]).toEqual([[], null, false])
  // The hand-picked status belongs to the computer.
  expect(sent('set-presence').at(-1)).toMatchObject({ status: 'busy' })
})

test('after an ended session there is no way back, and the next person starts on their friends page', async () => {
  await start()
  const current = () => rail().getByRole('button', { current: 'page' }).textContent?.trim()
  const backRests = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Back/ }).disabled
  await receive({ type: 'features-update', features: { myEvents: true } })
  act(() => main.push(CH.notify.activated, 'dm:ilvo'))
  await press('Calendar')
  expect([current(), backRests()]).toEqual(['Calendar', false])

  await receive({ type: 'rejected', reason: 'session-revoked' })
  expect(backRests()).toBe(true)
  await signIn(TEUN)
  expect([current(), backRests()]).toEqual(['Friends', true])
})
