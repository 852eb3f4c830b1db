/*
 * Plays whole conversations against a scripted server: sends, edits, retries and forwarding
 * choices, crossed with lost links, restarts, long waits and changed device lists. A test opens a
 * harness, changes its link, vault, identity or clock, and then compares the frames that went out
 * with what is left in the queue and on disk. Passing the disk of one harness to the next plays a
 * restart. The echo helpers turn sent frames into the server's answers, which is what empties the
 * queue.
 */
import { expect, test } from 'vitest'
import { newMessageUuid } from '../../../../../shared/secret/ids.ts'
import { pinnedAt } from '../../../../../shared/secret/pins/test-pages.ts'
import { extendChain, makeDevice } from '../../../../../shared/secret/testing.ts'
import { headerOf } from '../rows.ts'
import {
  envelopeOf,
  KIT,
  KIT_PIN,
  ME,
  openThread,
  type PlayedThreads,
  playThreads,
  said,
  settle,
  storedRow,
} from '../test-threads.ts'

const PHONE = makeDevice('Phone')
const WITH_PHONE = extendChain(KIT, { add: [PHONE] })
/**
 * A second state of Kit's chain, one device further on. Frames sealed for it carry epoch 2, which
 * the tests below use to tell a new seal from an old one.
 */
const MOVED = pinnedAt(WITH_PHONE)
/**
 * It carries a reply so that a test can check that an edit of it keeps the reply.
 */
const MINE = said('m', 'typo', { by: ME, replyTo: { fromUserId: 'kit', uuid: newMessageUuid() } })

/**
 * A reason hides the state: a failed entry reads as 'secret-held' or 'secret-stale', one without a
 * reason as 'waiting' or 'sending'.
 */
const queued = ({ controller }: PlayedThreads) => controller.state.pending.map(({ state, reason }) => reason ?? state)

/**
 * The Set drops a frame object that went out more than once, so a repeat yields one row, as it
 * would on a server. Rows are dated one millisecond apart to keep the order of sending, and carry
 * the nonce by which a row can be matched to its entry.
 */
async function echoSends(me: PlayedThreads) {
  const rows = [...new Set(me.sentOf('secret-dm-send'))].map((frame, at) => ({
    ...storedRow(`s${at}`, frame, me.clock.now() + at),
    clientNonce: frame.clientNonce,
  }))
  await me.hear(...rows.map((message) => ({ type: 'dm', message }) as const))
}

/**
 * The body stays empty because the new words travel in the envelope. The message id is fixed, so
 * this serves only tests that edit 'm'.
 */
async function echoEdits(me: PlayedThreads) {
  for (const frame of me.sentOf('secret-dm-edit')) {
    await me.hear({
      type: 'dm-edited',
      messageId: 'm',
      body: '',
      editedAt: me.clock.now() + 9,
      envelope: envelopeOf(frame),
    })
  }
}

/**
 * Retry returns before its work is done, so the promises it started are given time to run before
 * the caller looks.
 */
async function retryAll(me: PlayedThreads) {
  for (const { clientNonce } of me.controller.state.pending) me.controller.retry(clientNonce)
  await settle()
}

test('written offline, then a restart: each arrives once, in order, with its reply and history wraps', async () => {
  const before = await openThread()
  before.link.isUp = false
  await before.pass(61_000)
  const replyTo = { fromUserId: 'kit', uuid: newMessageUuid() }
  // Neither send waits for the other here; the turns taken per peer keep 'one' in front. The
  // second text is 18,000 bytes in UTF-8, so a long message is covered too.
  await Promise.all([
    before.controller.send('kit', 'one', { replyTo }),
    before.controller.send('kit', 'ü'.repeat(9000)),
  ])

  const me = await openThread([], before.disk)
  // Two history wraps per frame, one for each account, have to survive being stored and read back.
  expect(me.sentOf('secret-dm-send').map(({ hkWraps }) => hkWraps?.length)).toEqual([2, 2])
  await echoSends(me)
  expect(me.shown()).toEqual(['one', 'ü'.repeat(9000)])
  // With both rows landed nothing is unsent, so the queue serializes to null and the disk holds
  // that as text.
  expect([me.thread().messages[0]?.secretRow.replyTo, me.disk.json]).toEqual([replyTo, 'null'])
})

