import { expect, test, vi } from 'vitest'
import type { ChatMessage, ClientFrame, ServerFeatures } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { messageAt, messagesAt, timesOf } from '../../ground/chat/test-messages.ts'
import { createGroupSync } from './group-sync.ts'
import { groupOf } from './test-groups.ts'

const groupId = 'g'
const GROUP = groupOf(groupId, ['Ada', 'Me', 'Troll'])
const OTHER = groupOf('other', ['Me', 'Cy'])
const mentions = [{ userId: 'me', name: 'Me' }]

/** Connected, in two groups, and with Troll blocked. */
function testGroups() {
  const clock = manualClock()
  const options = {
    send: vi.fn((_frame: ClientFrame) => true),
    selfIdRef: { current: 'me' },
    blockedIdsRef: { current: new Set(['troll']) },
    isLive: () => true,
    lastInboundAt: () => null,
    forgetSend: vi.fn(),
    isFocused: vi.fn(() => true),
    onGroupMessage: vi.fn(),
    onGroupCreated: vi.fn(),
    onGroupError: vi.fn(),
    onGroupReadElsewhere: vi.fn(),
  }
  const sync = createGroupSync(() => options, { clock, random: () => 0.5 })
  const { handle } = sync
  const connect = (features: ServerFeatures = { chatSendNonce: true, jumpToMessage: true }) =>
    handle({ type: 'auth-ok', self: { id: 'me', username: 'Me#0001', displayName: 'Me' }, features })
  connect()
  handle({ type: 'group-list', groups: [GROUP, OTHER] })
  return {
    ...sync,
    ...sync.actions,
    ...options,
    clock,
    connect,
    get: sync.state.get,
    counts: () => [sync.state.get().groupUnread.g ?? 0, sync.state.get().groupMentionUnread.g ?? 0],
    takeSent: () => options.send.mock.calls.splice(0).flat(),
    receive: (ts: number, fields?: Partial<ChatMessage>) =>
      handle({ type: 'group-message', message: messageAt(ts, { groupId, ...fields }) }),
  }
}

test.each([
  ['a plain message', {}, 'closed', [1, 0], ['Ada', false]],
  ['a mention', { mentions }, 'unfocused', [1, 1], ['Ada', true]],
  ['a mention on screen', { mentions }, 'viewed', [0, 0], undefined],
  ['a mention by someone blocked', { mentions, fromUserId: 'troll' }, 'closed', [1, 0], undefined],
  ['a former member’s message', { fromUserId: 'gone' }, 'closed', [1, 0], ['Someone', false]],
  ['one’s own message', { fromUserId: 'me' }, 'closed', [0, 0], undefined],
])('%s is counted and notified as it should be, once', (_, fields, view, counts, notified) => {
  const groups = testGroups()
  if (view !== 'closed') groups.setActiveGroup(groupId)
  groups.isFocused.mockReturnValue(view !== 'unfocused')
  groups.receive(1, fields)
  groups.receive(1, fields)
  expect(groups.counts()).toEqual(counts)
  expect(groups.onGroupMessage.mock.calls.map((call) => call.slice(2))).toEqual(notified ? [notified] : [])
})

test('an edit that adds a mention recounts, and notifies unless its author is blocked', () => {
  const { receive, handle, counts, onGroupMessage } = testGroups()
  receive(1)
  receive(2, { fromUserId: 'troll' })
  onGroupMessage.mockClear()
  const edit = { type: 'group-edited', groupId, body: '@Me', editedAt: 9, mentionsAdded: mentions } as const
  handle({ ...edit, messageId: 'm2' })
  handle({ ...edit, messageId: 'm1', mentionUnread: 4 })
  expect(counts()).toEqual([2, 2])
  expect(onGroupMessage.mock.calls).toMatchObject([[{ id: 'm1', body: '@Me' }, GROUP, 'Ada', true]])
})

