import { expect, test, vi } from 'vitest'
import { communityOf, memberOf, roleOf } from '../../../shared/communities/test-records.ts'
import { DAY_MS } from '../../../shared/days.ts'
import { type ChatMessage, type ClientFrame, parseFrame, type ServerFrame } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { PERM } from '../../../shared/permissions.ts'
import { messageAt, messagesAt, timesOf } from '../../ground/chat/test-messages.ts'
import { PlainOutbox } from '../../ground/gateway/plain-outbox.ts'
import { createCommunitySync } from './community-sync.ts'

const communityId = 'yard'
const channelId = 'talk'
const TALK = { communityId, channelId }
const BOT = { botId: 'echo', name: 'Echo', online: true, permissions: 3, scoped: false }
const YARD = communityOf(communityId, { channels: [{ id: channelId }, { id: 'dock', kind: 'voice' }], bots: [BOT] })
const CLUB = communityOf('club', { channels: [{ id: 'bar' }] })
const MEMBERS = [memberOf('Ada', { roleIds: ['mod'] }), memberOf('Me')]
const mentions = [{ userId: 'me', name: 'Me' }]

/** Connected, in two communities, and with Troll blocked. Frames pass the readers, as they do from a socket. */
function testCommunities() {
  const clock = manualClock()
  const options = {
    send: vi.fn((_frame: ClientFrame) => true),
    selfIdRef: { current: 'me' },
    blockedIdsRef: { current: new Set(['troll']) },
    isLive: () => true,
    lastInboundAt: () => null,
    forgetSend: vi.fn(),
    onChannelMessage: vi.fn(),
    onCommunityCreated: vi.fn(),
    onCommunityError: vi.fn(),
    onChannelReadElsewhere: vi.fn(),
  }
  const { state, actions, handle, reset, settingOf, isDone } = createCommunitySync(() => options, {
    clock,
    random: () => 0.5,
  })
  const hear = (...frames: ServerFrame[]) => {
    for (const frame of frames) handle(parseFrame(JSON.stringify(frame)) ?? expect.unreachable())
  }
  const self = { id: 'me', username: 'Me#0001', displayName: 'Me' }
  const connect = () => hear({ type: 'auth-ok', self, features: { chatSendNonce: true, jumpToMessage: true } })
  connect()
  hear({ type: 'community-list', communities: [YARD, CLUB] })
  return {
    ...actions,
    ...options,
    clock,
    hear,
    connect,
    reset,
    settingOf,
    isDone,
    get: state.get,
    counts: () => [state.get().channelUnread.talk ?? 0, state.get().channelMentionUnread.talk ?? 0],
    takeSent: () => options.send.mock.calls.splice(0).flat(),
    loadRoster: () => hear({ type: 'community-roster', communityId, members: MEMBERS }),
    receive: (ts: number, fields?: Partial<ChatMessage>) =>
      hear({ type: 'channel-message', message: messageAt(ts, { ...TALK, ...fields }) }),
  }
}

test.each<[string, Partial<ChatMessage>, number[], unknown[]]>([
  ['a mention', { mentions }, [1, 1], [['Ada', true]]],
  ['a mention by someone blocked', { mentions, fromUserId: 'troll' }, [1, 0], []],
  ['a stranger’s message', { fromUserId: 'gone' }, [1, 0], [['Someone', false]]],
  ['a bot’s message', { fromUserId: 'echo', fromKind: 'bot' }, [1, 0], [['Echo (bot)', false]]],
  ['a removed bot’s message', { fromUserId: 'ada', fromKind: 'bot' }, [1, 0], [['Deleted bot', false]]],
])('%s is counted and notified once', (_, fields, expected, notified) => {
  const { loadRoster, receive, counts, onChannelMessage } = testCommunities()
  loadRoster()
  receive(1, fields)
  receive(1, fields)
  expect(counts()).toEqual(expected)
  expect(onChannelMessage.mock.calls.map((call) => call.slice(2))).toEqual(notified)
})

