/*
 * Drives the long-text sync by hand: frames go in through handle, time moves only when the clock
 * is advanced, and a mocked send records the requests. Each test begins with fetching, so a
 * request for m1 is already pending when its first step runs. The text promise then tells what a
 * waiting caller gets, while the readers from get tell what the cache holds.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createLongTextSync } from './long-text-sync.ts'

const REF = 'dm:ada'
const messageId = 'm1'

/** With a fetch of the message under way. */
async function fetching(isLive = true) {
  const clock = manualClock()
  const link = { send: vi.fn(() => true), awaitLive: async () => isLive }
  const sync = createLongTextSync(() => link, clock)
  const text = sync.actions.fetchFull(REF, messageId)
  await Promise.resolve()
  // The pending promise travels inside an object, because an async function that returned the
  // promise itself would wait for it, and no test could act during the fetch.
  return { ...sync, ...sync.actions, ...link, get: sync.state.get, clock, text }
}

type Fetching = Awaited<ReturnType<typeof fetching>>

test('a text is fetched once for all who wait, and served from the cache until it is edited', async () => {
  const { fetchFull, handle, get, send, text } = await fetching()
  const second = fetchFull(REF, messageId)
  const before = get().fullText
  handle({ type: 'message-full', messageId, body: 'whole' })
  expect(await Promise.all([text, second, fetchFull(REF, messageId)])).toEqual(['whole', 'whole', 'whole'])
  expect(send.mock.calls).toEqual([[{ type: 'message-full-req', ref: REF, messageId }]])
  expect(get().fullText).not.toBe(before)
  // Asked without a version, the reader gives the text; asked for version 5, which this answer
  // didn't claim to be, the status is idle.
  expect([get().fullText(messageId), get().status(messageId, 5)]).toEqual(['whole', 'idle'])

  handle({ type: 'group-edited', groupId: 'g', messageId, body: 'new', editedAt: 5 })
  expect(get().cachedVersion(messageId)).toBeNull()
})

test.each<[string, (sync: Fetching) => void, string]>([
  ['no answer in 15 s', ({ clock }) => clock.advance(15_000), 'failed'],
  ['a refusal', ({ handle }) => handle({ type: 'message-full-unavailable', messageId, reason: 'gone' }), 'failed'],
  ['a deletion', ({ handle }) => handle({ type: 'dm-deleted', messageId }), 'idle'],
  ['a reset', ({ reset }) => reset(), 'idle'],
])('after %s nobody is left waiting', async (_, end, status) => {
  const sync = await fetching()
  end(sync)
  expect([await sync.text, sync.get().status(messageId)]).toEqual([null, status])
})

test('offline a fetch fails without sending, and a late answer still mends it', async () => {
  const { text, send, handle, get } = await fetching(false)
  expect([await text, send.mock.calls]).toEqual([null, []])
  handle({ type: 'message-full', messageId, body: 'late' })
  expect(get().fullText(messageId)).toBe('late')
})

// Requests go out at 0, 20 and 40 seconds, and the third refusal ends the fetch with null. The
// 19,999 ms step shows that none leaves early. It also outlasts the 15 s limit on an answer, so
// that limit must not run while a retry is pending.
test('a busy server is asked twice more, after the delay that it names', async () => {
  const { handle, send, clock, text } = await fetching()
  for (const asked of [1, 2, 3]) {
    handle({ type: 'message-full-unavailable', messageId, reason: 'retry', retryAfterMs: 20_000 })
    clock.advance(19_999)
    expect(send).toHaveBeenCalledTimes(asked)
    clock.advance(1)
  }
  expect([await text, send.mock.calls.length]).toEqual([null, 3])
})

test('a seeded text answers those who wait for it', async () => {
  const { seed, text } = await fetching()
  seed(REF, messageId, 7, 'own words')
  expect(await text).toBe('own words')
})

// Of three refusals, a goes by the action and b by the deletion. The channel is also called c, so
// the surviving entry shows that removal goes by message id.
test('a refused edit is remembered until it is shown, or its message is deleted', async () => {
  const { handle, clearEditRejection, get } = await fetching()
  for (const id of ['a', 'b', 'c']) handle({ type: 'message-edit-rejected', ref: REF, messageId: id, reason: 'stale' })
  clearEditRejection('a')
  handle({ type: 'channel-deleted', channelId: 'c', messageId: 'b' })
  expect(get().editRejections).toEqual({ c: 'stale' })
})
