/*
 * Tests the life of pending sends, from writing through echo, refusal, time-out or drop to the
 * moment history takes over. A manual clock drives the sweep that marks rows slow or timed out,
 * and a fake link records the frames written. Each test builds its own set with `setUp`, already
 * started and authenticated, and reads the rows of conversation `g` as short state words.
 */
import { expect, test, vi } from 'vitest'
import type { AttachmentDescriptor, ClientFrame, SendExtra } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import type { SendKind } from './pending-outbox.ts'
import { createPendingSends } from './pending-sends.ts'
import { dmFailureLabel } from './send-failures.ts'
import { ownMessageAt } from './test-messages.ts'

const PICTURE: AttachmentDescriptor = {
  mediaId: 'p',
  kind: 'image',
  mime: 'image/png',
  name: 'p',
  bytes: 1,
  sha256: '',
}

function setUp(kind: SendKind = 'group-send') {
  const clock = manualClock()
  const line = { live: true, silentSince: Infinity }
  const link = {
    send: vi.fn((_frame: ClientFrame) => true),
    forgetSend: vi.fn(),
    onShutOut: vi.fn(),
    isLive: () => line.live,
    // Follows the clock as if something had just arrived, until a test sets `silentSince` and so
    // freezes it there.
    lastInboundAt: () => Math.min(clock.monotonic(), line.silentSince),
  }
  const sends = createPendingSends(kind, () => link, { clock, random: () => 0.5 })
  sends.start()
  sends.onAuthOk(true)
  const rows = () => sends.rows.get().g ?? []
  return {
    clock,
    line,
    link,
    sends,
    rows,
    // The order matters: a sent row counts as sent whatever else it carries, and a failure hides
    // slowness.
    states: () => rows().map((row) => (row.sentId ? 'sent' : (row.failed ?? (row.slow ? 'slow' : 'sending')))),
    write(extra?: SendExtra) {
      sends.enqueue({ toUserId: 'g', body: 'hi', extra })
      return rows().at(-1)?.nonce ?? ''
    },
  }
}

const stored = (clientNonce: string, queuedAt: number) => ({
  msg: { type: 'group-send', groupId: 'g', body: 'hi', clientNonce } as const,
  queuedAt,
})

test('a send written offline is timed only from the reconnect, and the next one takes its time-out back', () => {
  const { clock, line, sends, states, write } = setUp()
  line.live = false
  write()
  // This minute doesn't count: the time-out falls 15 seconds after the reconnect, which is 75
  // seconds after the write.
  clock.advance(60_000)
  expect(states()).toEqual(['sending'])

  line.live = true
  sends.onAuthOk(true)
  clock.advance(14_999)
  expect(states()).toEqual(['slow'])
  clock.advance(1)
  expect(states()).toEqual(['timeout'])
  sends.onAuthOk(true)
  expect(states()).toEqual(['sending'])
})

test('a clock that is set neither stops nor hastens the time-out, and swaps no rows', () => {
  const { clock, sends, rows, states, write } = setUp()
  const first = write()
  clock.shiftTimeOfDay(-3_600_000)
  clock.advance(15_000)
  expect(states()).toEqual(['timeout'])
  // Written at a time of day almost an hour before the first one's. Its `queuedAt` must still come
  // out later, or the sorting in `dropped` would swap the two.
  const second = write()
  sends.dropped([stored('oldest', 10)])
  expect(rows().map((row) => row.nonce)).toEqual(['oldest', first, second])
  // Connections are told apart by a counter, so setting the clock can't make a row look older than
  // its connection.
  expect([first, second].map((nonce) => sends.predatesConnection('g', nonce))).toEqual([false, false])
  clock.shiftTimeOfDay(7_200_000)
  clock.advance(5000)
  expect(states().at(-1)).toBe('slow')
})

test('a silent link makes a send slow, but never fails it', () => {
  const { clock, line, states, write } = setUp()
  write()
  line.silentSince = clock.monotonic()
  // Ten minutes pass on a link that still counts as live, but nothing has arrived since the write,
  // so the 15-second time-out never applies.
  clock.advance(600_000)
  expect(states()).toEqual(['slow'])
})

test('an echo, a refusal and a drop overrule a time-out, and nothing overrules them but an echo', () => {
  const { clock, sends, states, write } = setUp()
  const [echoed, refused, dropped] = [write(), write(), write()]
  clock.advance(15_000)
  sends.onEcho('g', ownMessageAt(5, { clientNonce: echoed }), true)
  sends.onRejected(refused, 'too-long')
  // All three rows exist already, so no row is added, and only the one that had merely timed out
  // becomes dropped.
  sends.dropped([echoed, refused, dropped].map((nonce) => stored(nonce, 0)))
  sends.onRejected(dropped, 'empty')
  sends.onAuthOk(true)
  sends.retry('g', echoed)
  expect(states()).toEqual(['sent', 'too-long', 'outbox-dropped'])
})

test('a sent row waits until history shows it or has passed it, or its message is deleted', () => {
  const { sends, rows, write } = setUp()
  for (const ts of [1, 2, 3, 9]) sends.onEcho('g', ownMessageAt(ts, { clientNonce: write() }), true)
  const waiting = () => rows().map((row) => row.sentTs)
  const messages = [ownMessageAt(2), ownMessageAt(5)]

  // A page around a message proves nothing about what lies beyond it, so only the row whose
  // message it holds, 2, is retired here.
  sends.onHistory('g', messages, { messages, aroundId: 'm2' })
  sends.onDeleted('m1')
  expect(waiting()).toEqual([3, 9])
  // The newest page reaches up to 5 without showing 3, so that row has been passed, while 9 may
  // still come.
  sends.onHistory('g', messages, { messages })
  expect(waiting()).toEqual([9])
})

