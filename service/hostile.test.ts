/*
 * Sends the service what a well-behaved client wouldn't, and checks that nothing leaks, changes or
 * fails. The first tests act as people without access to a thread, or as a friend who claims too
 * much. The middle ones walk through the registered handlers and POST routes and feed them wrong
 * values, with the service's log as the judge. The last ones check the limits on size and on where
 * a request comes from.
 */
import { get } from 'node:http'
import { expect, test } from 'vitest'
import type { ClientFrame } from '../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../shared/limits.ts'
import { KEY_BYTES, serializeKeyEnvelope } from '../shared/media/envelope.ts'
import { DOMAINS } from './domains.ts'
import { communityScene } from './testing/community-scene.ts'
import { scene } from './testing/scene.ts'

/**
 * Every frame names a real message or a real person, so it can't be turned away just for pointing
 * at nothing.
 */
const attacksOn = (messageId: string, userId: string): ClientFrame[] => [
  { type: 'dm-edit', messageId, newBody: 'changed' },
  { type: 'dm-delete', messageId },
  { type: 'dm-react', messageId, emoji: '👎', add: true },
  { type: 'dm-pin', messageId, pinned: true },
  { type: 'message-full-req', ref: `dm:${userId}`, messageId },
  { type: 'dm-history-req', withUserId: userId, aroundId: messageId },
  { type: 'dm-pins-req', withUserId: userId },
  { type: 'dm-read', withUserId: userId, upToTs: 8e15 },
  { type: 'dm-typing', toUserId: userId, isTyping: true },
  { type: 'dm-send', toUserId: userId, body: 'hello', replyToId: messageId },
  { type: 'profile-request', userId },
]

test.each(['nobody', 'a stranger', 'a former friend'])('%s reads and changes nothing of a thread', async (who) => {
  const { service, ada, ben, eve, device, hello } = await scene()
  // Ben wrote this himself, so as a former friend he's kept out even from his own words.
  const { id } = service.post(ben.id, ada.id, 'secret')
  const attacker = who === 'nobody' ? await hello() : await device(who === 'a stranger' ? eve : ben)
  // Turns Ben into a former friend. For the other two there's no friendship to end.
  attacker.send({ type: 'friend-remove', userId: ada.id })
  await attacker.take()
  // Ada connects and the thread is copied only after the removal, so neither shows its effects and
  // any later difference comes from the frames below.
  const victim = await device(ada)
  const before = service.thread(ada.id, ben.id)

  for (const frame of attacksOn(id, ada.id)) attacker.send(frame)
  expect(JSON.stringify(await attacker.take())).not.toMatch(/secret|Ada/)
  expect(await victim.take()).toEqual([])
  expect(service.thread(ada.id, ben.id)).toEqual(before)
})

test('a friend can’t forge a sender or a time, quote another thread, or change the other’s words', async () => {
  const { service, ada, ben, eve, device, clock } = await scene()
  service.makeFriends(ada.id, eve.id)
  const elsewhere = service.post(ben.id, ada.id, 'secret')
  const hers = service.post(ada.id, eve.id, 'my words')
  const attacker = await device(eve)
  clock.advance(5)
  // Fields that a client has no say in, plus a reply to a message from Ada's thread with Ben. They
  // go out with sendRaw because the typed send wouldn't accept them.
  const forged = { id: 'x', fromUserId: ada.id, ts: 1, pinnedAt: 1, ai: {}, replyToId: elsewhere.id }
  const mentions = [{ userId: ada.id, name: 'Ada', admin: true }]
  attacker.sendRaw({ type: 'dm-send', toUserId: ada.id, body: '@Ada', mentions, ...forged })
  attacker.send({ type: 'dm-edit', messageId: hers.id, newBody: 'not my words' })
  attacker.send({ type: 'dm-delete', messageId: hers.id })
  await attacker.take()

  const [first, second] = service.thread(ada.id, eve.id)
  expect(first?.body).toBe('my words')
  // Compares the whole message: a pin, an AI mark, a quoted reply or the extra "admin" in the
  // mention would make it fail. The sender and the time are the service's own.
  expect(second).toEqual({
    id: expect.not.stringMatching(/^x$/),
    fromUserId: eve.id,
    toUserId: ada.id,
    body: '@Ada',
    ts: clock.now(),
    mentions: [{ userId: ada.id, name: 'Ada' }],
  })
})

/**
 * Among these are a name with a special meaning on plain objects, half of a surrogate pair, and
 * lists and objects with the wrong contents.
 */
const RUBBISH = [undefined, null, -1, 1e308, '', '__proto__', '\ud800', [null], [{}], { text: 1 }]
/**
 * A line that starts with "ignored" tells of a frame turned away, which is the right outcome here.
 * Whatever else is logged counts as a failure.
 */
const failuresIn = (log: string[]) => log.filter((line) => !line.startsWith('ignored'))
const HANDLERS = DOMAINS.flatMap(({ frames = [] }) => frames).filter(({ type }) => type !== 'ping')

