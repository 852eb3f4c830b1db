/*
 * Plays relay frames into a room and checks what a person would notice: tiles, toasts, cues, chat
 * and the frames sent back. Every test but the last starts from joinedRoom, feeds frames through
 * hear and moves time by hand, so holds and bubble lives are checked to the millisecond without
 * waiting. The last test runs the quality meter alone on a manual clock.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { emptyStatsSample } from '../mesh/stats.ts'
import { peopleIn } from './participants.ts'
import { type PeerQuality, startQualityMeter } from './quality.ts'
import { joinedRoom, member } from './test-room.ts'

const [ada, ben] = [member('a', 'Ada'), member('b', 'Ben')]

test('the first roster comes without a word and with one cue; later comings and goings are told', () => {
  const { room, hear, tiles, toasts, cues } = joinedRoom(ada, ben, member('m', 'Me'))
  expect([tiles(), toasts, cues]).toEqual([['a', 'b'], [], ['connected']])
  hear({ type: 'peer-joined', peer: member('c', 'Cy') })
  // Ada is still typing when she leaves, so the empty typingNames below shows that her departure
  // clears it.
  hear({ type: 'typing', from: 'a', name: 'Ada', isTyping: true })
  hear({ type: 'peer-left', id: 'a' })
  // An id without a tile must give neither toast nor cue.
  hear({ type: 'peer-left', id: 'nobody' })
  expect([tiles(), toasts, cues]).toEqual([
    ['b', 'c'],
    ['Cy joined', 'Ada left'],
    ['connected', 'join', 'leave'],
  ])
  // The two unread lines are the system lines for Cy's arrival and Ada's departure; nobody has
  // written anything.
  expect(room.chat.get()).toMatchObject({ unread: 2, typingNames: [] })
})

// A newcomer takes over a held tile only within the same account, and then either by client id or
// because every tile of that account is held. Eve fails on the account, and Ben's second device
// fails because his first is present.
test.each([
  ['the same client', member('z', 'Ada'), ['z', 'b'], [], ['join', 'leave']],
  ['another device of the account', member('z', 'Ada', { clientId: 'other' }), ['z', 'b'], [], ['join', 'leave']],
  [
    'a stranger with that client id',
    member('z', 'Eve', { clientId: ada.clientId }),
    ['a held', 'b', 'z'],
    ['Eve joined'],
    ['join'],
  ],
  [
    'a second device of someone present',
    member('z', 'Ben', { clientId: 'other' }),
    ['a held', 'b', 'z'],
    ['Ben joined'],
    ['join'],
  ],
])('a held tile and %s', (_, peer, expected, told, heard) => {
  const { hear, tiles, toasts, cues } = joinedRoom(ada, ben)
  hear({ type: 'peer-reconnecting', id: 'a' })
  hear({ type: 'peer-joined', peer })
  // The first cue, for connecting, is cut off. A takeover swaps one id for another, which plays
  // join and leave but toasts nothing.
  expect([tiles(), toasts, cues.slice(1)]).toEqual([expected, told, heard])
})

test('a tile is held 30 s after our own reconnect, and 5 minutes for a restart', () => {
  const { hear, reconnect, clock, tiles, toasts } = joinedRoom(ada, ben)
  hear({ type: 'peer-reconnecting', id: 'b' })
  reconnect('m2', member('m', 'Me'))
  clock.advance(29_999)
  expect(tiles()).toEqual(['a held', 'b held'])
  clock.advance(1)
  expect(tiles()).toEqual(['b held'])
  // 29,999 + 1 + 270,000 ms make the full 5 minutes of the restart hold. Its end is silent, so
  // only Ada, who was missing from the new roster, is reported as having left.
  clock.advance(270_000)
  expect([tiles(), toasts]).toEqual([[], ['Connection lost — reconnecting…', 'Reconnected', 'Ada left']])
})

test('a member who is listed again under the held id stays', () => {
  const { reconnect, clock, tiles } = joinedRoom(ada)
  reconnect('m2')
  reconnect('m3', ada)
  // Well past the 30 s hold. Had being listed again not cancelled the timer, it would remove the
  // tile of someone present.
  clock.advance(60_000)
  expect(tiles()).toEqual(['a'])
})

test('a rebuilt mesh leaves no ghost tiles, and a reset leaves nothing running', () => {
  const { room, hear, join, admit, tiles, clock, cues } = joinedRoom(ada, ben)
  hear({ type: 'peer-reconnecting', id: 'a' })
  join()
  admit('m2', [ben])
  // Pruning spares held tiles, so 'a' can go here only because its hold was cancelled before the
  // new roster came.
  expect(tiles()).toEqual(['b'])
  // Leaves a bubble timer running, so that the count of pending timers after the reset covers
  // reactions too.
  hear({ type: 'reaction', from: 'b', name: 'Ben', emoji: '🎉' })
  // Emptied in place, since the room goes on adding its cues to this same array.
  cues.length = 0
  room.reset()
  expect([tiles(), clock.pendingTimers(), cues, room.mesh()]).toEqual([[], 0, [], null])
})

test('media state and a raised hand are repeated for newcomers and after a reconnect, without a second cue', () => {
  const { room, hear, reconnect, sent, cues, options } = joinedRoom(ada)
  // Stands for the relay reporting our own hand back to us. raisedHands is filled by this, not by
  // toggleHand.
  const echo = (from: string) => hear({ type: 'hand', from, name: 'Me', up: true })
  room.setMediaState({ micOn: false, cameraOn: false, sharing: 'window' })
  room.reactions.get().toggleHand()
  echo('m')
  hear({ type: 'peer-joined', peer: ben })
  echo('m')
  // One of each from setting it and one for Ben's arrival.
  expect([sent('state').length, sent('hand').length]).toEqual([2, 2])
  // The session id is read anew at each join, so the reconnect must carry the changed one.
  options.getSessionId = () => 's2'
  reconnect('m2', ada, ben)
  echo('m2')
  expect(sent('join')).toMatchObject([{ clientId: 'mine', sessionId: 's2', protocol: 5 }])
  // videoOn is true with the camera off, because a shared window is video as well.
  expect(sent('state')).toMatchObject([{ videoOn: true, micOn: false, cameraOn: false, sharing: 'window' }])
  expect(sent('hand')).toHaveLength(1)
  // The hand moved from 'm' to 'm2' when our id changed, so the echo under the new id is expected
  // and stays silent.
  expect([cues.filter((cue) => cue === 'hand').length, [...room.reactions.get().raisedHands]]).toEqual([1, ['m2']])
})

test('a hand that was lowered and typing that ended during our own reconnect don’t stay', () => {
  const { room, hear, reconnect, cues } = joinedRoom(ada, ben)
  for (const from of ['a', 'b']) hear({ type: 'hand', from, name: from, up: true })
  hear({ type: 'typing', from: 'a', name: 'Ada', isTyping: true })
  reconnect('m2', ada, ben)
  // Only Ben repeats his hand after the new roster has cleared both. The two cues counted below
  // are the first raises.
  hear({ type: 'hand', from: 'b', name: 'Ben', up: true })
  expect([[...room.reactions.get().raisedHands], room.chat.get().typingNames]).toEqual([['b'], []])
  expect(cues.filter((cue) => cue === 'hand')).toHaveLength(2)
})

test.each([
  ['full', 'This call is full.'],
  ['whatever', "Couldn't join this call."],
])('a join refused as %s ends the call for good', async (reason, text) => {
  const { hear, toasts, options, clock, sockets } = joinedRoom()
  hear({ type: 'rejected', reason })
  // The callback is queued as a microtask, so it must not have run yet; the await below lets it.
  expect(options.onRejected).not.toHaveBeenCalled()
  await Promise.resolve()
  // Time enough for a retry to show, yet there must still be one socket.
  clock.advance(60_000)
  expect([toasts, options.onRejected.mock.calls.length, sockets.length]).toEqual([[text], 1, 1])
})

test('chat counts and sounds only while it is out of sight, and says when a line could not be sent', () => {
  const { room, hear, cues, toasts, latest } = joinedRoom()
  const say = (from: string) => hear({ type: 'chat', from, name: from, text: 'hi', ts: 1 })
  // Our own line counts as unread while the chat is closed, but plays no cue.
  say('m')
  say('a')
  expect(room.chat.get()).toMatchObject({ unread: 2, messages: [{ self: true }, { self: false }] })
  room.chat.get().toggleChat()
  say('a')
  // A squeezed panel counts as out of sight although the chat is open, so the next line is unread
  // and sounds again.
  room.chat.get().setPanelSqueezed(true)
  say('a')
  expect([room.chat.get().unread, cues]).toEqual([1, ['chat', 'chat']])
  expect(room.chat.get().sendChat('one')).toBe(true)
  latest().drop()
  expect(room.chat.get().sendChat('two')).toBe(false)
  expect(toasts.at(-1)).toMatch(/^Not sent/)
})

test('a member who floods the room before making an offer fills no memory', async () => {
  const { room, hear, connections } = joinedRoom(member('z', 'Eve'))
  // More candidates than are kept: of the 120 sent before the offer, 100 reach the connection,
  // each as an empty object without its long text.
  for (let n = 0; n < 120; n++) {
    hear({ type: 'ice', from: 'z', candidate: { candidate: 'x'.repeat(100_000) } })
    hear({ type: 'chat', from: 'z', name: 'Eve', text: 'x'.repeat(100_000), ts: 1 })
  }
  hear({ type: 'offer', from: 'z', sdp: { type: 'offer', sdp: 'v=0' } })
  // The offer is handled asynchronously, so the calls have to be waited for.
  await vi.waitFor(() => expect(connections[0]?.addIceCandidate.mock.calls).toEqual(Array(100).fill([{}])))
  expect(room.chat.get().messages).toHaveLength(19)
})

test('reactions take the lowest free lane, eight at most', () => {
  const { room, hear, clock } = joinedRoom()
  const react = () => hear({ type: 'reaction', from: 'a', name: 'Ada', emoji: '👍' })
  const lanes = () => room.reactions.get().reactions.map(({ lane }) => lane)
  for (let count = 0; count < 9; count++) react()
  expect(lanes()).toEqual([1, 2, 3, 4, 5, 6, 7, 8])
  // One millisecond before the first nine end, lanes 1 to 8 are taken and the tenth bubble gets
  // lane 0. The next millisecond removes the others and leaves it alone.
  clock.advance(3999)
  react()
  clock.advance(1)
  expect(lanes()).toEqual([0])
})

test('a socket that opened before the join, or dropped, says nothing until then', () => {
  const { room, latest, untilNextSocket, toasts } = joinedRoom()
  const media = { micOn: true, cameraOn: false, sharing: null }
  room.reset()
  room.connect('ws://relay')
  latest().drop()
  untilNextSocket()
  latest().accept()
  // With no mesh yet the media state is only remembered; join sends it right after its own frame.
  room.setMediaState(media)
  expect([latest().sent, toasts]).toEqual([[], []])
  room.join({ room: 'r', name: 'Me', clientId: 'mine', localStream: null })
  expect([latest().sent, room.state.get().connStatus]).toMatchObject([
    [{ type: 'join' }, { type: 'state' }],
    'connected',
  ])
})

test('a volume follows the account, also when its tile came before its record', () => {
  // Mutes Ada in a separate room, so the second room can know of it only from what was kept for
  // her account.
  joinedRoom(ada).room.peerAudio.get().setPeerAudioFor('a', { muted: true })
  const { room, hear } = joinedRoom(member('x', 'Ada', { userId: 'namesake' }))
  // This creates a tile for 'y' without an account. Her volume can be found only when the record
  // arrives in the next frame.
  hear({ type: 'state', from: 'y', videoOn: true, micOn: true })
  hear({ type: 'peer-joined', peer: member('y', 'Ada') })
  expect(room.peerAudio.get().peerAudio).toMatchObject({ x: { muted: false }, y: { muted: true } })
})

test('a second device is no further person', () => {
  const { room, hear } = joinedRoom(ada, member('a2', 'Ada', { clientId: 'other' }), member('m2', 'Me'))
  const people = () => peopleIn(room.state.get().participants, 'user-Me')
  // 'm2' is another device of our own account and 'a2' of Ada's, so one other person remains,
  // named by account and not by peer id.
  expect(people()).toEqual({ peerCount: 1, onlyPeerId: 'user-Ada' })
  hear({ type: 'peer-joined', peer: ben })
  expect(people()).toEqual({ peerCount: 2, onlyPeerId: null })
})

test('the meter rates each interval, and starts afresh when the counters do', async () => {
  const clock = manualClock()
  // Bytes received, packets received and packets lost, all as running totals. The third row lowers
  // the loss count, which gives 0 %; in the fourth all counters fall, which gives no rates.
  const steps = [
    [500, 100, 5, { kbps: 0, lossPct: null, rating: 'good' }],
    [1_000_500, 1000, 105, { kbps: 4000, lossPct: 10, rating: 'poor' }],
    [1_000_750, 1010, 100, { kbps: 1, lossPct: 0, rating: 'good' }],
    [10, 1, 0, { kbps: 0, lossPct: null }],
  ] as const
  let sample = emptyStatsSample()
  let shown: PeerQuality | undefined
  startQualityMeter({ collectStats: async () => new Map([['a', sample]]) }, clock, ({ a }) => {
    shown = a
  })
  for (const [bytesReceived, packetsReceived, packetsLost, expected] of steps) {
    sample = { ...sample, rtt: 40, bytesReceived, packetsReceived, packetsLost }
    // The first sample falls due at 1500 ms but is stamped after the whole advance, so each later
    // interval is exactly 2000 ms.
    clock.advance(2000)
    await Promise.resolve()
    expect(shown).toMatchObject(expected)
  }
})