test('a send whose echo was lost is not shown twice once history has it', () => {
  const { sends, write } = setUp()
  // No echo is passed on here; the nonce on the history message alone settles the row.
  const messages = [ownMessageAt(5, { clientNonce: write() })]
  sends.onHistory('g', messages, { messages })
  expect(sends.rows.get()).toEqual({})
})

test('a retry repeats the very frame; with attachments only within 45 minutes of the first attempt', () => {
  const { clock, link, sends, states, write } = setUp()
  const nonce = write({ attachments: [PICTURE] })
  // The retries fall 15, 30 and 45 minutes after the first attempt. The third is too late, which
  // leaves three frames in all and the last refusal standing.
  for (const _try of [1, 2, 3]) {
    sends.onRejected(nonce, 'throttled')
    clock.advance(15 * 60_000)
    sends.retry('g', nonce)
  }
  const frame = { type: 'group-send', groupId: 'g', body: 'hi', clientNonce: nonce, attachments: [PICTURE] }
  expect(link.send.mock.calls.flat()).toEqual([frame, frame, frame])
  expect(states()).toEqual(['throttled'])
})

test('a final refusal can only be discarded, and only a failed send can', () => {
  const { link, sends, states, write } = setUp()
  const [refused, underway] = [write(), write()]
  sends.onRejected(refused, 'not-member')
  sends.retry('g', refused)
  sends.discard('g', underway)
  sends.discard('g', refused)
  // Both calls come from the writes, so the retry of the refused send wrote nothing.
  expect(link.send).toHaveBeenCalledTimes(2)
  expect(link.forgetSend.mock.calls).toEqual([[refused]])
  expect(states()).toEqual(['sending'])
})

test('words refused because their conversation is closed are told also when no row is left to show it', () => {
  const { link, sends, write } = setUp()
  const [tooFast, shutOut] = [write(), write()]
  // Removes every row, so the refusals that follow find none to mark.
  sends.prune(() => false)
  sends.onRejected(tooFast, 'throttled')
  expect(link.onShutOut).not.toHaveBeenCalled()
  sends.onRejected(shutOut, 'not-member')
  expect(link.onShutOut).toHaveBeenCalledOnce()
})

test('stored and dropped sends get one row each, in the order they were written', () => {
  const { clock, sends, rows, states, write } = setUp()
  const fresh = write()
  // The entry with an empty nonce and the ping must both be passed over.
  const entries = [stored('b', 20), stored('', 5), { msg: { type: 'ping' } as const, queuedAt: 1 }]
  sends.restore(entries)
  sends.restore(entries)
  sends.dropped([stored('a', 10)])
  clock.advance(10_000)
  expect(rows().map((row) => row.nonce)).toEqual(['a', 'b', fresh])
  expect(states()).toEqual(['outbox-dropped', 'slow', 'slow'])
})

test.each<[SendKind, RegExp, string | undefined]>([
  ['dm-send', /^m/, undefined],
  ['group-send', /^gm/, undefined],
  ['channel-send', /^cm/, 'club'],
])('the rows of a %s come back from the stored queue as they were', (kind, nonceStart, communityId) => {
  const before = setUp(kind)
  // The empty `extra` must not appear in the row, because nothing of it survives in the frame to
  // restore it from.
  before.sends.enqueue({ toUserId: 'g', communityId, body: 'plain', extra: {} })
  before.sends.enqueue({ toUserId: 'g', communityId, body: 'reply', extra: { replyToId: 'm1' } })
  const after = setUp(kind)
  after.sends.restore(before.link.send.mock.calls.map(([msg], at) => ({ msg, queuedAt: before.clock.now() + at })))
  // Only a row made by a live send carries these two fields; a restored one has neither.
  const withoutTiming = before.rows().map(({ waitingSince: _since, connection: _connection, ...row }) => row)
  // A strict comparison also tells a missing key from an undefined one, so unused fields must be
  // left off on both sides.
  expect(after.rows()).toStrictEqual(withoutTiming)
  expect(after.rows()[1]?.nonce).toMatch(nonceStart)
})

test('a server that echoes no nonces gets none, and no row waits for it', () => {
  const { link, sends, write } = setUp()
  write()
  // Clears the rows already waiting too, since no echo would settle them.
  sends.onAuthOk(false)
  write()
  sends.restore([stored('a', 1)])
  expect(sends.rows.get()).toEqual({})
  expect(link.send).toHaveBeenLastCalledWith({ type: 'group-send', groupId: 'g', body: 'hi' })
})

// Plain objects inherit `constructor`, so a label looked up by reason without an own-key check
// would yield a function instead of words.
test.each([
  ['outbox-dropped', "Couldn't send — it never left this device while you were offline"],
  ['constructor', "Couldn't send — the server refused this message"],
  [undefined, "Couldn't send — the server refused this message"],
])('the failure %s is put into words', (reason, label) => {
  expect(dmFailureLabel(reason)).toBe(label)
})
