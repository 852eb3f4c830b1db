/*
 * Tests direct transfers in layers, without a network. `playDirect` drives the gateway slice with
 * server frames, a manual clock and a fake host, whose recorded callbacks let a test play the
 * channel's part. `playStore` does the same for the receiving end of the store, with the real
 * `StoredReceive` and partials. The remaining tests check block reads, the wording of cards and
 * delivery lines, and the time estimate.
 */
import { expect, test, vi } from 'vitest'
import type { ClientFrame, ServerFrame } from '../../../../shared/frames/index.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import type { DirectView } from '../transport/ports.ts'
import { memoryStore } from '../transport/test-store.ts'
import { createDirectSync } from './direct-sync.ts'
import type { DirectCallbacks, DirectHost, MediaSession } from './host.ts'
import { createPartials } from './partials.ts'
import { etaEstimator } from './progress.ts'
import { StoredReceive, storedReader } from './stored-item.ts'
import { directDeliveryLine, directLineSpoken, directTileCopy, formatEta, messageView } from './texts.ts'

/**
 * Ten bytes, so that four of them make the fraction 0.4.
 */
const ITEM = { mediaId: 'm', kind: 'image', mime: 'image/webp', bytes: 10, sha256: 'hash', senderId: 'ada' }
const AUTH_OK: ServerFrame = { type: 'auth-ok', self: { id: 'me', username: 'Me#1', displayName: 'Me' }, features: {} }
const sessionOf = (fields: Partial<MediaSession> = {}): MediaSession => ({
  ...{ type: 'media-session', roomId: 'r', role: 'receive', ...ITEM, ...fields },
})

/**
 * `isHere` is whether the device already has the item, `accepts` what its auto-accept rule
 * answers. Both apply to every item.
 */
function playDirect({ isHere = false, accepts = true } = {}) {
  const clock = manualClock()
  const sent: ClientFrame[] = []
  const opened: DirectCallbacks[] = []
  // Shared by all opened sessions, so its calls show the order in which they were closed.
  const close = vi.fn()
  function open(callbacks: DirectCallbacks) {
    opened.push(callbacks)
    return { close }
  }
  const host = {
    hasLocal: async () => isHere,
    openSend: (_session, _name, callbacks) => open(callbacks),
    openReceive: (_session, callbacks) => open(callbacks),
    nameOf: () => null,
    rememberName: vi.fn(),
    onReceived: vi.fn(),
    // Fixed, so a `pausedAt` of 0.4 in a view shows that it came from the host.
    keptFraction: () => 0.4,
    discardPartial: vi.fn(),
    clearPartials: vi.fn(),
    onPartialsCleared: () => () => {},
  } satisfies DirectHost
  // `push` returns the new length, so `send` always reports success.
  const { actions, handle, reset } = createDirectSync(() => ({ send: (frame) => sent.push(frame) > 0 }), clock)
  actions.setDirectHost(host)
  actions.setDirectAutoAccept(() => accepts)
  async function hear(...frames: ServerFrame[]) {
    // All frames of one call are handled in the same turn, before the sessions' code has loaded if
    // it is the first call. Waiting for the import then lets the sessions act on them.
    frames.forEach(handle)
    await vi.dynamicImportSettled()
  }
  return { ...actions, reset, clock, sent, opened, close, host, hear, view: () => actions.directView('m') }
}

test('the items of one turn are asked for together, in pages, and again after a reconnect', async () => {
  const { watchDirect, clock, sent, hear } = playDirect()
  // 52 watches cover 51 items, as `m0` is watched by the first and the last.
  const stops = Array.from({ length: 52 }, (_, at) => watchDirect(`m${at % 51}`, 'dm:ada'))
  clock.advance(0)
  // Drops all but the first watch. `m0` had two, so it is still watched and is the only one asked
  // for after the reconnect.
  for (const stop of stops.slice(1)) stop()
  await hear(AUTH_OK)
  clock.advance(0)
  expect(sent).toMatchObject([{ mediaIds: { length: 50 } }, { mediaIds: ['m50'] }, { mediaIds: ['m0'] }])
})

// An item already here is answered `delivered` and a refused one `declined`, which leaves a card
// to tap. A file is refused even when the rule accepts, but `requested` overrides both. A sender
// without the item answers `gone`.
test.each<[Parameters<typeof playDirect>[0], Partial<MediaSession>, string | undefined, string | undefined]>([
  [{ isHere: true }, {}, 'delivered', 'delivered'],
  [{ accepts: false }, {}, 'declined', 'tap'],
  [{}, { kind: 'file' }, 'declined', 'tap'],
  [{ accepts: false }, { kind: 'file', requested: true }, undefined, 'sending'],
  [{}, { role: 'send' }, 'gone', undefined],
])('a device with %o answers the session %o with %s', async (device, fields, outcome, state) => {
  const { hear, sent, view } = playDirect(device)
  await hear(sessionOf(fields))
  // A session that opens sends no outcome yet.
  expect(sent).toMatchObject(outcome ? [{ outcome }] : [])
  expect(view().state).toBe(state)
})

