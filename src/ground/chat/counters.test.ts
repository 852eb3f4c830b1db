import { expect, test } from 'vitest'
import { clampMentionUnread, markedRead, mentionsRecounted, readElsewhere, withServerCounts } from './counters.ts'

const badges = { unread: { a: 6 }, mentionUnread: { a: 5 } }

test('no conversation has more mentions than unread messages', () => {
  expect(clampMentionUnread({ a: 1 }, { a: 3, b: 2 })).toEqual({ a: 1 })
  expect(mentionsRecounted(badges, 'a', 9).mentionUnread).toEqual({ a: 6 })
  expect(withServerCounts(badges, [{ id: 'b', unread: 1, mentionUnread: 2 }])).toEqual({
    unread: { b: 1 },
    mentionUnread: { b: 1 },
  })
})

test.each([
  [{}, {}, {}],
  [{ unread: 4, mentionUnread: 9 }, { a: 4 }, { a: 4 }],
  [{ unread: 3, mentionUnread: 0 }, { a: 3 }, {}],
  [{ unread: 2 }, { a: 2 }, { a: 2 }],
])('a read elsewhere that leaves %o lowers the counts to it', (left, unread, mentionUnread) => {
  expect(readElsewhere(badges, { id: 'a', ...left })).toEqual({ unread, mentionUnread })
})

test('what changes no count gives back the same object', () => {
  expect(readElsewhere(badges, { id: 'a', unread: 7 })).toBe(badges)
  expect(markedRead(badges, 'b')).toBe(badges)
  expect(mentionsRecounted(badges, 'b', 2)).toBe(badges)
  expect(withServerCounts(badges, [{ id: 'a', unread: 6, mentionUnread: 5 }])).toBe(badges)
})