test('a create is answered only by a new group of one’s own, and not after an error', () => {
  const { createGroup, handle, onGroupCreated, onGroupError } = testGroups()
  const upsert = (id: string, owner: string) => handle({ type: 'group-upsert', group: groupOf(id, [owner]) })
  createGroup(['ada'])
  upsert('other', 'Me')
  upsert('invited', 'Ada')
  upsert('made', 'Me')
  upsert('made elsewhere', 'Me')
  createGroup(['eve'])
  handle({ type: 'group-error', error: 'No.' })
  upsert('made elsewhere later', 'Me')
  expect(onGroupCreated.mock.calls).toMatchObject([[{ id: 'made' }]])
  expect(onGroupError.mock.calls).toEqual([['No.']])
})

test.each([
  ['sent on a connection that was cut has no answer later', true, []],
  ['waited for the connection is answered on it', false, [[{ id: 'made' }]]],
])('a create that %s', (_, isWritten, created) => {
  const { createGroup, connect, handle, onGroupCreated, send } = testGroups()
  send.mockReturnValueOnce(isWritten)
  createGroup(['ada'])
  connect()
  handle({ type: 'group-upsert', group: groupOf('made', ['Me']) })
  expect(onGroupCreated.mock.calls).toMatchObject(created)
})

test.each([
  ['removed', { type: 'group-removed', groupId }, {}],
  ['no longer listed', { type: 'group-list', groups: [OTHER] }, { pendingGroupSends: expect.anything() }],
] as const)('of a group that is %s nothing stays or comes back', (_, frame, kept) => {
  const groups = testGroups()
  const { handle, get } = groups
  const before = get()
  groups.setActiveGroup(groupId)
  groups.setActiveGroup(null)
  handle({ type: 'group-history', groupId, messages: messagesAt([1]), reads: [{ userId: 'ada', upToTs: 1 }] })
  groups.receive(2, { mentions })
  handle({ type: 'group-pins', groupId, messages: [] })
  handle({ type: 'group-typing', groupId, fromUserId: 'ada', isTyping: true })
  handle({ type: 'group-call-state', groupId, participantIds: ['ada'] })
  groups.landOnGroupMessage(groupId, 'm1')
  groups.sendGroupMessage(groupId, 'hi')
  groups.takeSent()

  handle(frame.type === 'group-list' ? { ...frame, groups: [...frame.groups] } : frame)
  groups.clock.advance(6000)
  groups.connect()
  expect(get()).toEqual({ ...before, groups: { other: OTHER }, ...kept })
  expect(groups.takeSent()).toEqual([])
})

test('what changes nothing keeps the state, and presence changes only its member', () => {
  const { handle, get } = testGroups()
  handle({ type: 'group-receipt', groupId, userId: 'ada', upToTs: 5 })
  const before = get()
  handle({ type: 'group-list', groups: structuredClone([GROUP, OTHER]) })
  handle({ type: 'presence', userId: 'ada', status: 'online' })
  handle({ type: 'presence', userId: 'nobody', status: 'busy' })
  handle({ type: 'group-receipt', groupId, userId: 'ada', upToTs: 4 })
  handle({ type: 'group-typing', groupId, fromUserId: 'ada', isTyping: false })
  handle({ type: 'group-call-state', groupId, participantIds: [] })
  handle({ type: 'group-removed', groupId: 'unknown' })
  expect(get()).toBe(before)

  handle({ type: 'presence', userId: 'ada', status: 'offline', lastSeen: 7 })
  expect(get().groups.g?.members[0]).toMatchObject({ status: 'offline', lastSeen: 7 })
  expect(get().groups.g?.members[1]).toBe(before.groups.g?.members[1])
  expect(get().groups.other).toBe(before.groups.other)
})

test('each member’s typing mark clears itself 6 s after it was last set', () => {
  const { handle, get, clock } = testGroups()
  for (const fromUserId of ['ada', 'troll']) {
    handle({ type: 'group-typing', groupId, fromUserId, isTyping: true })
    clock.advance(3000)
  }
  expect(get().groupTyping).toEqual({ g: { ada: false, troll: true } })
})

