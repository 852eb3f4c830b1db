/*
 * Runs long bodies through the queue and cache of trees.ts with a mocked parse worker, so no real
 * parsing in a worker happens. One body hangs its worker and must not hold up the next, another is
 * in flight while the user changes, and the last test checks the eviction order of the cache by
 * itself.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useForgetAtSignOut } from '../../ground/state/private-memory.ts'
import { createRecent } from './recent.ts'
import { isBodyPrepared, prepareBody, treeOf } from './trees.ts'

vi.mock('./parse-worker.ts?worker&inline', () => ({
  /** Once stuck, it never answers again. */
  default: class {
    stuck = false
    onmessage?: (event: { data: string }) => void
    constructor() {
      // Delayed by a microtask, so that whoever creates the worker has time to set `onmessage`.
      queueMicrotask(() => this.onmessage?.({ data: 'ready' }))
    }
    postMessage(body: string) {
      this.stuck ||= body.startsWith('endless')
      if (!this.stuck) this.onmessage?.({ data: '{"type":"root","children":[]}' })
    }
    terminate() {}
  },
}))

afterEach(() => vi.useRealTimers())

test('a body that the parser never finishes is plain, and the next one is still parsed', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const [endless, honest] = ['endless '.repeat(500), 'honest '.repeat(500)]
  expect(isBodyPrepared(honest)).toBe(false)
  void prepareBody(endless)
  void prepareBody(honest)
  await vi.waitUntil(() => vi.advanceTimersToNextTimer() && isBodyPrepared(honest), { timeout: 30_000 })
  // The timeout is cached as the JSON text `null`, which parses to null.
  expect(treeOf(endless)).toBeNull()
  expect(treeOf(honest)).toEqual({ type: 'root', children: [] })
})

test('a body that was still being parsed at the sign-out is not kept', async () => {
  const body = 'private '.repeat(500)
  const root = renderHook(useForgetAtSignOut, { initialProps: 'ann' })
  const parsed = prepareBody(body)
  root.rerender('bob')
  await parsed
  await expect.poll(() => isBodyPrepared(body)).toBe(false)
})

test('a full cache forgets what was used longest ago', () => {
  const cache = createRecent<number>(4)
  cache.set('aa', 1)
  cache.set('bb', 2)
  cache.get('aa')
  cache.set('cc', 3)
  // Two keys of two letters fill the limit of 4, and reading `aa` left `bb` the oldest.
  expect(['aa', 'bb', 'cc'].map(cache.get)).toEqual([1, undefined, 3])
})