test('the first messages of a community wait for the roster that names their authors, but not for long', () => {
  const { receive, hear, loadRoster, takeSent, clock, onChannelMessage } = testCommunities()
  const takeNames = () => onChannelMessage.mock.calls.splice(0).map(([{ ts }, , name]) => [ts, name])
  receive(1)
  receive(2, { fromUserId: 'me' })
  receive(3)
  expect([takeNames(), takeSent()]).toEqual([[], [{ type: 'community-roster-req', communityId }]])
  loadRoster()
  expect(takeNames()).toEqual([
    [1, 'Ada'],
    [3, 'Ada'],
  ])

  receive(4, { communityId: 'club', channelId: 'bar' })
  clock.advance(3000)
  expect(takeNames()).toEqual([[4, 'Someone']])
  hear({ type: 'community-roster', communityId: 'club', members: MEMBERS })
  clock.advance(3000)
  expect(takeNames()).toEqual([])
})

test('the list seeds the counts but for the channel on screen; cuts and reads only lower them', () => {
  const { hear, counts, setActiveChannel, onChannelReadElsewhere } = testCommunities()
  const unread = communityOf(communityId, { channels: [{ id: channelId, unread: 5, mentionUnread: 9 }] })
  const steps: [ServerFrame, number[]][] = [
    [{ type: 'community-list', communities: [unread] }, [5, 5]],
    [{ type: 'channel-pruned', channelId, before: 1 }, [5, 5]],
    [{ type: 'channel-pruned', channelId, before: 1, mentionUnread: 4 }, [5, 4]],
    [{ type: 'channel-pruned', channelId, before: 1, unread: 3 }, [3, 3]],
    [{ type: 'channel-pruned', channelId, before: 1, unread: 8, mentionUnread: 8 }, [3, 3]],
    [{ type: 'read-elsewhere', kind: 'group', id: channelId, upToTs: 6 }, [3, 3]],
    [{ type: 'read-elsewhere', kind: 'channel', id: channelId, upToTs: 7 }, [0, 0]],
  ]
  for (const [frame, expected] of steps) {
    hear(frame)
    expect(counts()).toEqual(expected)
  }
  expect(onChannelReadElsewhere.mock.calls).toEqual([[communityId, channelId, 7]])

  hear({ type: 'channel-history', communityId, channelId, messages: [] })
  setActiveChannel(TALK)
  hear({ type: 'community-list', communities: [unread] })
  expect(counts()).toEqual([0, 0])
})

test.each<ServerFrame>([
  { type: 'community-removed', communityId },
  { type: 'community-list', communities: [CLUB] },
])('after $type nothing of a community stays, and a reconnect asks nothing about it', (frame) => {
  const yard = testCommunities()
  const before = yard.get()
  yard.setActiveChannel(TALK)
  yard.setActiveChannel(null)
  yard.sendVoiceJoin(communityId, 'dock')
  yard.sendChannelMessage(communityId, channelId, 'hi')
  yard.landOnChannelMessage(channelId, 'm1')
  yard.requestCommunityOverrides(communityId)
  yard.loadRoster()
  yard.receive(2, { mentions })
  yard.hear(
    { type: 'channel-history', channelId, messages: messagesAt([1]), reads: [{ userId: 'ada', upToTs: 1 }] },
    { type: 'channel-pins', channelId, messages: [] },
    { type: 'channel-typing', channelId, fromUserId: 'echo', fromKind: 'bot', isTyping: true },
    { type: 'community-overrides', communityId, channels: [{ channelId, overrides: [] }] },
    { type: 'voice-state', channelId: 'dock', participantIds: ['me'] },
    { type: 'community-invites', communityId, invites: [] },
    { type: 'community-bans', communityId, bans: [] },
    { type: 'community-audit', communityId, entries: [], more: false },
    { type: 'community-invite-info', code: 'A', valid: true, communityId, reason: 'already-member' },
  )
  expect(yard.get().channelTyping).toEqual({ talk: { 'bot:echo': true } })
  yard.takeSent()

  yard.hear(frame)
  yard.clock.advance(6000)
  expect(yard.get()).toEqual({ ...before, communities: { club: CLUB }, communityPerms: { club: CLUB.myPerms } })
  yard.connect()
  expect(yard.takeSent()).toEqual([])
})

test('a channel that is hidden loses its messages, and other communities keep theirs', () => {
  const { receive, hear, get } = testCommunities()
  receive(1)
  receive(2, { communityId: 'club', channelId: 'bar' })
  hear({ type: 'community-upsert', community: { ...YARD, channels: [] } })
  expect([Object.keys(get().channelMessages), get().channelUnread]).toEqual([['bar'], { bar: 1 }])
})

