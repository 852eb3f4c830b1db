import { renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { communityOf } from '../../shared/communities/test-records.ts'
import type { ChatMessage } from '../../shared/frames/index.ts'
import { groupOf } from '../domains/groups/test-groups.ts'
import { useNotifications } from '../domains/notifications/index.ts'
import { showSecretThread } from '../domains/secret/index.ts'
import { DEFAULT_NOTIFICATION_PREFS } from '../ground/prefs/index.ts'
import { countDroppedActions } from './dropped-actions.ts'
import { gatewayRouting } from './routing.ts'

const message: ChatMessage = { id: 'm1', fromUserId: 'ilvo', body: 'High water at nine', ts: 5, channelId: 'c1' }
const yard = communityOf('yard', { name: 'The yard', channels: [{ id: 'c1', name: 'slip' }] })

function setUp({ focused = true } = {}) {
  const calm = { dnd: false, inCall: false, activeConversation: null, incomingCall: null, outboundRinging: false }
  const { result } = renderHook(() => useNotifications({ ...calm, prefs: DEFAULT_NOTIFICATION_PREFS, activate() {} }))
  const notifyDm = vi.fn()
  const services = {
    selfId: 'me',
    toast: vi.fn(),
    notifications: { ...result.current, focused, notifyDm },
    session: null,
    listGroup: vi.fn(),
    selectGroup: vi.fn(),
    selectCommunity: vi.fn(),
    popInvites: vi.fn(),
  }
  return { ...services, notifyDm, route: gatewayRouting({ current: services }) }
}

test('a message is announced under its place, and muted by that place and not by its sender', () => {
  const { route, notifyDm } = setUp()
  route.onGroupMessage?.(message, groupOf('g1', ['me', 'ilvo', 'noor']), 'Ilvo', false)
  route.onChannelMessage?.(message, yard, 'Ilvo', true)
  route.onChannelMessage?.({ ...message, channelId: 'gone' }, yard, 'Ilvo', false)

  expect(notifyDm.mock.calls.map(([id, line, , tag, { mention }]) => [id, line, tag, mention])).toEqual([
    ['g1', 'Ilvo • ilvo & noor', 'group:g1', false],
    ['c1', 'Ilvo • #slip · The yard', 'channel:yard:c1', true],
    ['gone', 'Ilvo • #channel · The yard', 'channel:yard:gone', false],
  ])
})

test.each([
  [true, 'ilvo', false],
  [false, 'ilvo', true],
  [true, 'noor', true],
])(
  'focused %s with the secret thread of %s on screen, a secret message of ilvo notifies: %s',
  (focused, peer, told) => {
    const { route, notifyDm } = setUp({ focused })
    const undoEarlier = showSecretThread('teun')
    onTestFinished(showSecretThread(peer))
    undoEarlier()

    route.onSecretMessage?.('ilvo', 'Ilvo', 5, '')
    const expected = ['ilvo', 'Ilvo', 'Secret message', 'sdm:ilvo', { ts: 5, secret: true }]
    expect(notifyDm.mock.calls).toEqual(told ? [expected] : [])
  },
)

const lasting = (notice: string) => [notice, 'error', { ofAccount: false, key: notice }]

test('every kind of action that was given up is told, also after a sign-out', () => {
  const { route, toast } = setUp()
  route.onOutboxDrop?.({ ...countDroppedActions([]), messages: 2, edits: 1, settings: ['Bio', 'Name (Crew)'] })
  expect(toast.mock.calls).toEqual([
    ['Not saved, because it was changed elsewhere or couldn’t be sent any more: Bio, Name (Crew).', 'warn'],
    lasting("2 messages couldn't be sent — they never left this device while you were offline."),
    lasting("An edit couldn't be sent — it never left this device while you were offline."),
  ])
})

test('only a community that was created here opens its invite dialog', () => {
  const { route, selectCommunity, popInvites } = setUp()
  route.onCommunityCreated?.(yard, false)
  route.onCommunityCreated?.({ ...yard, id: 'club' }, true)
  expect([selectCommunity.mock.calls, popInvites.mock.calls]).toEqual([[['yard'], ['club']], [['club']]])
})