test('a failed receive shows what is kept and the server’s countdown, then fades', async () => {
  const { hear, opened, view, clock, sent } = playDirect()
  // The same session twice must open only one channel.
  await hear(sessionOf(), sessionOf())
  opened[0]?.onProgress(0.4)
  // The server's `waiting` must not hide a receive that is under way.
  await hear({ type: 'media-direct-state', mediaId: 'm', state: 'waiting' })
  expect([opened.length, view()]).toMatchObject([1, { state: 'sending', progress: 0.4 }])
  opened[0]?.onError('connection')
  await hear({ type: 'media-session-end', roomId: 'r', mediaId: 'm', reason: 'failed', retryInMs: 3_600_000 })
  // The server's hour is cut to ten minutes, so `retryAt` lies 600,000 ms ahead.
  expect(view()).toMatchObject({ state: 'waiting', failed: true, pausedAt: 0.4, retryAt: clock.now() + 600_000 })
  // Ten seconds past the retry time, the failure has faded but the kept fraction still shows.
  clock.advance(610_000)
  expect([sent, view()]).toMatchObject([[{ outcome: 'failed' }], { failed: false, progress: null, pausedAt: 0.4 }])
})

test('a reconnect keeps the bytes, an unsend drops them, and only the end of a sign-in clears them all', async () => {
  const { hear, opened, view, close, watchDirect, host, reset } = playDirect()
  // A reset before the first `auth-ok` must leave the partials alone.
  reset()
  // Without a watch, the reconnect would forget this view.
  watchDirect('m', 'dm:ada')
  await hear(sessionOf())
  await hear(AUTH_OK)
  expect(view()).toMatchObject({ state: 'sending', progress: null, pausedAt: 0.4 })
  await hear(sessionOf({ roomId: 'second' }))
  // The deletion and a new session arrive in one turn. The item counts as unsent by then, so the
  // third session never opens.
  await hear({ type: 'dm-deleted', messageId: 'x', mediaIds: ['m'] }, sessionOf({ roomId: 'third' }))
  // The reconnect closed the first session with its bytes kept, and the deletion closed the second
  // without.
  expect([view().state, opened.length, close.mock.calls.flat()]).toEqual([
    'deleted',
    2,
    [{ keep: true }, { keep: false }],
  ])
  expect(host.clearPartials).not.toHaveBeenCalled()
  reset()
  expect(host.clearPartials).toHaveBeenCalledOnce()
})

test('the sender sees the slowest send, and where it stopped when the other person left', async () => {
  const { hear, opened, view } = playDirect({ isHere: true })
  // One send goes to the other person and one to a device of the own account, each in its own
  // room.
  await hear(sessionOf({ role: 'send', toOwn: false }), sessionOf({ role: 'send', toOwn: true, roomId: 'own' }))
  opened[0]?.onProgress(0.3)
  opened[1]?.onProgress(0.8)
  expect(view().serving).toBe(0.3)
  await hear({ type: 'media-session-end', roomId: 'r', mediaId: 'm', reason: 'left' })
  // With the first send gone, 0.8 is the slowest one left, and 0.3 remains as the place where the
  // other stopped.
  expect(view()).toMatchObject({ serving: 0.8, sendPausedAt: 0.3 })
})

/**
 * Both receives made from this share `held`, so the second opens at the offset the first reached.
 * `calls` records whether the store was told to keep or to abort.
 */
function playStore() {
  const calls: string[] = []
  let held = 0
  const store = {
    ...memoryStore().store,
    writeResume: async () => ({ id: 'w', offset: held }),
    async writeAppend(_id: string, bytes: { byteLength: number }) {
      // Counts the bytes only after a timer, so that a write takes time as a real one does.
      await new Promise((resolve) => setTimeout(resolve))
      held += bytes.byteLength
    },
    writeKeep: async () => void calls.push('keep'),
    writeAbort: async () => void calls.push('abort'),
  }
  const partials = createPartials(store)
  return { calls, partials, receive: () => new StoredReceive(store, partials, ITEM, 'received') }
}

test('a broken receive resumes after its last byte; a peer that aborts right there costs the kept bytes', async () => {
  const { calls, partials, receive } = playStore()
  const [first, second] = [receive(), receive()]
  await first.open()
  await first.write(new Uint8Array(4))
  first.endAfter({ kind: 'connection', resumable: true, message: '' })
  // 4 of 10 bytes were written, which gives the fraction 0.4 at once and the offset 4 for the next
  // receive.
  expect([partials.fractions.get('m'), await second.open()]).toEqual([0.4, 4])
  // The second receive has written nothing since it opened. An abort then drops the kept bytes,
  // although the error says `resumable`.
  second.endAfter({ kind: 'aborted', resumable: true, message: '' })
  expect([partials.fractions.get('m'), calls]).toEqual([undefined, ['keep', 'abort']])
})

