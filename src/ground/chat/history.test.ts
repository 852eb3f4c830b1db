import { expect, test } from 'vitest'
import { type HeldHistory, type HistoryPage, inLoadedWindow, mergeHistoryPage, pushResyncCut } from './history.ts'
import { messageAt, messagesAt, range, timesOf } from './test-messages.ts'

const held = (times: number[], rest: HeldHistory = {}) => ({ messages: messagesAt(times), ...rest })
const page = (times: number[], rest: Partial<HistoryPage> = {}) => ({ messages: messagesAt(times), ...rest })
const MORE = { hasMore: true }
const AFTER_OUTAGE = { cuts: [30], staleUpTo: 30 }

test.each<[string, HeldHistory, HistoryPage, number[], boolean, boolean]>([
  [
    'a jump page replaces the list',
    held([90]),
    page([2, 1], { aroundId: 'm1', hasMoreNewer: true }),
    [1, 2],
    false,
    true,
  ],
  ['a newest page ends a jumped window', held([1, 2], { hasMoreNewer: true }), page([90], MORE), [90], true, false],
  [
    'an older page stays in the window and uses no cut',
    held([30], { cuts: [5], hasMoreNewer: true, ...MORE }),
    page([20], { before: 30 }),
    [20, 30],
    false,
    true,
  ],
  [
    'nothing is joined across a cut',
    held([10, 30, 50], AFTER_OUTAGE),
    page([40, 50, 55], MORE),
    [40, 50, 55],
    true,
    false,
  ],
  [
    'live messages behind the cut stay',
    held([30, 35, 60], { cuts: [5, 30, 60] }),
    page([40, 60], MORE),
    [35, 40, 60],
    true,
    false,
  ],
  [
    'once cuts were lost, they go too',
    held([1, 2, 40], { cuts: [1, ...range(40, 70)] }),
    page([39, 40], MORE),
    [39, 40],
    true,
    false,
  ],
  [
    'a page that reaches the cut merges, and the older end stays known',
    held([10, 30], { ...AFTER_OUTAGE, hasMore: false }),
    page([25, 30, 40], MORE),
    [10, 25, 30, 40],
    false,
    false,
  ],
  [
    'a cut with nothing held before it drops nothing, but messages may be missing there',
    held([35], { cuts: [30], hasMore: false }),
    page([40], MORE),
    [35, 40],
    true,
    false,
  ],
  ['an empty page changes nothing', held([10], MORE), page([]), [10], true, false],
  [
    'a message missing inside the page was deleted',
    held([10, 20, 25, 30]),
    page([20, 30], MORE),
    [10, 20, 30],
    true,
    false,
  ],
  [
    'so was a stale one beyond its newest',
    held([10, 20, 30], AFTER_OUTAGE),
    page([10, 20], MORE),
    [10, 20],
    true,
    false,
  ],
  [
    'so was a stale one before the beginning',
    held([10, 20, 30], AFTER_OUTAGE),
    page([20, 30], { hasMore: false }),
    [20, 30],
    false,
    false,
  ],
  [
    'the older end is open again once the oldest messages have gone',
    held([10, 20, 32, 40], { replacedUpTo: 20, hasMore: false }),
    page([35, 40], MORE),
    [32, 35, 40],
    true,
    false,
  ],
  [
    'the page takes the place of replaceable messages, and of no others',
    held([10, 20, 32, 40], { cuts: [20], replacedUpTo: 20, hasMore: false }),
    page([35, 40], MORE),
    [32, 35, 40],
    true,
    false,
  ],
  ['a live one that overtook the page was not', held([30, 40], AFTER_OUTAGE), page([30], MORE), [30, 40], true, false],
])('%s', (_name, before, incoming, times, hasMore, hasMoreNewer) => {
  const merged = mergeHistoryPage(before, incoming)
  expect({ ...merged, messages: timesOf(merged.messages) }).toEqual({ messages: times, hasMore, hasMoreNewer })
})

test('behind a cut the held copy wins, unless a later outage may have outdated it', () => {
  const messages = [messageAt(30), messageAt(50, { body: 'held' })]
  const bodyWith = (cuts: number[]) => mergeHistoryPage({ messages, cuts }, page([40, 50])).messages[1]?.body
  expect(bodyWith([30])).toBe('held')
  expect(bodyWith([30, 50])).toBe('text 50')
})

test('a page replaces only the messages that it changes', () => {
  const before = held([10, 20])
  expect(mergeHistoryPage(before, page([10, 20])).messages).toBe(before.messages)

  const { messages } = mergeHistoryPage(before, { messages: [messageAt(10), messageAt(20, { body: 'edited' })] })
  expect(messages[0]).toBe(before.messages[0])
  expect(messages[1]?.body).toBe('edited')
})

test('cuts note each newest time once, and keep the first with the newest 31', () => {
  const cuts = { same: [7], full: range(1, 32), emptied: [3] }
  const lists = { same: messagesAt([7]), full: messagesAt([33]), emptied: [], fresh: messagesAt([9, 4]) }
  expect(pushResyncCut(cuts, lists)).toEqual({ same: [7], full: [1, ...range(3, 33)], emptied: [3, 0], fresh: [9] })
})

test('side items are cut to the loaded window', () => {
  const items = messagesAt([5, 10, 20, 25])
  expect(inLoadedWindow(items, 10, false)).toBe(items)
  expect(timesOf(inLoadedWindow(items, 10, true))).toEqual([10, 20, 25])
  expect(timesOf(inLoadedWindow(items, 10, true, ({ ts }) => ts === 5, 20))).toEqual([5, 10, 20])
})
