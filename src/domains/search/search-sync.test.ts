import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createSearchSync } from './search-sync.ts'

const HIT = { conv: 'dm:ada', messageId: 'm1', fromId: 'ada', body: 'hello', ts: 1 }

function testSearch(isLive = true) {
  const clock = manualClock()
  const link = { send: vi.fn(() => true), awaitLive: async () => isLive }
  const sync = createSearchSync(() => link, clock)
  return {
    ...sync,
    ...link,
    clock,
    get: sync.state.get,
    search: async (text: string) => sync.actions.search(text),
    answer: (query: string) => sync.handle({ type: 'message-search-result', query, hits: [HIT], truncated: true }),
  }
}

test('only the latest query is sent and answered', async () => {
  const { actions, search, answer, get, send, clock } = testSearch()
  actions.search('he')
  await search(' hel ')
  expect(send.mock.calls).toEqual([[{ type: 'message-search-req', query: 'hel' }]])
  answer('he')
  expect(get().status).toBe('searching')
  answer('hel')
  clock.advance(60_000)
  expect(get()).toEqual({ query: 'hel', status: 'done', results: [HIT], truncated: true })

  await search(' h ')
  expect(get()).toEqual({ query: 'h', status: 'idle', results: null, truncated: false })
  expect(send).toHaveBeenCalledOnce()
})

test('without a connection, or without an answer in 12 s, the server is unreachable', async () => {
  const offline = testSearch(false)
  await offline.search('hello')
  expect([offline.get().status, offline.send.mock.calls]).toEqual(['unreachable', []])

  const { search, answer, get, clock } = testSearch()
  await search('hell')
  clock.advance(11_000)
  await search('hello')
  clock.advance(11_999)
  expect(get().status).toBe('searching')
  clock.advance(1)
  answer('hello')
  expect(get().status).toBe('unreachable')
})

test('a reconnect asks again for the search that is shown, and for nothing else', async () => {
  const { search, answer, send, handle } = testSearch()
  const reconnect = () => handle({ type: 'auth-ok', self: { id: 'me', username: 'Me#0001', displayName: 'Me' } })
  reconnect()
  await search('hello')
  answer('hello')
  reconnect()
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2))
  expect(send).toHaveBeenLastCalledWith({ type: 'message-search-req', query: 'hello' })
})

test('a reset drops the search in flight', async () => {
  const { search, answer, get, reset, clock } = testSearch()
  await search('hello')
  reset()
  answer('hello')
  clock.advance(60_000)
  expect(get()).toMatchObject({ query: '', status: 'idle', results: null })
})
