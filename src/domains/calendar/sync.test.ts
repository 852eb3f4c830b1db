import { expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import type { ClientFrame, CommunityEvent, ServerFrame } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { PlainOutbox } from '../../ground/gateway/plain-outbox.ts'
import { createEventSync } from './sync.ts'
import { eventOf } from './test-events.ts'

const AUTH_OK: ServerFrame = { type: 'auth-ok', self: { id: 'me', username: 'Me#1', displayName: 'Me' } }
const ROOM: ServerFrame = { type: 'community-event-room', communityId: 'a', eventId: 'e', roomId: 'r' }
const list = (communityId: string, ...events: CommunityEvent[]): ServerFrame => ({
  type: 'community-events',
  communityId,
  events,
})
const ask = (communityId: string) => ({ type: 'community-events-req', communityId })
const refusal = (fields: { for?: string; ref?: string }): ServerFrame => ({
  type: 'community-error',
  error: 'No.',
  ...fields,
})

function setUp() {
  const sent: ClientFrame[] = []
  const options = {
    clock: manualClock(),
    send: (frame: ClientFrame) => sent.push(frame) > 0,
    awaitLive: vi.fn(async () => true),
    selfIdRef: { current: 'me' },
    onEventRoom: vi.fn(),
    openCallRoom: vi.fn<() => string | undefined>(),
  }
  const { state, actions, handle, reset, settingOf } = createEventSync(() => options)
  const hear = (...frames: ServerFrame[]) => frames.forEach(handle)
  hear({ type: 'community-list', communities: [communityOf('a'), communityOf('b')] })
  return { ...options, ...actions, get: state.get, hear, reset, settingOf, takeSent: () => sent.splice(0) }
}

test('pushed changes keep a held list in order, and leave everything else as it is', () => {
  const s = setUp()
  const upsert = (id: string, startsAt: number) =>
    s.hear({ type: 'community-event-upsert', communityId: 'a', event: eventOf(id, { startsAt }) })
  const before = s.get()
  upsert('x', 1)
  expect(s.get()).toBe(before)
  s.hear(list('a'))
  for (const [id, at] of [
    ['x', 1],
    ['y', 5],
    ['z', 5],
    ['w', 3],
    ['x', 9],
    ['y', 5],
  ] as const)
    upsert(id, at)
  s.hear({ type: 'community-event-removed', communityId: 'a', eventId: 'w' })
  expect(s.get().communityEvents.a?.map(({ id }) => id)).toEqual(['y', 'z', 'x'])
  s.hear({ type: 'community-removed', communityId: 'a' })
  expect(s.get().communityEvents).toEqual({})
})

test('a list that missed a reconnect or a change of rights is asked for when it is next wanted', () => {
  const s = setUp()
  s.hear(list('a'), list('b'))
  s.wantCommunityEvents('b')
  s.wantCommunityEvents('a')
  expect(s.takeSent()).toEqual([])
  s.hear(AUTH_OK, list('a'))
  expect(s.takeSent()).toEqual([ask('a')])
  s.wantCommunityEvents('b')
  expect(s.takeSent()).toEqual([ask('b')])

  const withChannel = (id: string): ServerFrame => ({
    type: 'community-upsert',
    community: communityOf(id, { channels: [{ id: 'c' }] }),
  })
  s.hear(list('b'), withChannel('a'), withChannel('b'), list('b'), withChannel('b'))
  expect(s.takeSent()).toEqual([ask('b')])
  s.pinCommunityEvents('a')
  s.hear(withChannel('a'))
  expect(s.takeSent()).toEqual([ask('a')])
})

test('the read of all communities never piles up, and drops the stale lists that it could not renew', () => {
  const s = setUp()
  s.requestMyEvents()
  s.requestMyEvents()
  s.requestMyEvents(['a'])
  s.hear(list('a'), list('b'), AUTH_OK)
  expect(s.takeSent().map((frame) => 'reqId' in frame && frame.reqId)).toEqual(['me1', 'me2'])
  s.hear(list('a'), { type: 'my-events-done', reqId: 'me1', skipped: ['b'] })
  expect([s.get().myEvents.state, Object.keys(s.get().communityEvents)]).toEqual(['loading', ['a']])
  s.hear({ type: 'my-events-done', reqId: 'me2', skipped: [] })
  expect(s.get().myEvents).toEqual({ state: 'ready', skipped: ['b'] })
  s.hear(list('b'))
  expect(s.get().myEvents.skipped).toEqual([])
  s.hear(AUTH_OK, list('a'))
  s.clock.advance(20_000)
  expect([s.get().myEvents.state, Object.keys(s.get().communityEvents)]).toEqual(['failed', ['a']])
})

test.each<[string, (s: ReturnType<typeof setUp>) => void, string | undefined]>([
  ['its room', (s) => s.hear(ROOM), undefined],
  [
    'its room after refusals of other things',
    (s) => s.hear(refusal({ for: 'channel-create' }), refusal({ for: 'community-event-join', ref: 'other' }), ROOM),
    undefined,
  ],
  ['its refusal', (s) => s.hear(refusal({ for: 'community-event-join', ref: 'e' })), 'refused'],
  ['a refusal that names nothing', (s) => s.hear(refusal({})), 'refused'],
  ['a reconnect', (s) => s.hear(AUTH_OK), 'dropped'],
  ['silence', (s) => s.clock.advance(20_000), 'no-reply'],
  ['a sign-out', (s) => s.reset(), 'offline'],
])('two presses of Join send one frame, and end with %s', async (_name, end, reason) => {
  const s = setUp()
  const presses = [s.joinCommunityEvent('a', 'e'), s.joinCommunityEvent('a', 'e')]
  s.hear(AUTH_OK) // the connection that the join is waiting for
  await Promise.resolve()
  expect([s.takeSent().length, s.get().joiningEvents]).toEqual([1, { e: true }])
  end(s)
  expect(await Promise.all(presses)).toEqual(Array(2).fill({ ok: !reason, reason }))
  expect([s.get().joiningEvents, s.clock.pendingTimers()]).toEqual([{}, 0])
})

test('a join sends nothing while offline', async () => {
  const s = setUp()
  s.awaitLive.mockResolvedValue(false)
  expect([await s.joinCommunityEvent('a', 'e'), s.takeSent()]).toEqual([{ ok: false, reason: 'offline' }, []])
})

test.each([
  [undefined, undefined, 19, 1],
  ['old', 'old', 19, 1],
  [undefined, 'new', 19, 0],
  ['old', 'new', 19, 0],
  [undefined, undefined, 20, 0],
])(
  'a room, pressed in call %s and arriving in call %s after %i s, is entered %i times',
  async (atPress, atRoom, seconds, times) => {
    const s = setUp()
    s.openCallRoom.mockReturnValueOnce(atPress).mockReturnValue(atRoom)
    void s.joinCommunityEvent('a', 'e')
    await Promise.resolve()
    s.clock.advance(seconds * 1000)
    s.hear(ROOM)
    expect(s.onEventRoom).toHaveBeenCalledTimes(times)
  },
)

test('a room opens only for a Join that was pressed here, and once for each press', async () => {
  const s = setUp()
  s.hear(ROOM)
  void s.joinCommunityEvent('a', 'e')
  s.hear({ ...ROOM, eventId: 'other' })
  expect(s.onEventRoom).not.toHaveBeenCalled()
  s.hear(ROOM, { ...ROOM, roomId: 'another' })
  expect(s.onEventRoom.mock.calls).toEqual([['a', 'e', 'r']])
})

test.each([
  ['first', 'second'],
  ['second', 'first'],
])('of two quick Joins the later one wins, when the rooms come as %s, %s', async (...answered) => {
  const s = setUp()
  s.onEventRoom.mockImplementation((_community, _event, roomId) => s.openCallRoom.mockReturnValue(roomId))
  for (const eventId of ['first', 'second']) void s.joinCommunityEvent('a', eventId)
  await Promise.resolve()
  for (const eventId of answered) s.hear({ type: 'community-event-room', communityId: 'a', eventId, roomId: eventId })
  expect(s.onEventRoom).toHaveBeenLastCalledWith('a', 'second', 'second')
})

const inSeries = { seriesId: 's', recurrence: 'weekly' }
const onEvent = { communityId: 'a', eventId: 'e' }
const asked = (rsvp?: 'yes' | 'no') => ({ attendees: [{ userId: 'me', rsvp }] })

test.each<[string, ClientFrame, before: Partial<CommunityEvent>, newer: Partial<CommunityEvent>]>([
  ['a title', { type: 'community-event-update', ...onEvent, title: 'Mine' }, {}, { title: 'Theirs' }],
  [
    'the title of a series',
    { type: 'community-event-update', ...onEvent, title: 'Mine', scope: 'series' },
    inSeries,
    { title: 'Theirs' },
  ],
  [
    'a way back to the schedule',
    { type: 'community-event-update', ...onEvent, reattach: true },
    { ...inSeries, detached: true },
    { title: 'Theirs' },
  ],
  ['an answer', { type: 'community-event-rsvp', ...onEvent, rsvp: 'yes' }, asked(), asked('no')],
])('%s that waited goes only if nothing newer was decided', (_, frame, before, newer) => {
  const outcomes = [before, { ...before, ...newer }].map((now) => {
    const { hear, settingOf } = setUp()
    const [write, onDrop] = [vi.fn((_frame: ClientFrame) => true), vi.fn()]
    const outbox = new PlainOutbox({ settingOf, onDrop })
    hear(list('a', eventOf('e', before)))
    outbox.send(frame, () => false)
    hear(AUTH_OK, list('a', eventOf('e', now)))
    outbox.resend(write)
    return [write.mock.calls.length, onDrop.mock.calls.length]
  })
  expect(outcomes).toEqual([
    [1, 0],
    [0, 1],
  ])
})

test('an answer that waited gives way to a newer one, even if another event was just given the same', () => {
  const { hear, settingOf } = setUp()
  const write = vi.fn((_frame: ClientFrame) => true)
  const outbox = new PlainOutbox({ settingOf })
  const answer = (eventId: string, rsvp: 'yes' | 'no') =>
    ({ type: 'community-event-rsvp', communityId: 'a', eventId, rsvp }) as const
  hear(list('a', eventOf('picnic', asked()), eventOf('dinner', asked())))
  for (const frame of [answer('picnic', 'no'), answer('dinner', 'yes')]) outbox.send(frame, () => false)
  hear(AUTH_OK, list('a', eventOf('picnic', asked()), eventOf('dinner', asked('no'))))
  outbox.resend(write)
  expect(write.mock.calls.flat()).toEqual([answer('picnic', 'no')])
})