test('a reconnect joins the voice channel again and renews the open channel; other rosters when they are opened', () => {
  const { hear, connect, takeSent, get, ...yard } = testCommunities()
  yard.loadRoster()
  hear(
    { type: 'community-roster', communityId: 'club', members: [] },
    { type: 'voice-state', channelId: 'dock', participantIds: ['ada'] },
  )
  yard.setActiveChannel(TALK)
  yard.sendVoiceJoin(communityId, 'dock')
  yard.sendVoiceLeave(communityId, 'another')
  takeSent()
  connect()
  expect(get().voiceStates).toEqual({})
  yard.loadRoster()
  yard.setActiveChannel(TALK)
  yard.setActiveChannel({ communityId: 'club', channelId: 'bar' })
  expect(takeSent()).toEqual([
    { type: 'voice-join', communityId, channelId: 'dock' },
    { type: 'channel-history-req', ...TALK },
    { type: 'community-roster-req', communityId },
    { type: 'community-roster-req', communityId: 'club' },
  ])
})

test('a first roster that was lost with its socket is asked for again', () => {
  const { setActiveChannel, requestRoster, connect, takeSent } = testCommunities()
  setActiveChannel(TALK)
  requestRoster(communityId)
  takeSent()
  connect()
  expect(takeSent()).toContainEqual({ type: 'community-roster-req', communityId })
})

test('a jump page that comes too late leaves no hole; writing in a jumped window returns to the present', () => {
  const { hear, get, clock, jumpToChannelMessage, receive, takeSent } = testCommunities()
  const jumpPage: ServerFrame = {
    type: 'channel-history',
    channelId,
    messages: messagesAt([100]),
    aroundId: 'm100',
    hasMoreNewer: true,
  }
  hear({ type: 'channel-history', channelId, messages: messagesAt([950]), hasMore: true })
  jumpToChannelMessage(communityId, channelId, 'm100')
  clock.advance(20_000)
  hear(jumpPage)
  expect(timesOf(get().channelMessages.talk ?? [])).toEqual([950])

  jumpToChannelMessage(communityId, channelId, 'm100')
  hear(jumpPage)
  takeSent()
  receive(951, { fromUserId: 'me' })
  expect([timesOf(get().channelMessages.talk ?? []), takeSent()]).toEqual([
    [100],
    [{ type: 'channel-history-req', ...TALK }],
  ])
})

test('retention drops old messages, their pins and their quoted words, with an hour of slack', () => {
  const { hear, get, clock } = testCommunities()
  clock.advance(2 * DAY_MS)
  const old = messageAt(clock.now() - DAY_MS - 3_600_001)
  const reply = messageAt(clock.now() - DAY_MS - 1, { replyTo: { id: old.id, body: 'words' } })
  hear(
    { type: 'channel-history', channelId, messages: [old, reply], hasMore: true },
    { type: 'channel-pins', channelId, messages: [old] },
    { type: 'community-upsert', community: { ...YARD, channelRetentionDays: 1 } },
  )
  expect(get().channelMessages.talk).toEqual([{ ...reply, replyTo: { id: old.id, deleted: true } }])
  expect([get().channelPins.talk, get().channelHasMore.talk]).toEqual([[], false])
})

test('a join whose answer was lost opens its community when the next connection lists it', () => {
  const { hear, connect, acceptCommunityInvite, isDone, onCommunityCreated } = testCommunities()
  const accept: ClientFrame = { type: 'community-invite-accept', code: 'A' }
  hear({ type: 'community-invite-info', code: 'A', valid: true, communityId: 'joined' })
  acceptCommunityInvite('A')
  connect()
  expect(isDone(accept)).toBe(false)
  hear({ type: 'community-list', communities: [YARD, CLUB, communityOf('elsewhere'), communityOf('joined')] })
  expect(isDone(accept)).toBe(true)
  expect(onCommunityCreated.mock.calls).toMatchObject([[{ id: 'joined' }, false]])
})

