/*
 * Feeds rows, edits and pages into an open thread and checks what each row shows: its text, or its
 * state in brackets. The fake vault counts unwraps and can hold them back, and the fake link can
 * hold back list fetches, so the tests choose the order in which answers arrive. Together they
 * cover forged rows, versions, judging order, waiting on lists or ciphertexts, and what is
 * forgotten.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import { newMessageUuid } from '../../../../../shared/secret/ids.ts'
import { pinnedAt } from '../../../../../shared/secret/pins/test-pages.ts'
import { extendChain, makeDevice, startChain } from '../../../../../shared/secret/testing.ts'
import { KIT, KIT_PIN, ME, openThread, said, settle } from '../test-threads.ts'

/**
 * Shared by row 'a' and its edits, since a version belongs to a message by its uuid and not by its
 * row id.
 */
const uuid = newMessageUuid()
const [A, B] = [said('a', 'first', { uuid }), said('b', 'second')]
const edited = (messageId: string, { envelope, ts }: ChatMessage) =>
  ({ type: 'dm-edited', messageId, envelope, editedAt: ts, body: 'plain words' }) as const
const version = (editSeq: number, text: string) => said('a', text, { uuid, kind: 'edit', editSeq })

test.each<[string, ChatMessage, string]>([
  ['another author', { ...B, fromUserId: 'me', toUserId: 'kit' }, 'wrong-thread'],
  ['the envelope of another row', { ...A, id: 'b' }, 'wrong-thread'],
  ['another message on the row', said('b', 'third'), 'wrong-thread'],
  ['another ciphertext', { ...B, envelope: { ...B.envelope, ct: A.envelope.ct } }, 'bad-sig'],
  ['a stranger’s keys', said('b', 'forged', { by: startChain('kit', { version: 2 }) }), 'unknown-device'],
  ['a broken envelope', { ...B, envelope: 7, body: 'plain words' }, 'bad-header'],
])('a server that serves %s gets a red row without text', async (_, lie, state) => {
  const me = await openThread([A, B])
  // Each lie carries the id 'b' and so lands on a row that has already been opened. Row 'a' must
  // stay as it was.
  await me.hear({ type: 'dm', message: lie })
  expect(me.shown()).toEqual(['first', `(${state})`])
  expect(me.thread().messages[1]?.secretRow.red).toBe(true)
})

test('a row never goes back to an older version, and a second one of the same number is flagged', async () => {
  const me = await openThread([A, B])
  await me.hear(edited('a', version(2, 'newest')))
  await me.hear(edited('a', version(1, 'older')))
  expect(me.shown()[0]).toBe('newest')
  // Version 2 again with other words: the first one stays, and the row gets a warning instead of a
  // new text.
  await me.hear(edited('a', version(2, 'rival')))
  // The edit is signed for the uuid of 'a', so on row 'b' it counts as moved.
  await me.hear(edited('b', version(3, 'moved')))
  expect(me.shown()).toEqual(['newest', '(wrong-thread)'])
  expect(me.thread().messages[0]?.secretRow.warnings).toEqual(['equivocation'])
})

test('the newest page replaces rows and read mark, an older one adds; nothing is opened twice', async () => {
  const me = await openThread([B])
  await me.page([B], { readUpTo: 5 })
  await me.page([A], { before: B.ts })
  expect([me.shown(), me.thread().readUpTo]).toEqual([['first', 'second'], 5])
  await me.page([B])
  // This newest page has no `hasMore`, so row 'a' goes, and it names no read mark, so 5 becomes
  // null. Two unwraps for two rows, although 'b' was served three times.
  expect([me.shown(), me.thread().readUpTo, me.vault.unwraps]).toEqual([['second'], null, 2])
})

test('the first page of a new contact waits for their list, and then each row is opened once', async () => {
  const me = await openThread()
  me.pin(null)
  me.link.holdsFetches = true
  await me.pass(60_001)
  me.controller.open('kit')
  await me.page([A, B])
  // Without a pin the page waits for the contact's list before any row is judged.
  expect(me.shown()).toEqual(['(opening)', '(opening)'])
  await me.answerFetches(KIT_PIN)
  await me.answerFetches()
  expect([me.shown(), me.vault.unwraps]).toEqual([['first', 'second'], 2])
})

test('rows are judged in their order, whichever key comes first', async () => {
  const me = await openThread()
  let answer = () => {}
  // Holds back the key that is asked for first.
  me.vault.holds.push(new Promise<void>((resolve) => (answer = resolve)))
  await me.page([A, { ...A, id: 'copy' }])
  answer()
  await settle()
  // A page is judged from its last row to its first, so the copy comes first and takes the uuid,
  // although its key arrives late. Row 'a' is then the one refused.
  expect(me.shown()).toEqual(['(wrong-thread)', 'first'])
})

