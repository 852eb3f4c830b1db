/*
 * Plays direct messages from end to end in a small world of connected devices. Devices send client
 * frames and then take the frames that have reached them, while `service` posts messages or reads
 * stored state directly. The clock moves only when a test advances it, so times can be compared
 * exactly. Arrays given to toMatchObject must match in length, so these checks also prove that no
 * extra frame arrived.
 */
import { expect, test } from 'vitest'
import type { ClientFrameOf } from '../../shared/frames/index.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

/** Ada and Ben, both connected, with nothing left to read. */
async function chat() {
  const world = await scene()
  const [a, b] = [await world.device(world.ada), await world.device(world.ben)]
  // Drops what reached Ada's device while Ben's was connecting. Left in place, it would shift the
  // exact lists that the tests compare.
  await a.take()
  return { ...world, a, b }
}

test('a message reaches every device of both, in rising time, and is marked delivered', async () => {
  const { a, b, ada, ben, device, clock } = await chat()
  // Ada's second device has to show the same frames as the one that sends.
  const desk = await device(ada)
  for (const body of ['one', 'two']) a.send({ type: 'dm-send', toUserId: ben.id, body, clientNonce: body })
  // The clock hasn't moved since the sends, so this is the first message's time. The second was
  // sent in the same instant and is pushed to ts + 1.
  const ts = clock.now()
  const toAuthor = [
    { type: 'dm', message: { fromUserId: ada.id, toUserId: ben.id, body: 'one', clientNonce: 'one', ts } },
    { type: 'dm-receipt', byUserId: ben.id, state: 'delivered', upToTs: ts },
    { type: 'dm', message: { body: 'two', ts: ts + 1 } },
    { type: 'dm-receipt', upToTs: ts + 1 },
  ]
  expect(await a.take()).toMatchObject(toAuthor)
  expect(await desk.take()).toMatchObject(toAuthor)
  const [first] = await b.takeOnly('dm')
  // Strict equality on purpose: it shows that Ben's copy carries no clientNonce, which only the
  // author's devices need.
  expect(first?.message).toEqual({
    id: expect.not.stringContaining(':'),
    fromUserId: ada.id,
    toUserId: ben.id,
    body: 'one',
    ts,
  })
})

test('a nonce is applied once for a day, also when its message was deleted, and is its sender’s own', async () => {
  const { a, b, ada, ben, service, clock } = await chat()
  const send = { type: 'dm-send', toUserId: ben.id, body: 'once', clientNonce: 'n' } as const
  a.send(send)
  const messageId = (await a.takeOnly('dm'))[0]?.message.id ?? ''
  // Exactly one day later the nonce must still hold, so the new text is ignored and the stored
  // 'once' comes back.
  clock.advance(DAY_MS)
  a.send({ ...send, body: 'twice' })
  expect(await a.take()).toMatchObject([{ message: { id: messageId, body: 'once', clientNonce: 'n' } }])
  expect(await b.takeOnly('dm')).toHaveLength(1)

  a.send({ type: 'dm-delete', messageId })
  a.send(send)
  // The first frame is the deletion itself. The repeated send then brings an empty echo and the
  // deletion once more.
  expect((await a.take()).slice(1)).toMatchObject([{ message: { body: '', clientNonce: 'n' } }, { messageId }])
  // Ben uses the same nonce and still gets a message stored, so nonces of different senders don't
  // collide.
  b.send({ ...send, toUserId: ada.id, body: 'mine' })
  await b.take()
  expect(service.thread(ada.id, ben.id)).toMatchObject([{ body: 'mine' }])
})

test('a refused send names its reason and its nonce, and stores nothing', async () => {
  const { a, ada, ben, eve, service } = await chat()
  // Each case changes one part of a send that would otherwise succeed. Writing to oneself counts
  // as not being friends, and a body of whitespace counts as empty.
  const cases: [Partial<ClientFrameOf<'dm-send'>>, string][] = [
    [{ toUserId: eve.id }, 'not-friends'],
    [{ toUserId: ada.id }, 'not-friends'],
    [{ body: ' \n' }, 'empty'],
    [{ body: 'x'.repeat(50_001) }, 'too-long'],
    [{ forwardOf: { ref: 'dm:x', messageId: 'y' } }, 'forward-unavailable'],
  ]
  for (const [change, reason] of cases) {
    // All five share one nonce. If a refusal used it up, the next case would get an echo and not
    // its own reason.
    a.send({ type: 'dm-send', toUserId: ben.id, body: 'hi', clientNonce: 'n', ...change })
    expect(await a.take()).toMatchObject([{ type: 'dm-rejected', clientNonce: 'n', reason }])
  }
  expect(service.thread(ada.id, ben.id)).toEqual([])
})