test('after a reconnect a setting is fresh once the communities are listed, and an override once it was asked for', () => {
  const { hear, connect, settingOf } = testCommunities()
  const features: ClientFrame = { type: 'community-update', communityId, disabledFeatures: ['invites'] }
  const bot: ClientFrame = { type: 'community-bot-install', communityId, botId: 'echo', permissions: 1 }
  const override: ClientFrame = { type: 'channel-set-override', ...TALK, roleId: 'mod', allow: 1, deny: 0 }
  const myPerms = { community: PERM.MANAGE_ROLES, channels: {} }
  const withRole = { ...YARD, roles: [roleOf('mod', 1)], disabledFeatures: ['voice'], myPerms }
  const overrides = (deny: number): ServerFrame => ({
    type: 'channel-overrides',
    ...TALK,
    overrides: [{ roleId: 'mod', allow: 0, deny }],
  })
  hear({ type: 'community-list', communities: [withRole] }, overrides(1))
  connect()
  const settings = () => [features, bot, override].map((frame) => settingOf(frame))
  expect(settings()).toMatchObject([
    { isFresh: false, held: { disabledFeatures: ['voice'] } },
    { isFresh: false, held: { installed: true, permissions: 3 } },
    { isFresh: false, held: { deny: 1 }, reads: [{ type: 'channel-overrides-req', ...TALK }] },
  ])

  hear({ type: 'community-list', communities: [{ ...withRole, bots: [] }] })
  expect(settings()).toMatchObject([
    { isFresh: true },
    { isFresh: true, held: { installed: false } },
    { isFresh: false },
  ])
  hear(overrides(2))
  expect(settingOf(override)).toMatchObject({ isFresh: true, held: { allow: 0, deny: 2 } })

  hear({ type: 'community-upsert', community: { ...withRole, myPerms: { community: 0, channels: {} } } })
  expect(settingOf(override)).toMatchObject({ isFresh: true, held: null })
})

test('of a role, a channel and the features only what the person changed is written; a removed bot stays away', () => {
  const { hear, settingOf } = testCommunities()
  const roles = (permissions: number) => [roleOf('mod', 1, permissions)]
  const [write, onDrop] = [vi.fn((_frame: ClientFrame) => true), vi.fn()]
  const outbox = new PlainOutbox({ settingOf, onDrop })
  const inYard = { communityId }
  hear({ type: 'community-list', communities: [{ ...YARD, roles: roles(PERM.KICK), disabledFeatures: ['voice'] }] })
  const changes: ClientFrame[] = [
    { type: 'community-role-update', ...inYard, roleId: 'mod', permissions: 0 },
    { type: 'community-update', ...inYard, disabledFeatures: ['voice', 'invites'] },
    { type: 'community-bot-install', ...inYard, botId: 'echo', permissions: PERM.VIEW },
  ]
  for (const frame of changes) outbox.send(frame, () => false)

  hear({
    type: 'community-list',
    communities: [{ ...YARD, roles: roles(PERM.KICK | PERM.BAN), disabledFeatures: ['unknown'], bots: [] }],
  })
  outbox.resend(write)
  expect(write.mock.calls.flat()).toMatchObject([
    { ...changes[0], permissions: PERM.BAN },
    { ...changes[1], disabledFeatures: ['unknown', 'invites'] },
  ])
  expect(onDrop.mock.calls).toMatchObject([[[{ msg: changes[2] }]]])
})

test('adding a bot decides all of its rights, and whoever added it with others is told', () => {
  const { hear, settingOf } = testCommunities()
  const onDrop = vi.fn()
  const outbox = new PlainOutbox({ settingOf, onDrop })
  const withBots = (...bots: (typeof BOT)[]) => hear({ type: 'community-list', communities: [{ ...YARD, bots }] })
  withBots()
  outbox.send({ type: 'community-bot-install', communityId, botId: 'echo', permissions: PERM.VIEW }, () => false)
  withBots({ ...BOT, permissions: PERM.VIEW | PERM.ADD_REACTIONS })
  outbox.resend(() => true)
  expect(onDrop.mock.calls).toMatchObject([[[{ lost: [expect.stringContaining('Add reactions')] }]]])
})

test('a bot is kept to the channels that were chosen offline, also when its rights are changed after that', () => {
  const { hear, settingOf } = testCommunities()
  const write = vi.fn((_frame: ClientFrame) => true)
  const outbox = new PlainOutbox({ settingOf })
  const install = { type: 'community-bot-install', communityId, botId: 'echo' } as const
  const limit = { ...install, permissions: BOT.permissions, channelIds: [channelId] }
  for (const change of [limit, { ...install, permissions: PERM.VIEW, channelIds: undefined }])
    outbox.send(change, () => false)
  hear({ type: 'community-list', communities: [YARD] })
  outbox.resend(write)
  expect(write.mock.calls.flat()).toMatchObject([limit, { permissions: PERM.VIEW }])
})