test('a send reads the store in blocks, from the side that has the item', async () => {
  const readRange = vi.fn(async (_id, _ext, side) =>
    side === 'own' ? Uint8Array.of(0, 1, 2, 3, 4, 5, 6, 7, 8, 9) : null,
  )
  const readerOf = (bytes: number) =>
    storedReader({ ...memoryStore().store, readRange }, { ...ITEM, bytes }, ['received', 'own'])
  const read = readerOf(10)
  // The first read asks `received`, gets null, and then takes the whole block from `own`. The
  // second read is served from that block, so the store is asked twice in all.
  expect([...(await read(0, 2)), ...(await read(8, 2)), readRange.mock.calls.length]).toEqual([0, 1, 8, 9, 2])
  // The item claims 11 bytes and the store yields 10, so even a read of the first two fails.
  await expect(readerOf(11)(0, 2)).rejects.toThrow('stored item is short')
})

// Rounding never promises too much: 0.999 shows as 99%, and 2200 ms as 3 s. A kept 0.004 shows as
// 1% instead of 0%. Running progress also takes precedence over an earlier failure.
test.each<[Partial<DirectView>, boolean, string]>([
  [{ state: 'sending', failed: true, progress: 0.999, eta: 0 }, false, 'Receiving 99% · a few seconds left'],
  [{ state: 'delivered', failed: true }, false, 'Get it again'],
  [{ failed: true, retryAt: 2200, pausedAt: 0.004 }, false, 'Couldn’t receive — paused at 1%, retrying in 3 s'],
  [{ failed: true, failReason: 'left' }, true, 'Your other device went offline — continues when it’s back'],
  [{ state: 'waiting', pausedAt: 0.5 }, false, 'Waiting for the sender to be online — 50% here'],
  [{ state: 'phone-too-large' }, true, 'Over 256 MB — open it on your computer'],
])('the card of %o', (view, self, label) => {
  const who = { senderName: '', senderOnPhoneOnly: false, self }
  expect(directTileCopy({ progress: null, ...view }, who, 0).label).toBe(label)
})

test('a message is delivered once every item has arrived', () => {
  // Each position in `have` is one person, so the same index in two items means the same `userId`.
  const item = (have: boolean[], view: Partial<DirectView> = {}): DirectView => ({
    ...{ progress: null, delivery: have.map((delivered, at) => ({ userId: `u${at}`, delivered })), ...view },
  })
  const lineOf = (...items: DirectView[]) => directDeliveryLine(messageView(items), () => '', true)
  // In the first message `u0` lacks the second item, so only `u1` has everything. The third shows
  // the slower of two sends, and in the last an item without `delivery` leaves no line at all.
  expect([
    lineOf(item([true, true]), item([false, true])),
    lineOf(item([true]), item([true])),
    lineOf(item([true]), item([false], { serving: 0.3 }), item([false], { serving: 0.8 })),
    lineOf(item([true]), { progress: null }),
  ]).toEqual(['Delivered to 1 of 2', 'Delivered to everyone', 'Sending 30%', null])
})

test('the sender’s line and its estimate', () => {
  const line = (have: boolean[], view: Partial<DirectView> = {}) => {
    const delivery = have.map((delivered) => ({ userId: 'u', delivered }))
    return directDeliveryLine({ progress: null, delivery, ...view }, () => '', false) ?? ''
  }
  // A completed delivery outranks a send that is still running at 0.5.
  expect([line([true], { serving: 0.5 }), line([false], { sendPausedAt: 0.3 }), line([true, false])]).toEqual([
    'Delivered',
    'Waiting for them — paused at 30%',
    'Delivered to 1 of 2',
  ])
  // The spoken form drops the percentage and the time left.
  expect(directLineSpoken(line([false], { serving: 0.42, servingEta: 170 }))).toBe('Sending')
  // Times are rounded up: 3601 s is just over 60 minutes and becomes 61, and 7170 s is 119.5
  // minutes and becomes 2 h.
  expect([59, 3599.5, 3601, 7170].map(formatEta)).toEqual(['60 s left', '60 min left', '1 h 1 min left', '2 h left'])
  const estimate = etaEstimator(1000)
  // The first two samples are too few for an estimate. By the third, 0.1 has moved per second and
  // 0.8 is left, which makes 8 s.
  expect([estimate(0, 0), estimate(0.1, 1000), estimate(0.2, 2000)]).toEqual([null, null, 8])
})
