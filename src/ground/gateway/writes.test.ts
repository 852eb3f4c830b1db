import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createAskGuard, REASK_MS, useReask } from './reask.ts'
import { type NonceWriteOptions, useInFlightOn, useNonceWriteOn } from './writes.ts'

const claims = new Map<string | null | undefined, (error: string) => void>()
function claim(_type: string, ref: string | null | undefined, onError: (error: string) => void) {
  claims.set(ref, onError)
  return () => void (claims.get(ref) === onError && claims.delete(ref))
}
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  claims.clear()
})

function nonceWrite(initialProps: NonceWriteOptions) {
  const hook = renderHook((options) => useNonceWriteOn(claim, options), { initialProps })
  const nonces: string[] = []
  return { ...hook, nonces, start: () => act(() => hook.result.current.start('ping', (nonce) => nonces.push(nonce))) }
}

test('only the newest nonce lands, once, and `confirmed` overrules the applied list', () => {
  const onApplied = vi.fn()
  const { result, rerender, start, nonces } = nonceWrite({})
  start()
  start()
  expect([...claims.keys()]).toEqual([nonces[1]])
  rerender({ applied: nonces.slice(0, 1), onApplied })
  rerender({ applied: nonces, confirmed: false, onApplied })
  expect(result.current.busy).toBe(true)
  rerender({ applied: nonces, onApplied })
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
  const { result } = renderHook(() => useInFlightOn(claim, 'ping', 'r1'))
  act(result.current.start)
  act(() => claims.get('r1')?.('No.'))
  expect(result.current).toMatchObject({ busy: false, error: 'No.' })
  act(result.current.start)
  pass(6000)
  act(result.current.start)
  expect(claims.size).toBe(1)
  pass(4000)
  expect([result.current.busy, result.current.error, claims.size]).toEqual([false, null, 0])
})

test('a missing read is asked again five times, and afresh after a retry, a new key or an answer', () => {
  const { result, rerender } = renderHook(({ missing, key }) => useReask(missing, key), {
    initialProps: { missing: true, key: 'a' },
  })
  const waitOut = () => {
    expect(result.current.failed).toBe(false)
    for (let round = 0; round < 7; round++) pass(REASK_MS)
    return [result.current.tick, result.current.failed]
  }
  expect(waitOut()).toEqual([5, true])
  act(result.current.retry)
  expect(waitOut()).toEqual([11, true])
  rerender({ missing: true, key: 'b' })
  expect(waitOut()).toEqual([16, true])
  rerender({ missing: false, key: 'b' })
  expect(waitOut()).toEqual([16, false])
})

test('the same read goes out once in three seconds, unless it was forgotten', () => {
  const [clock, send] = [manualClock(), vi.fn()]
  const { askOnce, forget } = createAskGuard(clock)
  for (const step of [() => {}, () => clock.advance(2999), () => clock.advance(1), () => forget('a')]) {
    step()
    askOnce('a', send)
  }
  expect(send).toHaveBeenCalledTimes(3)
})