test('a send waits for the list that opening the thread asked for, and leaves out a removed device', async () => {
  const me = playThreads()
  await me.connect()
  me.pin(MOVED)
  me.link.holdsFetches = true
  me.controller.open('kit')
  void me.controller.send('kit', 'not for the thief')
  // An unrelated change of identity must not let the waiting send slip past the list.
  me.setIdentity({ alertsRevision: 1 })
  await settle()
  // Opening and sending share one fetch. The words are already queued as 'waiting', but no frame
  // exists yet.
  expect([queued(me), me.sentOf('secret-dm-send'), me.link.fetches]).toEqual([['waiting'], [], 1])
  await me.answerFetches(pinnedAt(extendChain(WITH_PHONE, { remove: [PHONE] })))
  expect(me.sentOf('secret-dm-send').map((frame) => headerOf(frame)?.audience.includes(PHONE.sdId))).toEqual([false])
})

test('a list that is announced as changed is fetched before the next seal, unless no thread needs it', async () => {
  const me = await openThread()
  me.link.holdsFetches = true
  const changed = (userId: string) => ({ type: 'secret-roster-changed', userId, ...WITH_PHONE.current }) as const
  // Only Kit has an open thread, so the other announcement must cost no fetch. The expected 2 are
  // the one for opening and the one for Kit's change.
  await me.hear(changed('someone else'), changed('kit'))
  void me.controller.send('kit', 'hi')
  await settle()
  await me.answerFetches(MOVED)
  expect(me.link.fetches).toBe(2)
  expect(me.sentOf('secret-dm-send').map((frame) => headerOf(frame)?.audience.includes(PHONE.sdId))).toEqual([true])
})

test('once this device is approved, an open thread gets the list that its vault could not take before', async () => {
  const me = playThreads()
  await me.connect()
  me.setIdentity({ claimed: false })
  // The vault holds no list for Kit yet, so what opening the thread fetched is of no use until the
  // claim goes through and the list is asked for again.
  me.vault.peer = null
  me.controller.open('kit')
  await settle()
  me.vault.peer = KIT_PIN
  me.setIdentity({ claimed: true })
  await settle()
  expect(me.controller.sendBlock('kit')).toBeNull()
})

test('a lost fetch makes no list fresh', async () => {
  const me = playThreads()
  await me.connect()
  me.pin(KIT_PIN)
  me.link.holdsFetches = true
  me.controller.open('kit')
  await me.answerFetches('lost')
  void me.controller.send('kit', 'hi')
  await settle()
  // The first fetch was lost, so the send has to ask again instead of taking the list as fresh.
  expect(me.link.fetches).toBe(2)
  // The second fetch stays unanswered. After eight seconds the send stops waiting and goes out
  // with the list that is already pinned.
  await me.pass(8000)
  expect(queued(me)).toEqual(['sending'])
})

test('a frame sealed offline is not sent if the list moved meanwhile; Retry seals it once', async () => {
  const me = await openThread()
  me.link.isUp = false
  await me.controller.send('kit', 'hi')
  await me.pass(61_000)
  me.vault.peer = MOVED
  await me.connect()
  expect([queued(me), me.sentOf('secret-dm-send')]).toEqual([['secret-held'], []])
  // Both calls reach the entry before its first reseal is done. The second finds isResealing set
  // and returns, so a single frame for epoch 2 goes out.
  await Promise.all([retryAll(me), retryAll(me)])
  expect(me.sentOf('secret-dm-send').map((frame) => headerOf(frame)?.to.epoch)).toEqual([2])
})

test('after ten minutes only what was written once goes again, byte for byte', async () => {
  const me = await openThread()
  await me.controller.send('kit', 'written')
  me.link.isUp = false
  await me.controller.send('kit', 'never written')
  // One second more than ten minutes, so the frame that never went out has become stale.
  await me.pass(601_000)
  await me.connect()
  const [first, ...again] = me.sentOf('secret-dm-send')
  // 'written' may have reached the server, and a repeat of the same bytes is answered with the row
  // it has, so it may go again. The other frame must not go, and waits for a Retry.
  expect([queued(me), again]).toEqual([['sending', 'secret-stale'], [first]])
})

// Columns: the server's answer, what stays queued, and frames sent in all. A stored message leaves
// the queue without a second send; a missing one is sealed anew; without an answer nothing is
// sent, since a new seal could double the message.
test.each([
  ['has it', true, [], 1],
  ['lacks it', false, ['sending'], 2],
  ['does not answer', null, ['secret-held'], 1],
])('Retry of a message that was written once asks the server, which %s', async (_, isStored, left, sends) => {
  const me = await openThread()
  await me.controller.send('kit', 'hi')
  me.pin(MOVED)
  await me.connect()
  // Answers the read that follows the reconnect, so that the next page answers the search that
  // Retry starts.
  await me.page([])
  await retryAll(me)
  const rows = me.sentOf('secret-dm-send').map((frame) => storedRow('s', frame))
  // Fifteen seconds without a page end the search with no result, which leaves the entry held.
  await (isStored === null ? me.pass(15_000) : me.page(isStored ? rows : []))
  expect([queued(me), me.sentOf('secret-dm-send').length]).toEqual([left, sends])
})