test('missed messages are counted, not replayed, and paging shows each of 5,000 once', async () => {
  const { service, ada, ben, device } = await scene()
  // Posted before either device connects, so all 5,000 are waiting when Ben arrives.
  const all = service.postMany(ada.id, ben.id, 5000).map(({ id }) => id)
  const a = await device(ada)
  const b = await device(ben)
  // After the first four frames exactly one may follow, the conversation list. Replayed messages
  // would make it longer.
  expect(b.greeting.slice(4)).toMatchObject([
    { conversations: [{ id: ada.id, unread: 5000, lastMessage: { body: 'message 5000' } }] },
  ])
  // One receipt covers the whole backlog, not one for each message.
  expect(await a.takeOnly('dm-receipt')).toMatchObject([{ state: 'delivered' }])

  const page = async (place: { before?: number; aroundId?: string }) => {
    b.send({ type: 'dm-history-req', withUserId: ada.id, ...place })
    const [answer] = await b.takeOnly('dm-history')
    expect([answer?.withUserId, answer?.before, answer?.aroundId]).toEqual([ada.id, place.before, place.aroundId])
    return { ...answer, ids: answer?.messages.map(({ id }) => id) ?? [] }
  }
  let oldest = await page({})
  const held = oldest.ids
  while (oldest.hasMore) {
    // Asks for what lies before the oldest message held. The page must leave that message out, or
    // the joined list would hold it twice.
    oldest = await page({ before: oldest.messages?.[0]?.ts })
    held.unshift(...oldest.ids)
  }
  // Compares order as well as content, so a gap, a repeat or a swapped page would fail.
  expect(held).toEqual(all)
  // A page of 50 around index 100 runs from 75 to 124: 25 older messages, the one asked for and 24
  // newer.
  expect(await page({ aroundId: all[100] })).toMatchObject({
    ids: all.slice(75, 125),
    hasMore: true,
    hasMoreNewer: true,
  })
  // An unknown id falls back to the newest page.
  expect(await page({ aroundId: 'unknown' })).toMatchObject({ ids: all.slice(-50), hasMoreNewer: false })
})

test('unread counts follow reads, mentions, replies and deletions', async () => {
  const { a, b, ada, ben, eve, service, clock } = await chat()
  const question = service.post(ben.id, ada.id, 'Lunch?')
  // Both claims fail: Eve is named in the text but isn't in this conversation, and Ben is in it
  // but isn't named.
  const plain = service.post(ada.id, ben.id, 'hm @Eve', {
    mentions: [
      { userId: eve.id, name: 'Eve' },
      { userId: ben.id, name: 'Ben' },
    ],
  })
  const reply = service.post(ada.id, ben.id, 'yes', { replyToId: question.id })
  service.post(ada.id, ben.id, '@Ben!', { mentions: [{ userId: ben.id, name: 'Ben' }] })
  expect(plain.mentions).toBeUndefined()
  expect(reply.replyTo).toEqual({ id: question.id, fromUserId: ben.id, body: 'Lunch?' })
  // All three of Ada's messages are unread. Two count as mentions: the reply to Ben's question and
  // the one that names him.
  expect(service.conversations(ben.id)).toMatchObject([{ unread: 3, mentionUnread: 2 }])

  // Reads only the plain message, which leaves the two that count as mentions.
  b.send({ type: 'dm-read', withUserId: ada.id, upToTs: plain.ts })
  expect(await b.takeOnly('read-elsewhere')).toMatchObject([{ id: ada.id, unread: 2, mentionUnread: 2 }])
  a.send({ type: 'dm-delete', messageId: reply.id })
  expect(await a.take()).toContainEqual({
    type: 'dm-receipt',
    byUserId: ben.id,
    state: 'read',
    upToTs: plain.ts,
    readAt: clock.now(),
  })
  // The deleted reply was still unread, so both counts fall from 2 to 1.
  expect(await b.take()).toMatchObject([{ type: 'dm-deleted' }, { unread: 1, mentionUnread: 1 }])

  // The first time lies far beyond the last message and the second far behind it. Neither may
  // stick: 'later' must still count as unread, and the older messages must stay read.
  b.send({ type: 'dm-read', withUserId: ada.id, upToTs: 8e15 })
  b.send({ type: 'dm-read', withUserId: ada.id, upToTs: 1 })
  await b.take()
  service.post(ada.id, ben.id, 'later')
  expect(service.conversations(ben.id)).toMatchObject([{ unread: 1, mentionUnread: 0 }])
})

