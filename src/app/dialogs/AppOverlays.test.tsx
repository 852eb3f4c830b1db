import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { PERM } from '../../../shared/permissions.ts'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { playThreads } from '../../domains/secret/dms/test-threads.ts'
import { isOnboarded, markOnboarded } from '../../ground/prefs/index.ts'
import { useCoversConversation } from '../../ground/state/covered.ts'
import { useForgetAtSignOut } from '../../ground/state/private-memory.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import { playMain } from '../../test-bridge.ts'
import { ForwardProvider, useForwardMessage } from '../../widgets/forwarding/index.ts'
import { attachment, friend, target } from '../../widgets/forwarding/test-forwards.ts'
import { playDomains } from '../test-domains.tsx'
import { AppOverlays } from './AppOverlays.tsx'
import { type Overlays, useAppOverlays } from './use-app-overlays.ts'

const channels = [{ id: 'c', name: 'general', kind: 'text' }] as const
const yard = communityOf('y', { name: 'Yard', channels, myPerms: { community: PERM.VIEW | PERM.POST, channels: {} } })

let server: ReturnType<typeof playDomains>
let overlays: Overlays
let forwarder: ReturnType<typeof useForwardMessage>
const navigate = vi.fn()
const landOnMessage = vi.fn()
const forwardOutAllowed = vi.fn()

function Root({ id, inCall }: { id: string | null; inCall: boolean }) {
  useForgetAtSignOut(id)
  overlays = useAppOverlays({ selfId: id, inCall, showingCall: inCall, navigate })
  forwarder = useForwardMessage()
  const self = id ? { id, username: `${id}#2070`, displayName: id } : null
  return <AppOverlays overlays={overlays} self={self} inCall={inCall} />
}

const page = (id: string | null = 'me', inCall = false) => (
  <ToastProvider>
    <ForwardProvider>
      <server.wrapper>
        <Root id={id} inCall={inCall} />
      </server.wrapper>
    </ForwardProvider>
  </ToastProvider>
)

const button = (name: string) => screen.queryByRole('button', { name })
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))

const dialogsLoaded = () => act(vi.dynamicImportSettled)

beforeEach(() => {
  vi.resetAllMocks()
  server = playDomains({
    connection: { features: { forwarding: true, search: true } },
    dms: { landOnMessage },
    secretDms: { controller: Object.assign(playThreads().controller, { forwardOutAllowed }) },
  })
  server.hear(
    { type: 'friend-list', friends: ['Kit', 'Noor'].map(friend), incoming: [], outgoing: [] },
    { type: 'group-list', groups: [groupOf('g', ['Kit'], { name: 'Crew' })] },
    { type: 'community-list', communities: [yard] },
  )
  server.takeSent()
  markOnboarded('me')
})

test('a call ends the welcome for good, and only that of the person in it', () => {
  const { rerender } = render(page('ada'))
  rerender(page('me', true))
  expect(isOnboarded('ada')).toBe(false)

  rerender(page('ada'))
  screen.getByRole('dialog', { name: 'Welcome to Palvorin' })
  rerender(page('ada', true))
  rerender(page('ada'))
  expect([screen.queryByRole('dialog'), isOnboarded('ada')]).toEqual([null, true])
})

test('nothing that one account opened is there for the next', async () => {
  markOnboarded('ada')
  const { rerender } = render(page())
  act(() => {
    overlays.openCreateGroupWith?.('kit')
    overlays.openSearch?.()
    forwarder?.open(target('private words'))
  })
  await dialogsLoaded()
  expect(['Create group', 'Noor'].map((name) => screen.queryAllByRole('button', { name }).length)).toEqual([1, 2])
  screen.getByRole('dialog', { name: 'Search all messages' })
  rerender(page('ada'))
  expect(screen.queryAllByRole('button')).toEqual([])
})

