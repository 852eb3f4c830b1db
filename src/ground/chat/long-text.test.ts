/*
 * Runs the pure transitions of the full-text cache and checks the values they return. Most cases
 * build on `loading`, a cache with one entry for `m` that still waits for its text. A transition
 * with nothing to do returns the very cache it was given, which is what `toBe` checks.
 */
import { expect, test } from 'vitest'
import {
  cachedVersionOf,
  EMPTY_LONG_TEXT,
  edited,
  failed,
  fullTextOf,
  needsRequest,
  received,
  requested,
  seeded,
  statusOf,
} from './long-text.ts'
import { range } from './test-messages.ts'

const REF = 'dm:ada'
const loading = requested(EMPTY_LONG_TEXT, REF, 'm')

test('a text is never shown for a later edit than it was fetched for', () => {
  // The edit raises the waiting entry to version 7, but an answer without `editedAt` counts as
  // version 0 and is stored as such.
  const overtaken = received(edited(loading, 'm', 7), { messageId: 'm', body: 'old' })
  expect(fullTextOf(overtaken, 'm')).toBe('old')
  expect([fullTextOf(overtaken, 'm', 7), statusOf(overtaken, 'm', 7)]).toEqual([null, 'idle'])
  expect(needsRequest(overtaken, 'm', 7)).toBe(true)
  expect(cachedVersionOf(overtaken, 'm')).toBe(0)
  expect(edited(overtaken, 'm', 7)).toEqual(EMPTY_LONG_TEXT)
})

test('answers that nobody asked for, or older than the held text, are dropped', () => {
  const ready = seeded(EMPTY_LONG_TEXT, REF, 'm', 7, 'new')
  expect(received(ready, { messageId: 'other', body: 'x' })).toBe(ready)
  expect(received(ready, { messageId: 'm', body: 'old', editedAt: 6 })).toBe(ready)
  expect(edited(ready, 'm', 7)).toBe(ready)
  expect(failed(ready, 'm')).toBe(ready)
})

test('a failed fetch can be asked again, and a late answer or any edit ends the failure', () => {
  const gaveUp = failed(loading, 'm')
  expect([needsRequest(loading, 'm'), needsRequest(gaveUp, 'm')]).toEqual([false, true])
  expect(statusOf(gaveUp, 'm', 7)).toBe('failed')
  expect(fullTextOf(received(gaveUp, { messageId: 'm', body: 'late' }), 'm')).toBe('late')
  // Even an edit to the version already held removes a failed entry.
  expect(statusOf(edited(gaveUp, 'm', 0), 'm')).toBe('idle')
})

test('the least recently written text makes room, never one that is loading', () => {
  const full = range(1, 19).reduce((cache, n) => seeded(cache, REF, `t${n}`, 0, 'text'), loading)
  // Rewriting `t1` moves it to the end, so `t20` as entry 21 pushes out `t2`: `m` is older but
  // still loading.
  const next = seeded(seeded(full, REF, 't1', 0, 'again'), REF, 't20', 0, 'text')
  expect(['m', 't1', 't2', 't20'].map((id) => statusOf(next, id))).toEqual(['loading', 'ready', 'idle', 'ready'])

  // With all 21 entries loading none can go, so the cache outgrows its limit of 20.
  const allLoading = range(1, 20).reduce((cache, n) => requested(cache, REF, `t${n}`), loading)
  expect(allLoading.order).toHaveLength(21)
})
