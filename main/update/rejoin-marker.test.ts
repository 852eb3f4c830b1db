/*
 * Stores a call in a fresh folder and takes it back, to check who gets it, for how long, and which
 * parts survive. Damaged context is dropped piece by piece, while a missing room id loses the
 * whole marker.
 */
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { testFolder } from '../test-folder.ts'
import { createRejoinStore } from './rejoin-marker.ts'

const call = { roomId: 'r1', clientId: 'c1', name: 'Ada', micOn: false, camOn: true }
const callLog = { roomId: 'r1', withUserId: 'ben', direction: 'outgoing', kind: 'video', connectedAt: 5, group: false }
const context = { binding: { kind: 'dm', withUserId: 'ben' }, chat: { kind: 'group', groupId: 'g1' }, callLog }

// A marker is fresh up to and including 420,000 ms, and one millisecond more is too old.
test.each([
  { afterMs: 420_000, asker: 'ada', expected: { ...call, ...context } },
  { afterMs: 420_001, asker: 'ada', expected: null },
  { afterMs: 0, asker: 'eve', expected: null },
  { afterMs: 0, asker: null, expected: null },
])("Ada's call, asked for once by $asker after $afterMs ms", ({ afterMs, asker, expected }) => {
  const clock = manualClock()
  const rejoin = createRejoinStore(testFolder(), clock)
  // The `userId` inside the value is ignored: the second argument decides that the call is Ada's.
  expect(rejoin.store({ ...call, ...context, userId: 'eve' }, 'ada')).toBe(true)
  clock.advance(afterMs)
  // A wrong asker uses the marker up too, so Ada then gets null.
  expect([rejoin.take(asker), rejoin.take('ada')]).toEqual([expected, null])
})

// A room id of 300 characters is cut to 256, but a context id of 129 drops its record, since a cut
// one would name someone else.
test.each([
  [
    { roomId: 'r'.repeat(300), name: 7 },
    { ...call, roomId: 'r'.repeat(256), name: '' },
  ],
  [
    { communityId: 'k1', channelId: 'v1' },
    { ...call, communityId: 'k1', channelId: 'v1' },
  ],
  [{ communityId: 'k1' }, call],
  [{ binding: { kind: 'voice', groupId: 'g1' }, chat: { kind: 'dm', userId: 'u'.repeat(129) } }, call],
  [{ callLog: { ...callLog, roomId: 'r'.repeat(300) } }, call],
  [{ callLog: { ...callLog, connectedAt: Date.UTC(2100, 0) } }, call],
  [{ roomId: '' }, null],
])('only what is sound comes back, case %#', (changes, expected) => {
  const rejoin = createRejoinStore(testFolder(), manualClock())
  expect(rejoin.store({ ...call, ...changes }, null)).toBe(expected !== null)
  expect(rejoin.take(null)).toEqual(expected)
})
