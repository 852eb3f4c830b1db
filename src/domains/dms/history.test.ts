import { expect, test } from 'vitest'
import { messageAt, ownMessageAt, range } from '../../ground/chat/test-messages.ts'
import { testDms } from './test-dms.ts'

const NEWEST_PAGE = { type: 'dm-history-req', withUserId: 'ada' }
const AROUND_10 = { aroundId: 'm10', hasMoreNewer: true }

function parked() {
  const dms = testDms()
  dms.jumpToMessage('ada', 'm10')
  dms.page([9, 10, 11], AROUND_10)
  dms.takeSent()
  return dms
}

test('after 120 missed messages, scrolling back shows each once', () => {
  const dms = testDms()
  dms.setActiveConversation('ada')
  dms.setActiveConversation(null)
  dms.page(range(1, 10), { hasMore: false })
  dms.connect()
  expect(dms.takeSent()).toEqual([NEWEST_PAGE])

  dms.receive(messageAt(131))
  dms.page(range(81, 130))
  dms.loadOlderHistory('ada')
  expect(dms.takeSent()).toEqual([{ ...NEWEST_PAGE, before: 81, beforeId: 'm81' }])
  dms.page(range(31, 80), { before: 81 })
  dms.loadOlderHistory('ada')
  dms.page(range(1, 30), { before: 31, hasMore: false })
  expect(dms.times()).toEqual(range(1, 131))
})

test('a conversation that was empty before an outage can be scrolled back to what was missed', () => {
  const dms = testDms()
  dms.page([], { hasMore: false })
  dms.connect()
  for (const ts of range(2, 60)) dms.receive(messageAt(ts))
  dms.page(range(11, 60))
  dms.loadOlderHistory('ada')
  dms.page([1], { before: 2, hasMore: false })
  expect(dms.times()).toEqual(range(1, 60))
})

test('an older page is asked for once in 20 s, and only while there is one', () => {
  const dms = testDms()
  const asks = () => {
    dms.loadOlderHistory('ada')
    return dms.takeSent().length === 1
  }
  expect(asks()).toBe(false)
  dms.page([50])
  expect([asks(), asks()]).toEqual([true, false])
  dms.clock.advance(20_000)
  expect(asks()).toBe(true)
  dms.connect()
  expect(asks()).toBe(true)
  dms.page([40], { before: 50, hasMore: false })
  expect(asks()).toBe(false)
})

test.each<[string, (dms: ReturnType<typeof testDms>) => void]>([
  ['the reader returned to the present', (dms) => dms.returnToPresent('ada')],
  ['the jump was cancelled', (dms) => dms.cancelJump('ada')],
  ['another jump followed', (dms) => dms.jumpToMessage('ada', 'm500')],
  ['20 s have passed', (dms) => dms.clock.advance(20_000)],
])('the page of a jump is ignored when %s', (_name, meanwhile) => {
  const dms = testDms()
  dms.page([998, 999])
  dms.jumpToMessage('ada', 'm10')
  meanwhile(dms)
  dms.page([9, 10, 11], AROUND_10)
  expect(dms.times()).toEqual([998, 999])
})

test('an older page is ignored when the list it was asked for has been replaced', () => {
  const dms = parked()
  dms.returnToPresent('ada')
  dms.loadOlderHistory('ada')
  dms.page([998, 999])
  dms.page([7, 8], { before: 9 })
  expect(dms.times()).toEqual([998, 999])
})

test('a jumped window takes no live messages, and counts each as unread once', () => {
  const dms = parked()
  dms.setActiveConversation('ada')
  dms.receive(messageAt(999))
  dms.receive(messageAt(999))
  expect(dms.times()).toEqual([9, 10, 11])
  expect(dms.get().unread).toEqual({ ada: 1 })

  dms.connect(false)
  expect(dms.get().hasMoreNewerHistory).toEqual({})
})

test('writing in a jumped window returns to the present, and the row stays until the message is drawn', () => {
  const dms = parked()
  dms.receive(ownMessageAt(999, { clientNonce: dms.write() }))
  expect(dms.takeSent().at(-1)).toEqual(NEWEST_PAGE)
  expect(dms.get().pendingDms.ada).toMatchObject([{ sentId: 'm999' }])

  dms.page([998, 999])
  expect([dms.times(), dms.get().pendingDms]).toEqual([[998, 999], {}])
})

