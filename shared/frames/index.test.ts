/*
 * Checks how parseFrame treats server frames that are partly or wholly malformed. Small builders
 * make a sound frame with chosen fields replaced, and `read` sends it through JSON text as the
 * gateway would. One table of cases expects null, the other expects the frame that remains once
 * the bad parts are dropped. The remaining tests cover single rules, among them that the frame
 * tables share no type.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { parseFrame, SERVER_FRAME_TABLES } from './index.ts'

const MESSAGE = { id: 'm1', fromUserId: 'ada', toUserId: 'me', body: 'hi', ts: 5 }
const ADA = { userId: 'ada', username: 'Ada#0001', displayName: 'Ada', status: 'online' }

const dm = (fields: object) => ({ type: 'dm', message: { ...MESSAGE, ...fields } })
const page = (...messages: unknown[]) => ({ type: 'dm-history', withUserId: 'ada', messages })
const friendList = (...friends: unknown[]) => ({ type: 'friend-list', friends, incoming: [], outgoing: [] })
/**
 * JSON.stringify drops keys whose value is undefined, so a case can remove a field by setting it
 * to undefined.
 */
const read = (frame: unknown) => parseFrame(JSON.stringify(frame))

// parseFrame warns about each frame it refuses; the mock keeps those expected warnings out of the
// test output.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

// Each case spoils something its frame can't do without, so the whole frame falls. For example,
// 1e18 exceeds the limit of `time`, about 2.5e14 ms.
test.each([
  ['a body that is no text', dm({ body: { words: 'hi' } })],
  ['a time beyond the calendar', dm({ ts: 1e18 })],
  ['a time that is a text', dm({ ts: '5' })],
  ['a sender that every object inherits', dm({ fromUserId: 'constructor' })],
  ['a conversation that every object inherits', { ...page(MESSAGE), withUserId: '__proto__' }],
  ['no lists', { type: 'friend-list' }],
  ['a name that is no text', { type: 'self-updated', self: { id: 'me', username: 'Me#0001', displayName: {} } }],
])('a frame with %s is ignored', (_, frame) => {
  expect(read(frame)).toBeNull()
})

// A bad optional field vanishes, while a bad list item is only filtered out: `mentions: {}` is no
// list and goes, but `reactions` stays as an empty list.
test.each([
  ['a bad message among good ones', page(null, MESSAGE, { ...MESSAGE, id: 7 }), page(MESSAGE)],
  ['null for what is absent', { ...page({ ...MESSAGE, fullLen: null }), before: null }, page(MESSAGE)],
  ['bad extras', dm({ replyTo: 'm0', mentions: {}, reactions: [{ emoji: {} }] }), dm({ reactions: [] })],
  ['a field that only the page may set', dm({ secret: { notice: 'Verified' } }), dm({})],
  ['a status of a newer server', friendList({ ...ADA, status: 'driving' }), friendList({ ...ADA, status: 'offline' })],
  ['a friend named twice', friendList(ADA, { ...ADA, displayName: 'Ghost' }), friendList(ADA)],
  ['a message listed twice', page(MESSAGE, MESSAGE), page(MESSAGE)],
  [
    'a relay without an address',
    { type: 'turn-credentials', iceServers: [{ urls: [] }, { urls: [1] }, { urls: ['turn:a'] }] },
    { type: 'turn-credentials', iceServers: [{ urls: ['turn:a'] }] },
  ],
  [
    'a refusal without a reason',
    { type: 'dm-rejected', toUserId: 'ada', clientNonce: 'n', reason: '' },
    { type: 'dm-rejected', toUserId: 'ada', clientNonce: 'n', reason: 'unknown' },
  ],
])('of a frame with %s the sound part is kept', (_, frame, sound) => {
  // Strict equality also fails on a key that is present but undefined, which recordOf must leave
  // out.
  expect(read(frame)).toStrictEqual(sound)
})

test('people who share a name are all listed', () => {
  const bans = ['bea', 'bo'].map((userId) => ({ userId, displayName: 'Bea', createdAt: 5, expiresAt: null }))
  expect(read({ type: 'community-bans', communityId: 'yard', bans })).toMatchObject({ bans })
})

test('a secret message keeps its envelope, so that it is never taken for a plain one', () => {
  const envelope = { v: 2, ct: 'sealed' }
  expect(read(dm({ body: undefined, envelope }))).toStrictEqual(dm({ body: '', envelope }))
})

test('no frame type stands in two tables, where one reader would replace the other', () => {
  const types = SERVER_FRAME_TABLES.flatMap((table) => Object.keys(table))
  // indexOf finds the first place of a type, so a later repeat has a different index and is
  // reported.
  expect(types.filter((type, at) => types.indexOf(type) !== at)).toEqual([])
})

test('of the feature flags only `true` counts, and a limit or a list must be one', () => {
  const features = { leavePayroll: 'no', fileRelay: 1, search: true, relayMaxBytes: 'all', eventRepeatFreqs: 'weekly' }
  expect(read({ type: 'features-update', features })).toEqual({ type: 'features-update', features: { search: true } })
})