test('the stored queue is not written before it is read, and ends with the keys', async () => {
  const before = await openThread()
  await before.controller.send('kit', 'kept')
  before.controller.reset()
  const me = playThreads(before.disk)
  // Before the connection the stored queue has not been read. Accepting these words now would
  // write a queue without 'kept' over the one on disk.
  await me.controller.send('kit', 'too early')
  await me.connect()
  expect(me.controller.state.pending.map(({ text }) => text)).toEqual(['kept'])
  // Losing the vault empties the queue in memory and on disk, as nothing in it could be sent
  // without keys.
  me.setIdentity({ vault: { kind: 'none' } })
  expect([queued(me), me.disk.json]).toEqual([[], 'null'])
})

test('of two edits while the link drops the last wins, after a restart and a new list too', async () => {
  const before = await openThread([MINE])
  await before.controller.edit('kit', 'm', 'once')
  before.link.isUp = false
  await Promise.all(['twice', 'thrice'].map((text) => before.controller.edit('kit', 'm', text)))

  const me = playThreads(before.disk)
  me.vault.peer = MOVED
  await me.connect()
  const headers = me.sentOf('secret-dm-edit').map(headerOf)
  // A first send has editSeq 0 and the three edits took 1 to 3, so the new seal for epoch 2 gets
  // 4. One header in the list means that the older edits are not sent as well.
  expect(headers.map((header) => [header?.editSeq, header?.to.epoch])).toEqual([[4, 2]])
  await me.page([MINE])
  await echoEdits(me)
  expect([me.shown(), me.disk.json]).toEqual([['thrice'], 'null'])
  expect(me.thread().messages[0]?.secretRow.replyTo).toBeDefined()
})

test('an edit that waited for more than ten minutes gets a new time', async () => {
  const me = await openThread([MINE])
  me.link.isUp = false
  await me.controller.edit('kit', 'm', 'late')
  await me.pass(601_000)
  await me.connect()
  // The time of sending is sealed into the header, so a new time proves a new seal. The frame from
  // before the wait must not go out beside it.
  expect(me.sentOf('secret-dm-edit').map((frame) => headerOf(frame)?.sentAt)).toEqual([me.clock.now()])
})

test('a refused edit gives its words back and is not sent again; an earlier one’s refusal leaves it', async () => {
  const me = await openThread([MINE])
  for (const text of ['once', 'twice']) await me.controller.edit('kit', 'm', text)
  const refusal = { type: 'message-edit-rejected', ref: '', messageId: 'm', reason: 'throttled' } as const
  // Both refusals are the same frame, so their order tells them apart: the first falls to 'once',
  // which 'twice' has replaced, and gives no words back.
  await me.hear(refusal)
  expect(me.controller.takeRefusedEdits('kit')).toEqual([])
  await me.hear(refusal)
  await me.connect()
  expect(me.controller.takeRefusedEdits('kit')).toMatchObject([{ text: 'twice', reason: 'throttled' }])
  expect([me.sentOf('secret-dm-edit').length, me.disk.json]).toEqual([2, 'null'])
})

/**
 * Times count from MINE in milliseconds, so the numbers in the table below give the order in which
 * the choices were made.
 */
const allows = (id: string, allowForwardOut: boolean, after: number, by = KIT) =>
  said(id, 'x', { by, allowForwardOut, sentAt: MINE.ts + after })

// Forwarding out needs the latest word of both sides to be yes. In the last case the yes was
// written at 1 but dated 700 seconds later by the server; the no written at 3 still wins.
test.each([
  ['both allow it', [allows('a', true, 1), allows('b', true, 2, ME)], true],
  ['the friend has not said', [allows('b', true, 2, ME)], false],
  ['the friend took it back', [allows('a', true, 1), allows('b', true, 2, ME), allows('c', false, 3)], false],
  ['I took it back', [allows('a', true, 1), allows('b', true, 2, ME), allows('c', false, 3, ME)], false],
  [
    'the server dates an old yes later',
    [allows('b', true, 2, ME), allows('c', false, 3), { ...allows('a', true, 1), ts: MINE.ts + 700_000 }],
    false,
  ],
])('forwarding out after a restart, when %s', async (_, rows, allowed) => {
  expect((await openThread(rows)).controller.forwardOutAllowed('kit')).toBe(allowed)
})