test('a read is sent once, and again after a reconnect that shows it was lost', () => {
  const { setActiveGroup, sendGroupRead, handle, takeSent, counts } = testGroups()
  const read = { type: 'group-read', groupId, upToTs: 100 }
  setActiveGroup(groupId)
  handle({ type: 'group-history', groupId, messages: [] })
  for (const upToTs of [100, 100, 90]) sendGroupRead(groupId, upToTs)
  expect(takeSent()).toEqual([read])
  handle({ type: 'group-list', groups: [GROUP] })
  sendGroupRead(groupId, 100)
  expect(takeSent()).toEqual([read])

  handle({ type: 'group-list', groups: [GROUP] })
  handle({ type: 'conversation-list', conversations: [{ id: groupId, kind: 'group', unread: 5, lastActivityTs: 1 }] })
  expect([takeSent(), counts()]).toEqual([[read], [0, 0]])
})

test('a read on another device only lowers the counts', () => {
  const { handle, counts, onGroupReadElsewhere } = testGroups()
  const summary = { id: groupId, kind: 'group', unread: 3, mentionUnread: 1, lastActivityTs: 1 } as const
  handle({ type: 'conversation-list', conversations: [summary] })
  handle({ type: 'read-elsewhere', kind: 'dm', id: groupId, upToTs: 1 })
  handle({ type: 'read-elsewhere', kind: 'group', id: groupId, upToTs: 2, unread: 5, mentionUnread: 0 })
  expect([counts(), onGroupReadElsewhere.mock.calls]).toEqual([[3, 0], [[groupId, 2]]])
})

test('only an awaited jump page is shown, and a send from there returns to the present', () => {
  const { handle, receive, jumpToGroupMessage, sendGroupMessage, get, takeSent } = testGroups()
  const window = { type: 'group-history', groupId, messages: messagesAt([1, 2]), hasMoreNewer: true } as const
  receive(90)
  handle({ ...window, aroundId: 'm1' })
  expect(timesOf(get().groupMessages.g)).toEqual([90])

  jumpToGroupMessage(groupId, 'm1')
  handle({ ...window, aroundId: 'm1' })
  sendGroupMessage(groupId, 'hi')
  takeSent()
  receive(91, { fromUserId: 'me', clientNonce: get().pendingGroupSends.g?.[0]?.nonce })
  expect(get().pendingGroupSends.g).toMatchObject([{ sentId: 'm91' }])
  expect([timesOf(get().groupMessages.g), takeSent()]).toEqual([[1, 2], [{ type: 'group-history-req', groupId }]])
})

test('a reconnect announces the own call again; a server without nonces gets no rows', () => {
  const groups = testGroups()
  groups.sendGroupCallJoin(groupId)
  groups.sendGroupCallLeave('other')
  groups.handle({ type: 'group-call-state', groupId, participantIds: ['me'] })
  groups.takeSent()
  groups.connect({})
  groups.sendGroupMessage(groupId, 'hi')
  expect(groups.takeSent()).toEqual([
    { type: 'group-call-join', groupId },
    { type: 'group-send', groupId, body: 'hi' },
  ])
  expect([groups.get().groupCalls, groups.get().pendingGroupSends]).toEqual([{}, {}])
})

test('an empty page that came after leaving doesn’t hide the older history from someone who is added again', () => {
  const groups = testGroups()
  groups.handle({ type: 'group-removed', groupId })
  groups.handle({ type: 'group-history', groupId, messages: [], hasMore: false })
  groups.handle({ type: 'group-upsert', group: GROUP })
  for (const ts of [10, 20]) groups.receive(ts)
  groups.handle({ type: 'group-history', groupId, messages: messagesAt([20]), hasMore: true })
  expect(groups.get().groupHasMore[groupId]).toBe(true)
})