test('an invite link waits for a sign-in, gives way to the next link, and leaves with its account', async () => {
  markOnboarded('ada')
  const main = playMain()
  const follow = (code: string) => act(() => main.push(CH.notify.inviteLink, code))
  const { rerender } = render(page(null))
  follow('FIRST')
  rerender(page())
  await dialogsLoaded()
  follow('SECOND')
  expect(server.takeSent()).toEqual(['FIRST', 'SECOND'].map((code) => ({ type: 'community-invite-peek', code })))
  screen.getByRole('dialog', { name: 'Join a community' })

  rerender(page(null))
  rerender(page('ada'))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test.each([
  ['  Tide  Yard ', /^Company/, 'Create company', { name: 'Tide  Yard', kind: 'company' }],
  ['   ', /^Community/, 'Create community', { kind: 'social' }],
])('the welcome leads to a new community named %j, and is then done', async (value, kind, submit, fields) => {
  render(page('ada'))
  press('Create a community')
  await dialogsLoaded()
  fireEvent.change(screen.getByLabelText('Community name'), { target: { value } })
  fireEvent.click(screen.getByRole('radio', { name: kind }))
  expect(screen.queryByText(/can't be changed later/) !== null).toBe(fields.kind === 'company')
  press(submit)
  expect(server.takeSent()).toEqual([{ type: 'community-create', ...fields }])
  expect([screen.queryByRole('dialog'), isOnboarded('ada')]).toEqual([null, true])
})

test('"Start a group instead" puts the picker in the dialog’s place', async () => {
  render(page())
  act(overlays.openCreateCommunity)
  await dialogsLoaded()
  press('Start a group instead')
  await dialogsLoaded()
  expect([button('Create community'), button('Create group')].map(Boolean)).toEqual([false, true])
})

test('only friends outside a group are offered to it', async () => {
  render(page())
  act(() => overlays.openAddToGroup?.('g'))
  await dialogsLoaded()
  expect(button('Kit')).toBeNull()
  press('Noor')
  press('Add')
  expect(server.takeSent()).toEqual([{ type: 'group-add-member', groupId: 'g', userId: 'noor' }])
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a notice leads the open settings to its row, and the next opening starts fresh', () => {
  render(page())
  const approve = { tab: 'secretChats', id: 'secretChats.approve' } as const
  act(() => overlays.openSettings())
  act(() => overlays.openSettings(approve))
  act(() => overlays.openSettings())
  expect([overlays.settingsOpen, overlays.settingsTarget]).toEqual([true, approve])
  act(() => overlays.closeSettings())
  act(() => overlays.openSettings())
  expect([overlays.settingsOpen, overlays.settingsTarget]).toEqual([true, null])
})

test('search and forwarding are offered only where the server has them', () => {
  server.play({ connection: { features: {} } })
  render(page())
  expect(fireEvent.keyDown(window, { key: 'F', ctrlKey: true, shiftKey: true })).toBe(true)
  expect([overlays.searchOpen, forwarder]).toEqual([false, null])
})

test('a search hit is landed on before its conversation opens', async () => {
  const hits = [{ conv: 'dm:kit', messageId: 'm7', fromId: 'kit', body: 'A hit', ts: 1 }]
  server.play({ search: { status: 'done', results: hits } })
  render(page())
  fireEvent.keyDown(window, { key: 'А', code: 'KeyF', ctrlKey: true, shiftKey: true }) // on a Cyrillic layout
  await dialogsLoaded()
  press(/A hit/)
  expect(landOnMessage).toHaveBeenCalledWith('kit', 'm7')
  expect(landOnMessage).toHaveBeenCalledBefore(navigate)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('what a notification opens is not left behind the settings, and an answered call sets them aside', () => {
  const closePicture = vi.fn()
  renderHook(() => useCoversConversation(closePicture))
  const { rerender } = render(page())
  act(() => overlays.openSettings())
  act(() => overlays.openFromTag('secret-devices')) // names no place
  expect(overlays.settingsOpen).toBe(true)
  act(() => overlays.openFromTag('dm:kit'))
  expect([overlays.settingsOpen, navigate.mock.lastCall]).toEqual([false, ['dm:kit']])
  expect(closePicture).toHaveBeenCalledOnce()

  const settings = () => overlays.settingsOpen && (overlays.settingsAside ? 'aside' : 'shown')
  act(() => overlays.openSettings())
  rerender(page('me', true))
  expect(settings()).toBe('aside')
  rerender(page())
  expect(settings()).toBe('shown')
  rerender(page('me', true))
  act(() => overlays.openSettings())
  expect(settings()).toBe('shown')
})

test('a forward tells what it left behind', async () => {
  render(page())
  act(() => forwarder?.open(target('look', attachment('a'))))
  await dialogsLoaded()
  press('general Yard')
  const forwardOf = { ref: 'dm:ilvo', messageId: 'm1' }
  const sent = { type: 'channel-send', communityId: 'y', channelId: 'c', body: 'look', forwardOf }
  expect(server.takeSent()).toEqual([sent])
  expect(document.body.textContent).toContain('Forwarded to general — 1 image not forwarded')
  expect(screen.queryByRole('dialog')).toBeNull()
})

describe('a forward is called forwarded only once the server has it', () => {
  const told = () => document.body.textContent

  async function forwardTo(name: string | RegExp, authed: boolean) {
    server = playDomains({ connection: { authed, features: { forwarding: true, chatSendNonce: true } } })
    server.hear({ type: 'group-list', groups: [groupOf('g', ['Noor'], { name: 'Crew' })] })
    server.hear({ type: 'friend-list', friends: [friend('Kit')], incoming: [], outgoing: [] })
    render(page())
    act(() => forwarder?.open(target('look')))
    await dialogsLoaded()
    press(name)
    expect(told()).not.toContain('Forwarded to')
    return server.takeSent().find((frame) => frame.type === 'dm-send')?.clientNonce
  }

  test('offline it waits', async () => {
    const clientNonce = await forwardTo('Kit', false)
    expect(told()).toContain('Your forward to Kit is waiting for the connection.')
    server.hear({
      type: 'dm',
      message: { id: 'm2', fromUserId: 'me', toUserId: 'kit', body: 'look', ts: 2, clientNonce },
    })
    expect(told()).toContain('Forwarded to Kit')
  })

  test('a refusal is told with its reason', async () => {
    const clientNonce = await forwardTo('Kit', true)
    server.hear({ type: 'dm-rejected', toUserId: 'kit', clientNonce, reason: 'forward-unavailable' })
    expect(told()).toMatch(/Not forwarded to Kit\. .*the original/)
  })

  test('a row that goes with its group has not arrived', async () => {
    await forwardTo(/^Crew/, true)
    server.hear({ type: 'group-removed', groupId: 'g' })
    expect(told()).toContain('Not forwarded to Crew.')
  })
})

test('a copy leaves a secret chat only while that is allowed, and names no source', async () => {
  render(page())
  act(() => forwarder?.open({ ...target('hush'), ref: 'sdm:noor', plainCopy: true }))
  await dialogsLoaded()
  press('Kit')
  expect(document.body.textContent).toContain('Noor doesn’t allow forwarding')

  forwardOutAllowed.mockReturnValue(true)
  press('Kit')
  expect(server.takeSent()).toEqual([
    { type: 'dm-send', toUserId: 'kit', body: 'hush', clientNonce: expect.any(String) },
  ])
})
