/*
 * Drives useReask on fake timers through one lasting hook, so the tick adds up from step to step
 * while the tries start over.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { REASK_MS, useReask } from './reask.ts'

test('a missing read is asked again five times, and afresh after a retry, a new key or an answer', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { result, rerender } = renderHook(({ missing, key }) => useReask(missing, key), {
    initialProps: { missing: true, key: 'a' },
  })
  const waitOut = () => {
    expect(result.current.failed).toBe(false)
    // Each round has its own act, because the next timer is set only by the effect after a render;
    // seven rounds outlast the five tries.
    for (let round = 0; round < 7; round++) act(() => void vi.advanceTimersByTime(REASK_MS))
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