test('an edit that is judged while its row waits for its page is shown when that comes', async () => {
  const older = { ...A, ts: B.ts - 1 }
  const me = await openThread([older, B])
  await me.connect()
  let answer = () => {}
  me.vault.holds.push(new Promise<void>((resolve) => (answer = resolve)))
  const { envelope, ts: editedAt } = version(1, 'corrected')
  await me.hear({ type: 'dm-edited', messageId: 'a', envelope, editedAt, body: '' })
  // Moves row 'a' out of the shown messages while the key for its edit is still held.
  await me.page([B], { hasMore: true })
  answer()
  await settle()
  // The row comes back with the same envelope that was judged in the meantime, and must not stay
  // without its text.
  await me.page([{ ...older, envelope, editedAt }], { before: B.ts })
  expect(me.shown()).toEqual(['corrected', 'second'])
})

test('a new device’s message is announced after its list is fetched, and holds up no other row', async () => {
  const grown = extendChain(KIT, { add: [makeDevice('Phone')] })
  const me = await openThread()
  me.link.holdsFetches = true
  await me.hear({ type: 'dm', message: said('a', 'from the phone', { by: grown }) }, { type: 'dm', message: B })
  // The sender's list is newer than the pinned one, so the row is stale until the fetch. Row 'b'
  // doesn't wait for that.
  expect(me.shown()).toEqual(['(stale)', 'second'])
  await me.answerFetches(pinnedAt(grown))
  expect(me.incoming).toEqual(['second', 'from the phone'])
})

test('only a friend’s new words count as unread, and warned ones are announced without them', async () => {
  const me = await openThread()
  await me.hear({
    type: 'features-update',
    features: { secretChats: true, secretText: true },
    secretThreads: [{ id: 'kit', lastActivityTs: A.ts, unread: 1 }],
  })
  // Eleven minutes later than the time the message was made for, which earns it a warning. It is
  // announced with an empty text.
  const late = { ...B, ts: B.ts + 11 * 60_000 }
  const rows = [{ ...A, deliveredAt: 1 }, late, late, said('c', '', { kind: 'control' }), said('d', 'mine', { by: ME })]
  await me.hear(...rows.map((message) => ({ type: 'dm', message }) as const))
  // The count goes from 1 to 2 over five frames: the repeated row, the control message and the own
  // one add nothing.
  expect(me.controller.state.threads).toEqual([{ id: 'kit', lastActivityTs: late.ts, unread: 2 }])
  expect(me.incoming).toEqual(['first', ''])
})

test('a friend who turns red hides their words until they are trusted again', async () => {
  const me = await openThread([A])
  me.pin({ ...KIT_PIN, tampered: { reason: 'rollback', at: 1 } })
  await settle()
  // The red pin also stops sending, not only reading.
  expect([me.shown(), await me.controller.send('kit', 'hi')]).toEqual([['(untrusted)'], 'peer-tampered'])
  me.pin(KIT_PIN)
  await settle()
  expect(me.shown()).toEqual(['first'])
})

test('a withheld ciphertext is fetched; one that is gone or never comes is not red', async () => {
  const withheld = (row: typeof A) => ({ ...row, envelope: { ...row.envelope, ct: '', ctLen: 9000 } })
  const me = await openThread([A, B, said('c', 'third')].map(withheld))
  // 'gone' ends the fetch at once, and the row turns stale without a second try.
  await me.hear({ type: 'secret-ct-refused', messageId: 'c', reason: 'gone' })
  await me.hear({ type: 'secret-ct', messageId: 'b', editSeq: 0, ct: B.envelope.ct })
  // Row 'a' gets no answer: the first request times out, the pause of 2000 ms passes, and the
  // second times out too. It then shows 'no-key', which a later key can reopen.
  for (const ms of [15_000, 2000, 15_000]) await me.pass(ms)
  expect(me.shown()).toEqual(['(no-key)', 'second', '(stale)'])
})

test('opened words go when the keys are removed from this device', async () => {
  const me = await openThread([A])
  me.setIdentity({ vault: { kind: 'none' } })
  expect(me.shown()).toEqual([])
})

test('nothing of a sign-in reaches the next', async () => {
  const me = await openThread()
  // Handed over without waiting, so both frames are still being worked on when the other account
  // connects.
  me.controller.handle({ type: 'dm', message: A })
  me.controller.handle({ type: 'dm-typing', secret: true, fromUserId: 'kit', isTyping: true })
  await me.connect('someone else')
  // Gives leftover timers of the first sign-in the time to fire.
  await me.pass(60_000)
  expect([me.controller.state.byPeer, me.incoming]).toEqual([{}, []])
})
