import { expect, test } from 'vitest'
import { dmReceiptState, seenMarkerMessage } from './receipts.ts'
import { messageAt, ownMessageAt } from './test-messages.ts'

const delivered = ownMessageAt(20, { deliveredAt: 21 })

test.each<[string, Parameters<typeof dmReceiptState>, ReturnType<typeof dmReceiptState>]>([
  ['read exactly to it', [delivered, 'me', 20, 99, false, false], { kind: 'seen', at: 99 }],
  ['read at an unknown time', [delivered, 'me', 25, undefined, false, false], { kind: 'seen', at: 25 }],
  ['delivered', [delivered, 'me', 19, 99, false, false], { kind: 'delivered' }],
  ['only stored', [ownMessageAt(20), 'me', 19, 99, false, false], null],
  ["the friend's", [messageAt(20), 'me', 20, 99, false, false], null],
  ['in a jumped window', [delivered, 'me', 20, 99, true, false], null],
  ['followed by a waiting send', [delivered, 'me', 20, 99, false, true], null],
])('the receipt of a last message that is %s', (_name, given, receipt) => {
  expect(dmReceiptState(...given)).toEqual(receipt)
})

test('the seen marker stands on the last read one of the closing own messages, but never on the very last', () => {
  const thread = [ownMessageAt(2), messageAt(4), ownMessageAt(10), ownMessageAt(20), ownMessageAt(30)]
  const markerAt = (readUpTo: number) => seenMarkerMessage(thread, 'me', readUpTo, false)?.ts
  expect([5, 20, 30].map(markerAt)).toEqual([undefined, 20, undefined])
  expect(seenMarkerMessage(thread, 'me', 20, true)).toBeNull()
  expect(seenMarkerMessage(thread, 'me', 20, false, ({ ts }) => ts === 30)).toBeNull()
})
