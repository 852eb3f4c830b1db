import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { playDomains } from '../../app/test-domains.tsx'
import { type NonceWriteOptions, useInFlight, useNonceWrite } from './use-writes.ts'

/**
 * The refusal handlers now claimed, by ref. A test refuses a write by calling its entry, and the
 * size shows whether claims were released.
 */
const claims = new Map<string | null | undefined, (error: string) => void>()
function claimCommunityError(_type: string, ref: string | null | undefined, onError: (error: string) => void) {
  claims.set(ref, onError)
  // Deletes only its own handler, so a late release can't drop a newer claim on the same ref.
  return () => void (claims.get(ref) === onError && claims.delete(ref))
}
const { wrapper } = playDomains({ communities: { claimCommunityError } })
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  claims.clear()
})

function nonceWrite(initialProps: NonceWriteOptions) {
  const hook = renderHook((options) => useNonceWrite(options), { initialProps, wrapper })
  const nonces: string[] = []
  // `nonces` collects what `send` is given, in order of the starts.
  return { ...hook, nonces, start: () => act(() => hook.result.current.start('ping', (nonce) => nonces.push(nonce))) }
}

test('only the newest nonce lands, once, and `confirmed` overrules the applied list', () => {
  const onApplied = vi.fn()
  const { result, rerender, start, nonces } = nonceWrite({})
  start()
  start()
  // The second start released the first claim before making its own.
  expect([...claims.keys()]).toEqual([nonces[1]])
  rerender({ applied: nonces.slice(0, 1), onApplied })
  rerender({ applied: nonces, confirmed: false, onApplied })
  expect(result.current.busy).toBe(true)
  rerender({ applied: nonces, onApplied })
  // Twice the time limit: a timer left over from the landed write would set an error here.
  pass(20_000)
  expect(result.current).toMatchObject({ busy: false, done: 1, error: null })
  expect([onApplied.mock.calls.length, claims.size]).toEqual([1, 0])
})

test('a nonce write ends by refusal, by ten seconds of silence since its own start, or with its screen', () => {
  const onTimeout = vi.fn()
  const { result, start, nonces, unmount } = nonceWrite({ onTimeout })
  start()
  act(() => claims.get(nonces[0])?.('No.'))
  expect(result.current).toMatchObject({ busy: false, error: 'No.' })
  start()
  pass(9000)
  start()
  // 18,999 ms after the first of these two starts but 9,999 after the second, whose new nonce
  // restarted the wait.
  pass(9999)
  expect(result.current).toMatchObject({ busy: true, error: null })
  pass(1)
  expect(result.current.error).toMatch(/^No answer/)
  start()
  unmount()
  pass(10_000)
  expect([onTimeout.mock.calls.length, claims.size]).toEqual([1, 0])
})

test('a write without a nonce shows its refusal, and stops silently ten seconds after the first start', () => {
  const { result } = renderHook(() => useInFlight('ping', 'r1'), { wrapper })
  act(result.current.start)
  act(() => claims.get('r1')?.('No.'))
  expect(result.current).toMatchObject({ busy: false, error: 'No.' })
  act(result.current.start)
  pass(6000)
  act(result.current.start)
  // Both starts use the frame type as flight id, so the state doesn't change and the timer runs
  // on: 6000 + 4000 reaches the limit.
  expect(claims.size).toBe(1)
  pass(4000)
  expect([result.current.busy, result.current.error, claims.size]).toEqual([false, null, 0])
})