/** Every field gets the first that it takes. */
const SAMPLES = [
  ...['text', 1, true, false, [], null, {}, '2026-01-05', '2026', '👍', 'a'.repeat(64), 'A'.repeat(43)],
  ...'remove incoming answered voice p2p failed day yes mine busy offer channel fullDays'.split(' '),
  { type: 'offer', sdp: '' },
  { kind: 'delete', scheduleId: 's' },
  { kind: 'once', dayKey: '2026-01-05' },
  serializeKeyEnvelope({ key: new Uint8Array(KEY_BYTES), chunkSize: 2 ** 20 }),
]

test.each(HANDLERS)('no rubbish in a field of $type makes its handler fail', async ({ type, shape }) => {
  const { service, communityId, general: channelId, everyone, ada, ben, device, log } = await communityScene()
  const client = await device(ada)
  // Ids that exist, by field name, so that a handler gets past its lookups instead of stopping at
  // an unknown id.
  const real: Record<string, unknown> = {
    ...{ communityId, channelId, roleId: everyone.id, userId: ben.id, toUserId: ben.id, withUserId: ben.id },
    ...{ groupId: service.createGroup(ada.id, [ben.id]).id, messageId: service.post(ada.id, ben.id, 'hi').id },
  }
  // Takes the first value that the field's own check accepts, trying the real id before the
  // samples. Their order matters: a plain text field ends up with "text", while a stricter one
  // moves on to a later sample.
  const sampleFor = ([name, check]: [string, (value: unknown) => boolean]) => [
    name,
    [real[name], ...SAMPLES].find((value) => value !== undefined && check(value)),
  ]
  const sound = Object.fromEntries(Object.entries(shape).map(sampleFor))
  client.sendRaw({ ...sound, type })
  await client.take()
  // The sound frame must leave no line at all, not even an "ignored" one. Otherwise the spoiled
  // frames below might be dropped for another field and would prove nothing about this one.
  expect(log).toEqual([])
  // Spoils one field at a time and leaves the others sound, so a handler with three fields gets 30
  // frames. The type comes last, so no field can replace it.
  for (const name of Object.keys(shape)) for (const value of RUBBISH) client.sendRaw({ ...sound, [name]: value, type })
  await client.take()
  expect(failuresIn(log)).toEqual([])
})

test('what is no frame is ignored, and no rubbish in a request makes a handler fail', async () => {
  const { ada, device, log, post } = await scene()
  const client = await device(ada)
  // Broken JSON, JSON that isn't a frame, a type that is an inherited property name, and a byte
  // that isn't valid UTF-8.
  for (const raw of ['', '{', 'null', '[]', '{"type":{}}', '{"type":"constructor"}', Uint8Array.of(255)])
    client.sendRaw(raw)
  client.sendRaw({ type: 'no-such-frame' })
  await client.take()
  const paths = DOMAINS.flatMap(({ routes = [] }) => routes).filter(({ method }) => method === 'POST')
  for (const { path } of paths.filter((route) => route.path !== '/auth/reset')) {
    // Without a token, a tool's request isn't read at all.
    const refusal = path === '/mcp' ? 401 : 400
    for (const value of RUBBISH) {
      // The bare value is refused as a body. The request after it is a proper object with bad
      // fields, whose status may vary, so only the log speaks for it.
      expect((await post(path, value)).status).toBe(refusal)
      await post(path, { token: value, email: value, password: value, code: value, report: value })
    }
  }
  expect(failuresIn(log)).toEqual([])
  expect(log).toContain('ignored "no-such-frame": unknown type')
})

test('a frame one byte over the cap closes its socket and no other', async () => {
  const { ada, device } = await scene()
  const [client, other] = [await device(ada), await device(ada)]
  // Exactly at the cap the frame is still taken in, so it's the one extra byte that closes the
  // socket. Ada's second connection must stay open and hear nothing.
  client.sendRaw('x'.repeat(MAX_FRAME_BYTES))
  await client.take()
  client.sendRaw('x'.repeat(MAX_FRAME_BYTES + 1))
  await client.closed
  expect(await other.take()).toEqual([])
})

test('a web page can’t read the mailbox, and a huge request is refused', async () => {
  const { service, post } = await scene()
  const mailbox = `${service.httpUrl}/mailbox`
  // The request reaches the same server but names a foreign host, as it would from a page whose
  // own name had been pointed at this machine.
  const status = await new Promise((resolve) =>
    get(mailbox, { headers: { host: 'rebound.example' } }, (response) => resolve(response.resume().statusCode)),
  )
  expect(status).toBe(403)
  // Without this header a browser doesn't let a page from another origin read the answer.
  expect((await fetch(mailbox)).headers.has('access-control-allow-origin')).toBe(false)
  // The body is 3 MiB, and 413 is the HTTP status for content that's too large.
  expect((await post('/auth/login', 'x'.repeat(3 * 2 ** 20))).status).toBe(413)
})