test('an own choice on its way outweighs older messages, and holds once it has landed', async () => {
  // Negative offsets make these choices older than the one made in the test, as is the yes that
  // arrives while it is under way.
  const me = await openThread([allows('a', true, -3), allows('b', true, -2, ME)])
  await me.controller.setAllowForwardOut('kit', false)
  await me.hear({ type: 'dm', message: allows('c', true, -1, ME) })
  expect(me.controller.forwardOutAllowed('kit')).toBe(false)
  await echoSends(me)
  expect([me.controller.forwardOutAllowed('kit'), queued(me)]).toEqual([false, []])
})

test.each(['refused', 'held'])('a choice that is %s is taken back', async (how) => {
  const me = await openThread([allows('a', true, 1)])
  await me.controller.setAllowForwardOut('kit', true)
  // The choice counts at once, before the server has answered, so a failure has to undo it.
  expect(me.controller.forwardOutAllowed('kit')).toBe(true)
  const clientNonce = me.controller.state.pending[0]?.clientNonce
  if (how === 'refused') await me.hear({ type: 'dm-rejected', toUserId: 'kit', clientNonce, reason: 'throttled' })
  // A new list and a reconnect hold the frame in the second case. In the first they show that the
  // refused yes is not revived; only a "no" is renewed.
  me.pin(MOVED)
  await me.connect()
  expect([me.controller.forwardOutAllowed('kit'), queued(me)]).toEqual([false, []])
})

test('retrying a message from before forwarding was switched off doesn’t switch it back on', async () => {
  const me = await openThread([said('m', 'go ahead', { by: ME, allowForwardOut: true })])
  // Returns the latest sent frame as a stored row, dated so that the rows keep the order in which
  // they land.
  const land = async (id: string, afterMs: number) => {
    const frame = me.sentOf('secret-dm-send').at(-1)
    if (frame) await me.hear({ type: 'dm', message: storedRow(id, frame, me.clock.now() + afterMs) })
  }
  await me.controller.send('kit', 'hello')
  const clientNonce = me.controller.state.pending[0]?.clientNonce ?? ''
  await me.hear({ type: 'dm-rejected', clientNonce, toUserId: 'kit', reason: 'throttled' })
  await me.controller.setAllowForwardOut('kit', false)
  await land('off', 1)

  // 'hello' was sealed while forwarding was on. Sending those bytes after the "no" would switch it
  // on again, so Retry seals the words anew with the present choice.
  me.controller.retry(clientNonce)
  await me.page([])
  await land('retried', 2)
  expect([me.shown().at(-1), me.thread().myAllowsOut]).toEqual(['hello', false])
})

test.each([
  ['switched forwarding off', false],
  ['changed nothing', true],
])('what waited over a restart, while another device %s, leaves the choice as it is', async (_, stays) => {
  const thread = [MINE, allows('yes', true, 1, ME)]
  const before = await openThread(thread)
  await before.controller.send('kit', 'written')
  before.link.isUp = false
  await before.controller.send('kit', 'never written')
  await before.controller.edit('kit', 'm', 'typo mended')
  // Kept to tell the old bytes from a new seal later on. Edits are held apart from the pending
  // sends, so there are two headers here.
  const queuedHeaders = before.controller.state.pending.map(({ frame }) => frame?.header)

  const me = playThreads(before.disk)
  await me.pass(60_000)
  await me.connect()
  // Nothing goes out until the thread has been read, because another device may have changed the
  // choice during the restart.
  expect([me.sentOf('secret-dm-send'), me.sentOf('secret-dm-edit')]).toEqual([[], []])
  await me.page(stays ? thread : [...thread, allows('no', false, 2, ME)])
  await me.pass(0)
  const again = me.sentOf('secret-dm-send')
  // 'written' goes again unchanged in both cases, as the server may have it already. 'never
  // written' keeps its bytes only if the choice they carry still holds.
  expect(queuedHeaders.map((header) => again.some((frame) => frame.header === header))).toEqual([true, stays])
  // The repeated 'written' carries the old yes, so a control message has to state the "no" once
  // more.
  expect(again.some((frame) => headerOf(frame)?.kind === 'control')).toBe(!stays)
  await echoSends(me)
  await echoEdits(me)
  expect([me.thread().myAllowsOut, queued(me), me.disk.json]).toEqual([stays, [], 'null'])
  expect(me.shown()).toEqual(expect.arrayContaining(['written', 'never written', 'typo mended']))
})