test('two changes of a channel’s permissions that waited both arrive, the second over the first', () => {
  const { hear, settingOf } = testCommunities()
  const myPerms = { community: PERM.MANAGE_ROLES, channels: {} }
  const write = vi.fn((_frame: ClientFrame) => true)
  const outbox = new PlainOutbox({ settingOf, watchDelivery: () => () => false })
  const override = (deny: number) =>
    ({ type: 'channel-set-override', ...TALK, roleId: 'mod', allow: 0, deny }) satisfies ClientFrame
  hear({ type: 'community-list', communities: [{ ...YARD, roles: [roleOf('mod', 1)], myPerms }] })
  hear({ type: 'channel-overrides', ...TALK, overrides: [] })
  outbox.send(override(PERM.VIEW), () => false)
  const { deny } = outbox.expected(override(0))
  outbox.send(override(deny | PERM.POST), () => false)
  outbox.resend(write)
  expect(write.mock.calls.flat()).toMatchObject([override(PERM.VIEW), override(PERM.VIEW | PERM.POST)])
})

test.each([
  ['goes if nobody moved any', false, ['a', 'b', 'c'], [1, 0]],
  ['gives way to a newer one', false, ['a', 'c', 'b'], [0, 1]],
  ['is known to have arrived, with voice channels between the others', true, ['b', 'a', 'c'], [0, 0]],
])('an order of channels %s', (_, wasWritten, now, outcome) => {
  const { hear, connect, settingOf } = testCommunities()
  const [write, onDrop] = [vi.fn((_frame: ClientFrame) => true), vi.fn()]
  const outbox = new PlainOutbox({ settingOf, onDrop })
  const inOrder = ([first = '', second = '', third = '']: string[]): ServerFrame => {
    const channels = [{ id: first }, { id: 'dock', kind: 'voice' as const }, { id: second }, { id: third }]
    return { type: 'community-list', communities: [communityOf(communityId, { channels })] }
  }
  hear(inOrder(['a', 'b', 'c']))
  outbox.send({ type: 'channel-reorder', communityId, orderedChannelIds: ['b', 'a', 'c', 'dock'] }, () => wasWritten)
  outbox.socketLost()
  connect()
  hear(inOrder(now))
  outbox.resend(write)
  expect([write.mock.calls.length, onDrop.mock.calls.length]).toEqual(outcome)
})

test('a create and a join that are both pending each get their own community, whatever else is refused', () => {
  const { hear, createCommunity, acceptCommunityInvite, onCommunityCreated, onCommunityError } = testCommunities()
  const arrive = (id: string, ownerId: string) =>
    hear({ type: 'community-upsert', community: communityOf(id, { ownerId }) })
  hear({ type: 'community-invite-info', code: 'A', valid: true, communityId: 'joined' })
  createCommunity('Firm', 'company')
  acceptCommunityInvite('A')
  hear({ type: 'community-error', error: 'No.', for: 'channel-create' })
  arrive('joined elsewhere', 'ada')
  arrive('joined', 'ada')
  arrive('made', 'me')
  arrive('made elsewhere', 'me')
  expect(onCommunityCreated.mock.calls).toMatchObject([
    [{ id: 'joined' }, false],
    [{ id: 'made' }, true],
  ])
  expect(onCommunityError.mock.calls).toEqual([['No.'], [expect.stringContaining("doesn't support company")]])
})

test.each([
  ['sent on a connection that was cut has no answer later', true, []],
  ['waited for the connection is answered on it', false, [[{ id: 'made' }, true]]],
])('a create that %s', (_, isWritten, created) => {
  const { hear, connect, createCommunity, onCommunityCreated, send } = testCommunities()
  send.mockReturnValueOnce(isWritten)
  createCommunity()
  connect()
  hear({ type: 'community-list', communities: [YARD, CLUB] })
  hear({ type: 'community-upsert', community: communityOf('made', { ownerId: 'me' }) })
  expect(onCommunityCreated.mock.calls).toMatchObject(created)
})

test.each([
  ['community-create', [false]],
  ['community-invite-accept', [true]],
  [undefined, []],
])('a refusal for %s ends the wait that it is about', (forType, settled) => {
  const { hear, createCommunity, acceptCommunityInvite, onCommunityCreated } = testCommunities()
  createCommunity()
  acceptCommunityInvite('A')
  hear({ type: 'community-error', error: 'No.', for: forType })
  for (const ownerId of ['ada', 'me']) hear({ type: 'community-upsert', community: communityOf(ownerId, { ownerId }) })
  expect(onCommunityCreated.mock.calls.map(([, created]) => created)).toEqual(settled)
})

