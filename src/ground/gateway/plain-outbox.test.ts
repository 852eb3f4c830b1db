import { describe, expect, test, vi } from 'vitest'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry, SettingValues } from '../../../shared/outbox.ts'
import { PlainOutbox } from './plain-outbox.ts'
import type { SettingOf } from './revision.ts'

const yard = { communityId: 'yard' }
const message = (clientNonce: string): ClientFrame => ({ type: 'dm-send', toUserId: 'ada', body: 'Hello', clientNonce })
const read = (withUserId: string): ClientFrame => ({ type: 'dm-history-req', withUserId })
/**
 * The nonce is the channel id, so `has('plans')` later asks whether the words for "plans" are
 * still kept.
 */
const words = (channelId: string): ClientFrame => ({
  type: 'channel-send',
  ...yard,
  channelId,
  body: 'Hello',
  clientNonce: channelId,
})
const role = (sets: SettingValues): ClientFrame => ({ type: 'community-role-update', ...yard, roleId: 'crew', ...sets })
const hide = (deny: number): ClientFrame => ({
  type: 'channel-set-override',
  ...{ ...yard, channelId: 'plans', roleId: 'all', allow: 0, deny },
})

/** One run of the program. `held` is what the server has told of the only role, and of who may read "plans". */
function start(
  held: { role?: SettingValues | null; plans?: SettingValues | null },
  stored: readonly OutboxEntry[] = [],
) {
  // Tests and callbacks share this object: the outbox writes to `wire`, `stored` and `lost`, while
  // a test flips `isLive` and `isRead`.
  const run = {
    isLive: false,
    isRead: false,
    wire: [] as ClientFrame[],
    stored,
    lost: [] as unknown[],
    unconfirmed: vi.fn(),
  }
  // Reads `held` anew at each call, so a test plays news from the server by changing that object.
  // Undefined means nothing was heard yet, so the setting isn't fresh; null means the server told
  // that the record is gone.
  const settingOf: SettingOf = (frame) => {
    if (frame.type === 'community-role-update') {
      const { type, communityId, roleId, ...sets } = frame
      return { key: roleId, held: held.role, isFresh: held.role !== undefined, sets }
    }
    // The held value stays 0 whatever is written, as if the server's news of the mute were still
    // on its way.
    if (frame.type === 'conversation-mute')
      return { key: 'mute', held: { mutedUntil: 0 }, isFresh: true, sets: { mutedUntil: frame.mutedUntil } }
    if (frame.type !== 'channel-set-override') return undefined
    const isFresh = held.plans !== undefined
    return { key: 'plans', held: held.plans, isFresh, sets: { deny: frame.deny }, isForReaders: () => true }
  }
  const outbox = new PlainOutbox({
    settingOf,
    now: () => 0,
    // The copy keeps the stored list apart from the live entries, as a real store would.
    save: (entries) => Object.assign(run, { stored: structuredClone(entries) }),
    // A lost setting shows up as the array of its lost parts, such as ['name'], and anything else
    // as its frame type.
    onDrop: (entries) => run.lost.push(...entries.map(({ msg, lost }) => lost ?? msg.type)),
    onUnconfirmed: run.unconfirmed,
    // Read at the time of asking, so setting `isRead` later settles what was written earlier.
    // Messages ignore it and wait for an answer.
    watchDelivery: () => () => run.isRead,
  })
  outbox.setPersistReady()
  outbox.restore(stored)
  // `push` returns the new length, so a live write gives true. While the socket is down nothing is
  // pushed and the outbox keeps the frame.
  const write = (frame: ClientFrame) => run.isLive && run.wire.push(frame) > 0
  const connect = ({ isLast = false } = {}) => {
    run.isLive = true
    // Must come before `resend`: words held back by a change on the wire can go in this same call
    // once that change counts as read.
    outbox.settleDelivered()
    outbox.resend(write, isLast)
    // Empties the wire and returns all of it, including frames that `send` wrote directly since
    // the last call.
    return run.wire.splice(0)
  }
  const cut = () => {
    run.isLive = false
    outbox.socketLost()
  }
  return Object.assign(run, { outbox, connect, cut, send: (frame: ClientFrame) => outbox.send(frame, write) })
}

test('any number of written changes leaves the unanswered message in its place', () => {
  const run = start({})
  run.connect()
  run.send(message('first'))
  // Written reactions don't count toward the cap in memory, so nothing is given up. Of the 61
  // entries the stored copy takes 50: the message and 49 reactions.
  for (let at = 0; at < 60; at++) run.send({ type: 'dm-react', messageId: `m${at}`, emoji: '👍', add: true })
  expect([run.outbox.has('first'), run.lost]).toEqual([true, []])
  expect([run.stored.length, run.stored[0]?.msg]).toEqual([50, message('first')])
})

