/*
 * Runs the real client on a test network whose sockets and clock move only when a test moves them,
 * so waits can be checked to the millisecond. Each test starts from a client that is already
 * connecting, and `seen` collects what that client stores, gives up and delivers. The tests follow
 * a frame's way: whether it is written, how it waits in the queue, when a lost socket is replaced,
 * and how a doubtful one is probed.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../../../shared/limits.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { playMain } from '../../test-bridge.ts'
import { followSleep } from '../state/sleep.ts'
import { GatewayClient } from './client.ts'
import { OUTBOX_TTL_MS, readStoredOutbox } from './outbox-policy.ts'
import { testNetwork } from './test-network.ts'

const HELLO: ClientFrame = { type: 'hello', platform: 'desktop', sessionToken: 'token' }
const dm = (body: string, clientNonce = 'n'): ClientFrame => ({ type: 'dm-send', toUserId: 'bob', body, clientNonce })
const bodies = (entries: readonly OutboxEntry[]) => entries.map(({ msg }) => ('body' in msg ? msg.body : msg.type))

function connecting() {
  const net = testNetwork()
  const seen = { stored: [] as readonly OutboxEntry[], dropped: [] as OutboxEntry[], frames: [] as ServerFrame[] }
  const outboxHost = {
    // Each save brings the whole queue, so `stored` is replaced, while `dropped` and `frames`
    // grow.
    save: (entries: readonly OutboxEntry[]) => Object.assign(seen, { stored: entries }),
    onDrop: (entries: readonly OutboxEntry[]) => seen.dropped.push(...entries),
  }
  const client = new GatewayClient('wss://gateway.test', outboxHost, net)
  const onClose = vi.fn()
  client.onMessage = (frame) => seen.frames.push(frame)
  client.onClose = onClose
  client.outbox.setPersistReady()
  client.connect()
  // Plays the opening up to a live client. The pong answers the ping that the link sends on
  // opening, so the round trip is known and the server counts as one that answers. The list of
  // sent frames is emptied at the end, so a test sees only what follows.
  const authenticate = (roundTripMs = 0) => {
    net.latest().accept()
    net.clock.advance(roundTripMs)
    net.latest().receive({ type: 'pong' })
    client.send(HELLO)
    client.markAuthenticated()
    net.latest().sent.length = 0
  }
  return { ...net, client, seen, onClose, authenticate }
}

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('what is written', () => {
  test('each kind of frame waits for its stage of the connection', () => {
    const { client, latest } = connecting()
    const kinds = ['ping', 'dm-typing', 'secret-dm-send', 'dm-delete']
    const frames = readStoredOutbox(kinds.map((type) => ({ msg: { type } }))).map(({ msg }) => msg)
    // Sends all four frames on each call and keeps the types that were written at once.
    const written = () => frames.filter((frame) => client.send(frame)).map((frame) => frame.type)

    expect(written()).toEqual([])
    latest().accept()
    expect(written()).toEqual(['ping'])
    client.send(HELLO)
    expect(written()).toEqual(['ping', 'dm-typing'])
    client.flushOutbox()
    // A flush before authentication does nothing. The three that wait are one dm-delete from each
    // round so far; the other kinds were written or dropped, never queued.
    expect(client.outboxSize()).toBe(3)
    client.markAuthenticated()
    expect(written()).toEqual(kinds)
    latest().receive({ type: 'pong' })
    // A probe is out from here on, so the client isn't live and dm-delete has to wait. The other
    // three depend only on the stage of the connection and still go out.
    client.verifyLiveness()
    expect(written()).toEqual(['ping', 'dm-typing', 'secret-dm-send'])
    expect(client.outboxSize()).toBe(1)
  })

  test('without an account nothing is queued, and the socket is not condemned for lack of an answer', () => {
    const { client, clock, latest, sockets } = connecting()
    latest().accept()
    client.send({ ...HELLO, sessionToken: '' })
    clock.advance(3_600_000)
    expect(sockets).toHaveLength(1)
    latest().drop()
    // What the hello said about the account outlives its socket, so `send` returns before it
    // reaches the outbox.
    expect(client.send(dm('hi'))).toBe(false)
    expect(client.outboxSize()).toBe(0)
  })

  // The sign takes three bytes in UTF-8, so the body alone fills the cap and the JSON around it
  // goes over. Counted in characters it is only a third of that, and a check of the string's
  // length would let it pass.
  const body = '€'.repeat(MAX_FRAME_BYTES / 3)
  // Each row has a frame and the part of its refusal that is compared. The last two check only how
  // `ref` names the conversation.
  test.each<[ClientFrame, object]>([
    [dm(body), { type: 'dm-rejected', toUserId: 'bob', clientNonce: 'n' }],
    [
      { type: 'group-send', groupId: 'g', body, clientNonce: 'n' },
      { type: 'group-rejected', clientNonce: 'n' },
    ],
    [
      { type: 'channel-send', channelId: 'c', body, clientNonce: 'n' },
      { type: 'channel-rejected', clientNonce: 'n' },
    ],
    [
      { type: 'dm-edit', messageId: 'm', newBody: body },
      { type: 'message-edit-rejected', ref: '', messageId: 'm' },
    ],
    [{ type: 'group-edit', groupId: 'g', messageId: 'm', newBody: body }, { ref: 'group:g' }],
    [{ type: 'channel-edit', communityId: 'c', channelId: 'c', messageId: 'm', newBody: body }, { ref: 'chan:c' }],
  ])('an oversized frame is refused after send has returned (%#)', async (frame, refusal) => {
    const { client, seen, latest, authenticate } = connecting()
    authenticate()
    expect(client.send(frame)).toBe(false)
    expect(seen.frames).toEqual([])
    // The refusal is delivered in a microtask, so the caller has its false before `onMessage`
    // runs. One turn of the queue is enough to see it.
    await Promise.resolve()
    expect(seen.frames).toMatchObject([{ ...refusal, reason: 'too-long' }])
    expect([latest().sent, client.outboxSize()]).toEqual([[], 0])
  })

  test('a frame of exactly the cap passes, and a stored one over it does not take the replay down', () => {
    const { client, clock, latest, authenticate } = connecting()
    // The empty message gives the size of the envelope, and every "a" adds one byte, so this frame
    // has exactly the cap and one more letter exceeds it.
    const fitting = 'a'.repeat(MAX_FRAME_BYTES - JSON.stringify(dm('')).length)
    // The oversized entry comes first: a replay that stopped at it would never reach the one that
    // fits.
    client.restoreOutbox([`${fitting}a`, fitting].map((text) => ({ msg: dm(text), queuedAt: clock.now() })))
    authenticate()
    client.flushOutbox()
    expect(latest().sent.map((frame) => frame.body === fitting)).toEqual([true])
  })
})

describe('the queue', () => {
  test('of 51 frames a read is given up first, and repeated reads push nothing out', () => {
    const { client, seen } = connecting()
    client.send(dm('first'))
    for (let i = 0; i < 60; i++) client.send({ type: 'dm-history-req', withUserId: 'bob' })
    // The same read as the 60 before it, since neither the order of the keys nor an undefined
    // field makes a difference. With `before: 5` it is another read, so three entries wait: the
    // message and two reads.
    client.send({ withUserId: 'bob', before: undefined, type: 'dm-history-req' })
    client.send({ type: 'dm-history-req', withUserId: 'bob', before: 5 })
    expect(seen.stored).toHaveLength(3)
    // 3 and 48 make 51, one over the limit, and a read goes although the message "first" is older.
    // Below, "a" pushes out the second read, and only "b" costs the oldest message. Equal bodies
    // with different nonces stay separate.
    for (let i = 0; i < 48; i++) client.send(dm('same', `${i}`))
    expect([bodies(seen.dropped), seen.stored.length]).toEqual([['dm-history-req'], 50])
    for (const nonce of ['a', 'b']) client.send(dm('same', nonce))
    expect(bodies(seen.dropped).at(-1)).toBe('first')
  })

  test('a sick report that is sent twice offline waits once, and no message pushes it out before a read', () => {
    const { client, seen } = connecting()
    const report = { type: 'sick-report', communityId: 'c', fromDay: '2026-01-05' } as const
    for (const frame of [report, report]) client.send(frame)
    client.send({ type: 'dm-history-req', withUserId: 'bob' })
    // One report, one read and 49 messages make 51, so a single entry is given up. Had both
    // reports been kept, there would be two.
    for (let i = 0; i < 49; i++) client.send(dm('hi', `${i}`))
    expect([bodies(seen.dropped), seen.stored.length]).toEqual([['dm-history-req'], 50])
  })

  test('a burst of mutes and read marks pushes no words out', () => {
    const { client, seen } = connecting()
    client.send(dm('words'))
    // Mutes of 60 different conversations are more than the 50 places by themselves, so some of
    // them must give way, and the older message stays in front.
    for (let at = 0; at < 60; at++) {
      client.send({ type: 'conversation-mute', convoId: `c${at}`, mutedUntil: 1 })
      client.send({ type: 'dm-read', withUserId: 'bob', upToTs: at })
    }
    expect([seen.stored.length, bodies(seen.stored)[0]]).toEqual([50, 'words'])
  })

  test('a second edit of a message takes the place of the one that waits', () => {
    const { client, seen } = connecting()
    for (const [messageId, newBody] of [
      ['a', 'first'],
      ['b', 'other'],
      ['a', 'second'],
    ] as const) {
      client.send({ type: 'dm-edit', messageId, newBody, baseEditedAt: 5 })
    }
    // The new edit goes to the end of the queue and not into the old one's slot. The edit it
    // replaces isn't reported as dropped, because nothing the person wanted is lost.
    expect(seen.stored).toMatchObject([{ msg: { newBody: 'other' } }, { msg: { newBody: 'second' } }])
    expect(seen.dropped).toEqual([])
  })

  test('a join cancels only the queued leave of its own call', () => {
    const { client, seen } = connecting()
    client.send({ type: 'voice-leave', communityId: 'c', channelId: 'a' })
    client.send({ type: 'voice-leave', communityId: 'c', channelId: 'b' })
    client.send({ type: 'dm-call-leave', withUserId: 'a' })
    // The join can't be written yet and isn't queued either, but it still removes the leave of
    // channel a. The call with user a shares only the letter, so its leave stays.
    client.send({ type: 'voice-join', communityId: 'c', channelId: 'a' })
    expect(seen.stored).toMatchObject([{ msg: { channelId: 'b' } }, { msg: { withUserId: 'a' } }])
    expect(seen.dropped).toEqual([])
  })

  test('a restore merges by time and gives up what is too old or from the future', () => {
    const { client, clock, seen } = connecting()
    // A negative age is a time in the future. An entry may be up to 299,999 ms ahead, and at
    // 300,000 it is given up; an age of exactly the TTL is too old as well.
    const aged = (body: string, ageMs: number) => ({ msg: dm(body), queuedAt: clock.now() - ageMs })
    client.send(dm('new'))
    const adopted = client.restoreOutbox([
      aged('ahead', -299_999),
      aged('too far ahead', -300_000),
      aged('old', OUTBOX_TTL_MS - 1),
      aged('too old', OUTBOX_TTL_MS),
    ])
    // The adopted entries come back in the order they were given, while the stored queue is sorted
    // by time.
    expect(bodies(adopted)).toEqual(['ahead', 'old'])
    expect(bodies(seen.stored)).toEqual(['old', 'new', 'ahead'])
    expect(bodies(seen.dropped)).toEqual(['too far ahead', 'too old'])
  })

  test('the replay skips what expired meanwhile and collapses a read that was also stored', () => {
    const { client, clock, seen, latest, authenticate } = connecting()
    const read: ClientFrame = { type: 'dm-pins-req', withUserId: 'bob' }
    client.send(read)
    client.restoreOutbox([
      { msg: dm('stale'), queuedAt: clock.now() - OUTBOX_TTL_MS + 1 },
      { msg: read, queuedAt: clock.now() },
    ])
    authenticate(100)
    client.flushOutbox()
    expect([latest().sent, bodies(seen.dropped), seen.stored]).toEqual([[read], ['stale'], []])
  })

  test.each([
    ['a clock that is put right', 0, []],
    ['a day’s sleep', OUTBOX_TTL_MS, ['typed before']],
  ])('after %s (%i ms), of the words that wait %j are too old', (_, sleptMs, dropped) => {
    const main = playMain()
    onTestFinished(followSleep())
    const { client, clock, seen, authenticate } = connecting()
    client.send(dm('typed before'))
    const from = clock.now()
    // The time of day jumps by a whole TTL in both rows. Only a reported sleep turns that jump
    // into age; without one it counts as a corrected clock, and the words stay.
    clock.shiftTimeOfDay(OUTBOX_TTL_MS)
    if (sleptMs > 0) main.push(CH.system.sleep, { from, to: from + sleptMs })
    authenticate(100)
    client.flushOutbox()
    expect(bodies(seen.dropped)).toEqual(dropped)
  })

  test('closing leaves the stored queue, answers the waiters and ends every timer', async () => {
    const { client, clock, seen, latest } = connecting()
    client.send(dm('hi'))
    const live = client.awaitLive(5000)
    client.close()
    // An accept that arrives after the close must not bring the socket back to life.
    latest().accept()
    expect(latest().state()).toBe('closed')
    latest().drop()
    client.verifyLiveness()
    expect([await live, bodies(seen.stored), seen.dropped, clock.pendingTimers()]).toEqual([false, ['hi'], [], 0])
  })
})

describe('reconnecting', () => {
  test('the waits double up to 30 s, and only a minute of healthy life resets them', () => {
    const { clock, latest, untilNextSocket, authenticate } = connecting()
    const waitAfterDrop = () => {
      latest().drop()
      return untilNextSocket() / 1000
    }
    const waitAfterLife = (lifeMs: number) => {
      authenticate()
      clock.advance(lifeMs)
      latest().receive({ type: 'pong' })
      return waitAfterDrop()
    }
    // The wait after 16 s would be 32 s and is held at 30 s.
    expect(Array.from({ length: 7 }, waitAfterDrop)).toEqual([1, 2, 4, 8, 16, 30, 30])
    expect([waitAfterLife(59_000), waitAfterLife(60_000)]).toEqual([30, 1])
  })

  test('missed deadlines lengthen the next ones until a socket authenticates', () => {
    const { latest, untilNextSocket, authenticate } = connecting()
    // In each sum the first number is how long the socket was given and the second is the
    // back-off, which goes on doubling. The third socket was accepted but never authenticated,
    // which gives it 75 s.
    expect([untilNextSocket(), untilNextSocket()]).toEqual([25_000 + 1000, 40_000 + 2000])
    latest().accept()
    expect([untilNextSocket(), untilNextSocket()]).toEqual([75_000 + 4000, 60_000 + 8000])
    authenticate()
    latest().drop()
    untilNextSocket()
    // Authentication takes the deadline back to its first 25 s, but the short life before the drop
    // leaves the back-off at 30 s.
    expect(untilNextSocket()).toBe(25_000 + 30_000)
  })

  test('an address that is refused outright is tried again without a report', () => {
    const { clock } = testNetwork()
    const openSocket = vi.fn(() => {
      throw new SyntaxError('bad address')
    })
    new GatewayClient('nonsense', {}, { clock, openSocket }).connect()
    // Attempts come at 0, 1, 3 and 7 s, which makes four.
    clock.advance(7000)
    expect(openSocket).toHaveBeenCalledTimes(4)
  })

  test('silence ends a socket only on a server that has answered a ping', () => {
    const { client, clock, latest, sockets, onClose, untilNextSocket } = connecting()
    latest().accept()
    client.markAuthenticated()
    client.verifyLiveness()
    // No pong has ever come, so an hour of silence proves nothing, not even with a probe asked
    // for.
    clock.advance(3_600_000)
    expect([sockets.length, client.isLive]).toEqual([1, true])
    const silent = latest()
    silent.receive({ type: 'pong' })
    expect(untilNextSocket()).toBe(75_000 + 1000)
    // The socket was given up already, so its late close must not be reported a second time.
    silent.drop()
    expect(onClose).toHaveBeenCalledOnce()
  })

  test('a wake or a send skips the back-off, but keeps 3 s between attempts', () => {
    const { client, clock, latest, untilNextSocket } = connecting()
    for (let i = 0; i < 5; i++) {
      latest().drop()
      untilNextSocket()
    }
    // After six drops in a row the back-off is 30 s. The wake cuts that to the 3 s between
    // attempts, of which 1 s has passed.
    latest().drop()
    clock.advance(1000)
    client.verifyLiveness()
    expect(untilNextSocket()).toBe(2000)
    latest().drop()
    client.send(dm('nudges'))
    expect(untilNextSocket()).toBe(3000)
    latest().drop()
    // The last nudge by a send was 3 s ago, so this one changes nothing and the full 30 s apply.
    client.send(dm('too soon to nudge again'))
    expect(untilNextSocket()).toBe(30_000)
  })

  test('a clock set back does not keep a send from skipping the back-off', () => {
    const { client, clock, latest, untilNextSocket } = connecting()
    const waitAfterSend = () => {
      latest().drop()
      // Well short of the 30 s back-off, so a socket that is connecting now can only be the work
      // of the send. Measured by the time of day, the nudge before the shift would lie an hour
      // ahead and hold off the second one.
      clock.advance(16_000)
      client.send(dm('nudges'))
      return latest().state()
    }
    for (let i = 0; i < 5; i++) {
      latest().drop()
      untilNextSocket()
    }
    expect(waitAfterSend()).toBe('connecting')
    clock.shiftTimeOfDay(-3_600_000)
    expect(waitAfterSend()).toBe('connecting')
  })

  test.each(['jump', 'shiftTimeOfDay'] as const)(
    'a connect deadline that passed during sleep gets one grace, then a prompt retry (%s)',
    (sleep) => {
      const { client, clock, untilNextSocket } = connecting()
      clock[sleep](600_000)
      client.verifyLiveness()
      expect(untilNextSocket()).toBe(3000)
    },
  )
})

describe('the probe', () => {
  test('holds messages back until any frame proves the link', async () => {
    const { client, latest, authenticate } = connecting()
    authenticate()
    client.verifyLiveness()
    // A probe is under way already, so this adds no second ping.
    client.verifyLiveness()
    client.send(dm('held'))
    const live = client.awaitLive(1000)
    expect([client.isLive, latest().sentTypes()]).toEqual([false, ['ping']])
    // Any inbound data shows that the link works, even what can't be parsed, and the held message
    // follows at once.
    latest().receive('not even JSON')
    expect([await live, latest().sentTypes()]).toEqual([true, ['ping', 'dm-send']])
  })

  test('replaces a silent socket after a time that fits the link', () => {
    const { client, onClose, untilNextSocket, authenticate } = connecting()
    // The 800 ms round trip gives the probe more time: the next socket comes after 3600 ms,
    // against 3000 ms in the test below, where the trip takes 0.
    authenticate(800)
    client.verifyLiveness()
    expect(untilNextSocket()).toBe(3600)
    expect(onClose).toHaveBeenCalledOnce()
  })

  test('asks once more when the page slept through it', () => {
    const { client, clock, latest, untilNextSocket, authenticate } = connecting()
    authenticate()
    client.verifyLiveness()
    // The time for an answer ran out while nothing could be received, so the silence says nothing
    // about the socket, and it is asked again.
    clock.jump(10_000)
    client.verifyLiveness()
    expect(latest().sentTypes()).toEqual(['ping', 'ping'])
    expect(untilNextSocket()).toBe(3000)
  })

  test('waiting for a live connection starts none, and ends with its time or with authentication', async () => {
    const { client, clock, latest } = connecting()
    latest().accept()
    client.send(HELLO)
    const waits = [client.awaitLive(3000), client.awaitLive(9000)]
    clock.advance(3000)
    client.markAuthenticated()
    // The ping is the one from opening; the two waits added none.
    expect([await Promise.all(waits), latest().sentTypes()]).toEqual([
      [false, true],
      ['ping', 'hello'],
    ])
  })

  test('what was asked for before a sleep is not done after it', async () => {
    const { client, clock, latest } = connecting()
    latest().accept()
    const live = client.awaitLive(9000)
    // The 9 s ran out during the jump, so the authentication that follows comes too late for this
    // wait.
    clock.jump(3_600_000)
    client.markAuthenticated()
    expect(await live).toBe(false)
  })
})
