/*
 * Checks that `auth-ok` repeats the request for the list only while the list is still wanted. Each
 * row gives what happens between the first request and the reconnect, and how many requests have
 * gone out by the end, the first one included.
 */
import { expect, test, vi } from 'vitest'
import { createSessionSync } from './session-sync.ts'

type SessionSync = ReturnType<typeof createSessionSync>

test.each<[string, (sync: SessionSync) => void, number]>([
  ['is asked for again while it is wanted', () => {}, 2],
  ['is not asked for once released', (sync) => sync.actions.releaseSessions(), 1],
  ['is not asked for in the name of whoever signs in next', (sync) => sync.reset(), 1],
])('after a reconnect the list %s', (_name, meanwhile, requests) => {
  const send = vi.fn(() => true)
  const sync = createSessionSync(send)
  sync.actions.requestSessions()
  meanwhile(sync)
  sync.handle({ type: 'auth-ok', self: { id: 'me', username: 'Me#0001', displayName: 'Me' } })
  expect(send.mock.calls.flat()).toEqual(Array(requests).fill({ type: 'sessions-req' }))
})