test.each([
  { queued: 'reads', frameOf: read, kept: true },
  { queued: 'messages', frameOf: message, kept: false },
])('a list full of $queued keeps an unanswered message: $kept', ({ frameOf, kept }) => {
  const run = start({})
  run.connect()
  run.send(message('first'))
  run.cut()
  // With the first message that makes 51 entries for 50 places. A read gives way before a message
  // does; among messages alone, the first one goes.
  for (let at = 0; at < 50; at++) run.send(frameOf(`n${at}`))
  expect([run.outbox.has('first'), run.stored.length]).toEqual([kept, 50])
})

test('a message that is sent again takes the place of the first', () => {
  const run = start({})
  // The third send finds the entry with the same nonce and takes over its time stamp, so it sorts
  // before "second".
  for (const nonce of ['first', 'second', 'first']) run.send(message(nonce))
  expect(run.connect()).toEqual([message('first'), message('second')])
})

describe('a setting', () => {
  const before = { name: 'Crew', color: 'red' }

  test.each<[string, now: SettingValues | null, sent: SettingValues[], lost: unknown[]]>([
    ['goes over what others changed of it', { name: 'Crew', color: 'blue' }, [{ name: 'Hands' }], []],
    ['gives way to what others made of the same', { name: 'Deck', color: 'red' }, [], [['name']]],
    ['is quiet when others wanted the same', { name: 'Hands', color: 'red' }, [], []],
    ['is given up with what it belongs to', null, [], [['name']]],
  ])('that was changed offline %s', (_, now, sent, lost) => {
    const first = start({ role: before })
    first.send(role({ name: 'Hands' }))
    const next = start({ role: now }, first.stored)
    // What was sent stays stored because nothing has confirmed it yet; a change that gave way or
    // was already true leaves the list empty.
    expect([next.connect(), next.lost, next.stored.length]).toEqual([sent.map(role), lost, sent.length])
  })

  test('is stored by the last version too, with one record in place of the list', () => {
    const next = start({ role: before }, [{ msg: role({ name: 'Hands' }), queuedAt: 0, before: [{ name: 'Crew' }] }])
    expect(next.connect()).toEqual([role({ name: 'Hands' })])
  })

  test.each([
    { arrived: true, lost: [] },
    { arrived: false, lost: [['name']] },
  ])('is never written twice, and the person hears if it is missing: $arrived', ({ arrived, lost }) => {
    const held = { role: before }
    const run = start(held)
    run.connect()
    run.send(role({ name: 'Hands' }))
    run.cut()
    if (arrived) held.role = { name: 'Hands', color: 'red' }
    // The first write is still on the wire; without this, `connect` would return it and it would
    // look like a second one.
    run.wire.length = 0
    expect([run.connect(), run.lost, run.stored]).toEqual([[], lost, []])
  })

  test('may have been saved, for all one knows, if it was written and its record is gone', () => {
    const held: Parameters<typeof start>[0] = { role: before }
    const run = start(held)
    run.connect()
    run.send(role({ name: 'Hands' }))
    run.cut()
    // With the record gone there is nothing to compare with, so the change is told as unconfirmed
    // instead of lost.
    held.role = null
    run.connect()
    expect([run.lost, run.unconfirmed.mock.calls]).toEqual([[], [['changed a role']]])
  })

  test.each([true, false])('of one’s own that may have arrived (%s) is not someone else’s', (arrived) => {
    const held = { role: before }
    const run = start(held)
    run.connect()
    run.send(role({ name: 'Hands' }))
    run.cut()
    run.wire.length = 0
    run.send(role({ name: 'All hands' }))
    // "Hands" differs from the "Crew" the change started from, but this device wrote it itself, so
    // it is no conflict.
    if (arrived) held.role = { name: 'Hands', color: 'red' }
    expect([run.connect(), run.lost]).toEqual([[role({ name: 'All hands' })], []])
  })

  test('that is saved again after its connection died goes then, and nobody hears that the first was lost', () => {
    const run = start({ role: before })
    run.connect()
    run.send(role({ name: 'Hands' }))
    run.cut()
    run.send(role({ name: 'Hands' }))
    run.wire.length = 0
    expect([run.connect(), run.lost]).toEqual([[role({ name: 'Hands' })], []])
  })

  test('that is put back after it was written, but before the server tells, is written too', () => {
    const mute = (mutedUntil: number): ClientFrame => ({ type: 'conversation-mute', convoId: 'bea', mutedUntil })
    const run = start({})
    run.connect()
    run.send(mute(9))
    // Without `cut`, the outbox still counts the first mute as on the wire. The second equals the
    // held 0, yet must go, or the 9 would stand.
    run.isLive = false
    run.send(mute(0))
    expect(run.connect()).toEqual([mute(9), mute(0)])
  })

  test('that is put back before it could go gives way to what others made of it since', () => {
    const held = { role: before }
    const run = start(held)
    run.send(role({ name: 'Hands' }))
    run.send(role({ name: 'Crew' }))
    // "Hands" never left this device, so the held "Hands" must come from someone else, and the
    // return to "Crew" gives way.
    held.role = { name: 'Hands', color: 'red' }
    expect([run.connect(), run.lost]).toEqual([[], [['name']]])
  })

  test('that is put back before it could go never goes', () => {
    const run = start({ role: before })
    run.send(role({ name: 'Hands', color: 'blue' }))
    expect(run.outbox.expected(role(before))).toEqual(role({ name: 'Hands', color: 'blue' }))
    run.send(role({ name: 'Crew' }))
    expect(run.connect()).toEqual([role({ name: 'Crew', color: 'blue' })])
  })
})

