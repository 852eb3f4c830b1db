import { act, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { PERM } from '../../../shared/permissions.ts'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { isOnboarded, markOnboarded } from '../../ground/prefs/index.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import type { GlobalSearchPanel } from '../../screens/search/index.ts'
import { playMain } from '../../test-bridge.ts'
import { type ForwardMessageModal, ForwardProvider, useForwardMessage } from '../../widgets/forwarding/index.ts'
import { attachment, friend, target } from '../../widgets/forwarding/test-forwards.ts'
import { playDomains } from '../test-domains.tsx'
import { AppOverlays } from './AppOverlays.tsx'
import { type Overlays, useAppOverlays } from './use-app-overlays.ts'

// The domains, and the screens that the overlays open, are played.
const played = {
  sendDm: vi.fn(),
  sendChannelMessage: vi.fn(),
  landOnMessage: vi.fn(),
  addGroupMember: vi.fn(),
  forwardOutAllowed: vi.fn(),
}
vi.mock('../../screens/community/dialogs.ts', () => ({
  CreateCommunityModal: null,
  AddBotModal: null,
  JoinCommunityModal: ({ initialCode }: { initialCode?: string }) => (
    <input aria-label="Invite code" defaultValue={initialCode} />
  ),
}))
vi.mock('../../screens/chats/group-thread.ts', () => ({ GroupThreadHost: () => null }))
vi.mock('../../screens/search/panel.ts', () => ({
  GlobalSearchPanel: ({ onOpen }: ComponentProps<NonNullable<typeof GlobalSearchPanel>>) => (
    <input type="button" value="A hit" onClick={() => onOpen('dm:kit', 'm7')} />
  ),
}))
vi.mock('../../widgets/forwarding/dialog.ts', () => ({
  ForwardMessageModal: ({ destinations, onConfirm }: ComponentProps<NonNullable<typeof ForwardMessageModal>>) =>
    [...destinations, { ref: 'chan:x', kind: 'channel', id: 'x', name: 'left' } as const].map((to) => (
      <input key={to.ref} type="button" value={`To ${to.name}`} onClick={() => onConfirm(to)} />
    )),
}))

const channels = [{ id: 'c', name: 'general', kind: 'text' }] as const
const yard = communityOf('y', { name: 'Yard', channels, myPerms: { community: PERM.VIEW | PERM.POST, channels: {} } })

let server: ReturnType<typeof playDomains>
let overlays: Overlays
let forwarder: ReturnType<typeof useForwardMessage>
const navigate = vi.fn()

function Root({ id, inCall }: { id: string | null; inCall: boolean }) {
  overlays = useAppOverlays({ selfId: id, inCall, navigate })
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
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

const dialogsLoaded = () => act(vi.dynamicImportSettled)

beforeEach(() => {
  vi.resetAllMocks()
  server = playDomains({
    connection: { features: { forwarding: true, search: true } },
    dms: played,
    friends: { friends: ['Kit', 'Noor'].map(friend) },
    groups: { ...played, groups: { g: groupOf('g', ['Kit'], { name: 'Crew' }) } },
    communities: { ...played, communities: { y: yard } },
    secretDms: { controller: { ...played, state: { byPeer: {} } } },
  })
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
  expect(['Create group', 'A hit', 'To Kit'].map(button)).not.toContain(null)
  rerender(page('ada'))
  expect(screen.queryAllByRole('button')).toEqual([])
})

test('an invite link waits for a sign-in, gives way to the next link, and leaves with its account', () => {
  markOnboarded('ada')
  const main = playMain()
  const follow = (code: string) => act(() => main.push(CH.notify.inviteLink, code))
  const code = () => screen.queryByLabelText<HTMLInputElement>('Invite code')?.value
  const { rerender } = render(page(null))
  follow('FIRST')
  rerender(page())
  expect(code()).toBe('FIRST')

  fireEvent.change(screen.getByLabelText('Invite code'), { target: { value: 'TYPED' } })
  follow('SECOND')
  expect(code()).toBe('SECOND')
  rerender(page(null))
  rerender(page('ada'))
  expect(code()).toBeUndefined()
})

test('only friends outside a group are offered to it', async () => {
  render(page())
  act(() => overlays.openAddToGroup?.('g'))
  await dialogsLoaded()
  expect(button('Kit')).toBeNull()
  press('Noor')
  press('Add')
  expect(played.addGroupMember).toHaveBeenCalledExactlyOnceWith('g', 'noor')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('search and forwarding are offered only where the server has them', () => {
  server.play({ connection: { features: {} } })
  render(page())
  expect(fireEvent.keyDown(window, { key: 'F', ctrlKey: true, shiftKey: true })).toBe(true)
  expect([overlays.searchOpen, forwarder]).toEqual([false, null])
})

test('a search hit is landed on before its conversation opens', () => {
  render(page())
  fireEvent.keyDown(window, { key: 'F', ctrlKey: true, shiftKey: true })
  press('A hit')
  expect(played.landOnMessage).toHaveBeenCalledWith('kit', 'm7')
  expect(played.landOnMessage).toHaveBeenCalledBefore(navigate)
  expect(button('A hit')).toBeNull()
})

test('a forward stays open over a vanished channel, and tells what it left behind', async () => {
  render(page())
  act(() => forwarder?.open(target('look', attachment('a'))))
  await dialogsLoaded()
  press('To left')
  expect(document.body.textContent).toContain('that channel is no longer available')

  press('To general')
  const forwardOf = { ref: 'dm:ilvo', messageId: 'm1' }
  expect(played.sendChannelMessage).toHaveBeenCalledExactlyOnceWith('y', 'c', 'look', { forwardOf })
  expect(document.body.textContent).toContain('Forwarded to general — 1 image not forwarded')
  expect(button('To general')).toBeNull()
})

test('a copy leaves a secret chat only while that is allowed, and names no source', async () => {
  render(page())
  act(() => forwarder?.open({ ...target('hush'), ref: 'sdm:noor', plainCopy: true }))
  await dialogsLoaded()
  press('To Kit')
  expect(document.body.textContent).toContain('Noor doesn’t allow forwarding')

  played.forwardOutAllowed.mockReturnValue(true)
  press('To Kit')
  expect(played.sendDm).toHaveBeenCalledExactlyOnceWith('kit', 'hush', undefined)
})