test('a refusal goes once to its latest claimant, also after a reset; any other to the root', () => {
  const { hear, reset, claimCommunityError, onCommunityError } = testCommunities()
  const [first, second] = [vi.fn(), vi.fn()]
  const releaseFirst = claimCommunityError('community-bot-install', 'echo', first)
  claimCommunityError('community-bot-install', 'echo', second)
  releaseFirst()
  reset()
  for (const [error, ref] of [
    ['a', 'other'],
    ['b', 'echo'],
    ['c', 'echo'],
  ] as const) {
    hear({ type: 'community-error', error, for: 'community-bot-install', ref })
  }
  expect([first, second, onCommunityError].map(({ mock }) => mock.calls.flat())).toEqual([[], ['b'], ['a', 'c']])
})

test('what changes nothing keeps the state, and a change keeps every other member', () => {
  const { hear, get, loadRoster } = testCommunities()
  loadRoster()
  const before = get()
  loadRoster()
  hear(
    { type: 'community-list', communities: [YARD, CLUB] },
    { type: 'presence', userId: 'ada', status: 'online' },
    { type: 'community-bot-status', communityId, botId: 'echo', online: true },
    { type: 'community-member-delta', communityId: 'club', added: MEMBERS },
    { type: 'community-role-upsert', communityId: 'unknown', role: roleOf('mod', 1) },
    { type: 'voice-state', channelId: 'dock', participantIds: [] },
  )
  expect(get()).toBe(before)

  hear(
    { type: 'presence', userId: 'ada', status: 'busy' },
    { type: 'community-member-delta', communityId, added: [memberOf('Bo'), memberOf('Cy')] },
    { type: 'community-member-delta', communityId, removedIds: ['bo'] },
    { type: 'community-role-upsert', communityId, role: roleOf('mod', 1) },
    { type: 'community-role-upsert', communityId, role: roleOf('vip', 2) },
    { type: 'community-role-upsert', communityId, role: roleOf('vip', 3) },
    { type: 'community-role-removed', communityId, roleId: 'mod' },
  )
  expect(Object.values(get().communityRosters.yard ?? {})).toEqual([
    memberOf('Ada', { status: 'busy' }),
    memberOf('Me'),
    memberOf('Cy'),
  ])
  expect(get().communityRosters.yard?.me).toBe(before.communityRosters.yard?.me)
  expect(get().communities.yard?.roles.map(({ rank }) => rank)).toEqual([0, 3])
})

test('audit pages stay with their filter, and an older page counts only where it continues them', () => {
  const { hear, get } = testCommunities()
  const page = (id: string, beforeId?: string, action?: string) =>
    hear({
      type: 'community-audit',
      communityId,
      entries: [{ id, ts: 1, action: 'x' }],
      more: id === 'a',
      beforeId,
      action,
    })
  page('a')
  page('filtered', undefined, 'role.create')
  page('b', 'a')
  page('twice', 'a')
  page('unasked', 'a', 'member.ban')
  expect(get().communityAudit.yard).toEqual({
    '': { entries: [expect.objectContaining({ id: 'a' }), expect.objectContaining({ id: 'b' })], more: false },
    'role.create': { entries: [expect.objectContaining({ id: 'filtered' })], more: false },
  })
})

test('rosters and previews are asked once at a time, and a preview again when its lockout has ended', () => {
  const { requestRoster, ensureInvitePreview, clock, hear, takeSent } = testCommunities()
  const askAfter = (ms: number) => {
    clock.advance(ms)
    requestRoster(communityId)
    ensureInvitePreview('A')
    return takeSent().map(({ type }) => type.replace('community-', ''))
  }
  const both = ['roster-req', 'invite-peek']
  expect([0, 2999, 1, 5000].map(askAfter)).toEqual([both, [], ['roster-req'], both])
  hear(
    { type: 'community-roster', communityId, members: [] },
    { type: 'community-invite-info', code: 'A', valid: false, reason: 'locked-out', lockedUntil: clock.now() + 10 },
  )
  expect([9, 1].map(askAfter)).toEqual([['roster-req'], ['invite-peek']])
})
