/*
 * Runs PendingSignOuts against a store in memory, a clock moved by hand and a mocked post, so that
 * timeouts and ages pass without waiting. The tests record entries, let a sign-out or a flush run,
 * and then check its answer together with what the store still holds.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import {
  memoryQueueStore,
  PENDING_SIGN_OUT_MAX_AGE_MS,
  PENDING_SIGN_OUT_POST_TIMEOUT_MS,
  PendingSignOuts,
  type PostLogout,
  type PostResult,
} from './pending-sign-outs.ts'

const of = (token: string, serverUrl = 'wss://a') => ({ serverUrl, token })

function setUp(answer: PostLogout = async () => 0) {
  const [store, clock, post] = [memoryQueueStore(), manualClock(), vi.fn(answer)]
  const stored = async () => JSON.parse((await store.read()) ?? '[]')
  return { queue: new PendingSignOuts(store, post, clock), store, clock, post, stored }
}

test.each<[PostResult, boolean]>([
  [204, true],
  ['refused', true],
  [0, false],
  [401, false],
  [503, false],
])('the answer %s settles it: %s', async (result, settles) => {
  const { queue, clock } = setUp(async () => result)
  await queue.record(of('t'))
  expect(await queue.signOut(of('t'))).toBe(settles)
  expect(await queue.holds('t')).toBe(!settles)
  // The timeout has to be cancelled as soon as the post answers, whatever the answer was.
  expect(clock.pendingTimers()).toBe(0)
})

test('a hanging post is given up and kept, and is not repeated meanwhile', async () => {
  const { queue, clock, post } = setUp(() => new Promise(() => {}))
  await queue.record(of('t'))
  const signingOut = queue.signOut(of('t'))
  // The flush finds the entry but skips it, since its token is in flight; waiting for the hanging
  // post would block here forever.
  expect(await queue.flush()).toBe(0)
  clock.advance(PENDING_SIGN_OUT_POST_TIMEOUT_MS)
  expect([await signingOut, await queue.holds('t'), post.mock.calls.length]).toEqual([false, true, 1])
})

test('the newest four are kept, each token once', async () => {
  const { queue, stored } = setUp()
  await Promise.all(
    [...['1', '2', '3', '4', '5'].map((token) => of(token)), of('3', 'wss://b')].map((s) => queue.record(s)),
  )
  // Records run one by one in call order: 5 pushes out 1 and leaves 2, 3, 4, 5, then the second 3
  // replaces the first and goes to the end.
  expect(await stored()).toMatchObject([of('2'), of('4'), of('5'), of('3', 'wss://b')])
})

test('two flushes at once post each entry once', async () => {
  const { queue, post, store } = setUp(async () => 200)
  await Promise.all([queue.record(of('1')), queue.record(of('2'))])
  // Both callers get the same promise, so each sees the full count of 2.
  expect(await Promise.all([queue.flush(), queue.flush()])).toEqual([2, 2])
  expect([post.mock.calls.length, await store.read()]).toEqual([2, null])
})

test('an entry of thirty days gets a last post and is dropped', async () => {
  const { queue, clock, post, stored } = setUp(() => Promise.reject(new Error('offline')))
  await queue.record(of('old'))
  clock.advance(1)
  await queue.record(of('younger'))
  // Now "old" is exactly the maximum age, which already counts as expired, and "younger" is one
  // millisecond short of it.
  clock.advance(PENDING_SIGN_OUT_MAX_AGE_MS - 1)
  expect(await queue.flush()).toBe(0)
  expect(post).toHaveBeenCalledWith('wss://a', 'old')
  expect(await stored()).toMatchObject([of('younger')])
})

test('a flush drops what is malformed, and leaves alone a store that it cannot read', async () => {
  const { queue, store, clock, stored } = setUp()
  // Only the last entry is valid: the others are no record, lack a time or have an empty token.
  // The default answer 0 settles nothing, so "good" stays.
  await store.write(JSON.stringify([null, of('no time'), { ...of(''), at: 1 }, { ...of('good'), at: clock.now() }]))
  await queue.flush()
  // A failed read looks like an empty list to the flush, which must not write that list back over
  // the entries.
  const read = vi.spyOn(store, 'read').mockRejectedValue(new Error('locked'))
  expect(await queue.flush()).toBe(0)
  read.mockRestore()
  expect(await stored()).toMatchObject([of('good')])
})