test.each(['a', 'b'] as const)('read receipts stop when either side (%s) turns them off', async (side) => {
  const world = await chat()
  const { a, b, ada, ben, service } = world
  world[side].send({ type: 'set-read-receipts', enabled: false })
  // Waits until the setting has been handled, so that the read below comes after it.
  await world[side].take()
  b.send({ type: 'dm-read', withUserId: ada.id, upToTs: service.post(ada.id, ben.id, 'hi').ts })
  await b.take()
  a.send({ type: 'dm-history-req', withUserId: ben.id })
  // Searching the text for keys and values that start with "read" covers both the live receipt and
  // the fields in the history page.
  expect(JSON.stringify(await a.take())).not.toMatch(/"read/)
})

test('an edit from an outdated version is stale, unless it is the same edit again', async () => {
  const { a, b, ada, ben, service } = await chat()
  const { id: messageId } = service.post(ada.id, ben.id, 'first')
  const mentions = [{ userId: ben.id, name: 'Ben' }]
  const edit = { type: 'dm-edit', messageId, newBody: 'hi @Ben', mentions, baseEditedAt: 0 } as const
  // The first edit applies. The second is outdated but asks for the text already there, so it
  // passes in silence. The third is outdated and different, so it is the only one refused.
  for (const frame of [edit, edit, { ...edit, newBody: 'other' }]) a.send(frame)
  expect(await a.takeOnly('message-edit-rejected')).toMatchObject([{ messageId, reason: 'stale' }])
  expect(await b.takeOnly('dm-edited')).toMatchObject([{ body: 'hi @Ben', mentionsAdded: mentions, mentionUnread: 1 }])
})

test('a long text travels as a preview that opens no spoiler, and whole on request', async () => {
  const { b, ada, ben, service } = await chat()
  // The hidden part begins at 1990. A cut inside it would lose the closing bars and show the
  // words, so the preview has to stop before the opening ones.
  const body = `${'x'.repeat(1990)}||the gardener did it||`
  const { id: messageId } = service.post(ada.id, ben.id, body)
  b.send({ type: 'message-full-req', ref: `dm:${ada.id}`, messageId })
  expect(await b.take()).toMatchObject([
    { message: { body: 'x'.repeat(1990), fullLen: body.length } },
    { type: 'message-full', messageId, body },
  ])
})

test('reactions and pins apply once and name the other person to each', async () => {
  const { a, b, ada, ben, service } = await chat()
  const { id: messageId } = service.post(ada.id, ben.id, 'hi')
  await Promise.all([a.take(), b.take()])
  // Only the first counts: the second repeats it, and the last two aren't emoji.
  for (const emoji of ['👍🏽', '👍🏽', '1', '<img>']) b.send({ type: 'dm-react', messageId, emoji, add: true })
  for (const pinned of [true, true]) b.send({ type: 'dm-pin', messageId, pinned })
  b.send({ type: 'dm-pins-req', withUserId: ada.id })
  const reaction = { emoji: '👍🏽', userId: ben.id }
  const pins = { messages: [{ pinnedBy: ben.id, reactions: [reaction] }] }
  expect(await b.take()).toMatchObject([reaction, { withUserId: ada.id, pinned: true }, pins])
  // Ada adds and removes the same emoji that Ben gave. Her removal must leave his in place, as the
  // stored thread shows below.
  for (const add of [true, false]) a.send({ type: 'dm-react', messageId, emoji: '👍🏽', add })
  expect(await a.take()).toMatchObject([
    reaction,
    { withUserId: ben.id, userId: ben.id },
    { add: true },
    { add: false },
  ])
  expect(service.thread(ada.id, ben.id)).toMatchObject([{ reactions: [reaction] }])
})

test('a closed conversation returns with the next message; mutes reach every device, with their end', async () => {
  const { a, ada, ben, service, device, clock } = await chat()
  const desk = await device(ada)
  service.post(ada.id, ben.id, 'hi')
  const mute = { convoId: ben.id, mutedUntil: clock.now() + 1000 }
  a.send({ type: 'conversation-mute', ...mute })
  a.send({ type: 'conversation-hide', convoId: ben.id, hidden: true })
  await a.take()
  // Hiding empties the list of conversations but keeps the mute.
  expect((await desk.take()).slice(-2)).toMatchObject([mute, { conversations: [], mutes: [mute] }])

  // Moves the clock exactly to the end of the mute, which the new greeting still lists along with
  // that end.
  clock.advance(1000)
  service.post(ben.id, ada.id, 'back')
  expect((await device(ada)).greeting.at(-1)).toMatchObject({ conversations: [{ id: ben.id }], mutes: [mute] })
})