test('many changes of one setting are each worked out once at the reconnect', () => {
  let asked = 0
  const run = start({
    get role() {
      asked += 1
      return { name: 'Crew' }
    },
  })
  for (let at = 0; at < 30; at++) run.send(role({ name: `Crew ${at}` }))
  // Sending reads the role too; only the reads of the reconnect are to be counted.
  asked = 0
  expect(run.connect()).toEqual([role({ name: 'Crew 29' })])
  // The bound of 300 leaves room for several reads per change, whereas comparing 30 changes
  // pairwise anew would take about 900.
  expect(asked).toBeLessThan(30 * 10)
})

describe('who may read', () => {
  test('later actions in the community wait until a change of it can go; words wait until it has arrived', () => {
    const held: Parameters<typeof start>[0] = { plans: { deny: 0 } }
    const run = start(held)
    const leave: ClientFrame = { type: 'channel-delete', ...yard, channelId: 'old' }
    for (const frame of [hide(1), words('plans'), leave, words('deck'), message('to ada'), read('ada')]) run.send(frame)
    // The override can't be compared now, so it waits and all that follows in "yard" waits behind
    // it. The direct message and the read belong to no community and go.
    held.plans = undefined
    expect(run.connect()).toEqual([message('to ada'), read('ada')])
    expect(run.send(words('late'))).toBe(false)

    held.plans = { deny: 0 }
    // The override is written but not yet read. The words for "plans" wait for that, and the later
    // "yard" entries wait behind those words, so the second connect writes nothing.
    expect([run.connect(), run.connect()]).toEqual([[hide(1)], []])
    run.isRead = true
    expect(run.connect()).toEqual([words('plans'), leave, words('deck'), words('late')])
  })

  const lose: Record<string, (run: ReturnType<typeof start>, held: Parameters<typeof start>[0]) => void> = {
    'was changed elsewhere': (run, held) => {
      // 4 is neither the 0 the change started from nor the 1 it wanted, so it gives way.
      held.plans = { deny: 4 }
      run.connect()
    },
    'never becomes known': (run, held) => {
      held.plans = undefined
      run.connect({ isLast: true })
    },
    'is refused': (run) => {
      run.connect()
      run.outbox.onRefused(
        ({ type }) => type === 'channel-set-override',
        () => false,
      )
    },
    'is lost with its connection': (run) => {
      // The override is written once and then cut off. The held value is still 0 at the reconnect,
      // so it counts as lost and isn't written again.
      run.connect()
      run.cut()
      run.connect()
    },
  }
  test.each(Object.keys(lose))('when a change of it %s, the words behind it stay here', (how) => {
    const held: Parameters<typeof start>[0] = { plans: { deny: 0 } }
    const run = start(held)
    for (const frame of [hide(1), words('plans'), words('deck')]) run.send(frame)
    lose[how]?.(run, held)
    run.connect()
    // "deck" has been written by now, but stays in the list until the server answers it. The list
    // of losses may also hold the override's own part, hence the loose match.
    expect([run.outbox.has('plans'), run.outbox.has('deck'), run.lost]).toMatchObject([
      false,
      true,
      expect.arrayContaining(['channel-send']),
    ])
  })

  test('when a change of it is refused because someone else has done the same, the words behind it go', () => {
    const run = start({})
    run.connect()
    run.send({ type: 'community-remove-member', ...yard, userId: 'bea' })
    run.send(words('plans'))
    // The second test says the refused removal is already done, so the words behind it are kept;
    // they go once `isRead` settles the removal.
    run.outbox.onRefused(
      ({ type }) => type === 'community-remove-member',
      () => true,
    )
    run.wire.length = 0
    run.isRead = true
    expect([run.connect(), run.lost]).toEqual([[words('plans')], []])
  })
})