test.each(['before', 'after'])('the old echo of a resent message leaves no hole %s the newest page', (order) => {
  const dms = testDms()
  dms.page([1, 2])
  const echo = ownMessageAt(3, { clientNonce: dms.write() })
  dms.clock.advance(60_000)
  dms.connect()

  if (order === 'before') dms.receive(echo)
  dms.page([120, 121])
  if (order === 'after') dms.receive(echo)
  expect([dms.times(), dms.get().pendingDms]).toEqual([[120, 121], {}])
})

test('a message that was overtaken takes its place by time', () => {
  const dms = testDms()
  for (const ts of [1, 3, 2, 3]) dms.receive(messageAt(ts))
  expect(dms.times()).toEqual([1, 2, 3])
})

test('5,000 messages in a row leave the earlier rows and the other threads untouched', () => {
  const dms = testDms()
  dms.receive(messageAt(1))
  dms.receive(messageAt(1, { id: 'b1', fromUserId: 'ben' }))
  const before = dms.get().dms
  for (const ts of range(2, 5000)) dms.receive(messageAt(ts))
  expect(dms.get().dms.ada).toHaveLength(5000)
  expect(dms.get().dms.ada?.[0]).toBe(before.ada?.[0])
  expect(dms.get().dms.ben).toBe(before.ben)
})

test('reading on from a jumped window lengthens it, up to the present', () => {
  const dms = parked()
  dms.loadNewerHistory('ada')
  dms.loadNewerHistory('ada')
  expect(dms.takeSent()).toEqual([{ ...NEWEST_PAGE, aroundId: 'm11' }])
  dms.page([10, 11, 12], { aroundId: 'm11', hasMoreNewer: true })
  dms.loadNewerHistory('ada')
  dms.page([11, 12, 13], { aroundId: 'm12' })
  dms.receive(messageAt(14))
  expect(dms.times()).toEqual(range(9, 14))
})

test('old messages that someone reads stay over an outage, and the newest are read anew once they are reached', () => {
  const dms = parked()
  dms.setActiveConversation('ada')
  dms.connect()
  dms.handle({ type: 'conversation-list', conversations: [{ kind: 'dm', id: 'ada', unread: 2, lastActivityTs: 13 }] })
  expect([dms.takeSent(), dms.times(), dms.get().unread]).toEqual([[], [9, 10, 11], { ada: 2 }])

  dms.loadNewerHistory('ada')
  dms.page([10, 11, 12, 13], { aroundId: 'm11' })
  expect(dms.takeSent()).toEqual([{ ...NEWEST_PAGE, aroundId: 'm11' }, NEWEST_PAGE])
  dms.page([10, 12, 13])
  expect(dms.times()).toEqual([9, 10, 12, 13])
})

test.each([
  ['being read', 'ada'],
  ['closed', null],
])('a conversation that was %s during an outage holds only current messages once it is opened again', (_, reader) => {
  const dms = testDms()
  dms.setActiveConversation(reader)
  dms.page(range(1, 200), { hasMore: false })
  dms.connect()
  if (reader) dms.page(range(161, 210))
  const heldOver = dms.times()
  expect(heldOver?.[0]).toBe(1)

  dms.setActiveConversation(null)
  dms.options.isLive = () => false
  dms.requestHistory('ada')
  expect(dms.times()).toEqual(heldOver)

  dms.options.isLive = () => true
  dms.requestHistory('ada')
  expect(dms.times()).toEqual(heldOver?.slice(-50))
  dms.page(range(161, 210))
  expect([dms.times(), dms.get().hasMoreHistory]).toEqual([range(161, 210), { ada: true }])
})

test('what came since the last outage all stays when the conversation is opened', () => {
  const dms = testDms()
  dms.page(range(1, 60))
  dms.connect()
  for (const ts of range(71, 190)) dms.receive(messageAt(ts))
  dms.requestHistory('ada')
  dms.page(range(141, 190))
  expect([dms.times(), dms.get().hasMoreHistory]).toEqual([range(71, 190), { ada: true }])
})

test('a page for reading on is dropped when the present has come first', () => {
  const dms = parked()
  dms.loadNewerHistory('ada')
  dms.page([98, 99])
  dms.page([10, 11, 12], { aroundId: 'm11', hasMoreNewer: true })
  expect(dms.times()).toEqual([98, 99])
})

test('the words of a deleted message leave the replies that quoted it, even when it was not loaded', () => {
  const dms = testDms()
  dms.receive(messageAt(7, { replyTo: { id: 'm1', fromUserId: 'me', body: 'regretted' } }))
  dms.handle({ type: 'dm-deleted', messageId: 'm1' })
  expect(dms.get().dms.ada?.[0]?.replyTo).toEqual({ id: 'm1', fromUserId: 'me', deleted: true })
})
