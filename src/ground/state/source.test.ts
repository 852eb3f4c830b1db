import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { selectAfter, useSelected } from './source.ts'
import { createStore } from './store.ts'

test.each<[unknown, unknown, boolean]>([
  [{ a: 1 }, { a: 1 }, false],
  [[1, 2], [1, 2], false],
  [[1, 2], [2, 1], true],
  [[1], [1, 2], true],
  [{ a: undefined }, { b: undefined }, true],
  [{ a: 1 }, { a: 1, b: 2 }, true],
  [new Set([1]), new Set([2]), true],
  [[], {}, true],
  [null, {}, true],
])('a selection that goes from %o to %o redraws: %s', (before, after, redraws) => {
  const store = createStore(before)
  const { result } = renderHook(() => useSelected(store, (state) => state))
  act(() => store.set(after))
  expect(result.current).toBe(redraws ? after : before)
})

test('a burst of changes is selected from once, even when it ends in an error', () => {
  const store = createStore(0)
  const select = vi.fn((count: number) => count)
  const { result } = renderHook(() => useSelected(store, select))
  const burst = () => {
    for (const count of [1, 2, 3]) store.set(count)
    throw new Error('a bad frame')
  }
  act(() => expect(() => selectAfter(burst)).toThrow('a bad frame'))
  expect([result.current, new Set(select.mock.calls.flat())]).toEqual([3, new Set([0, 3])])

  act(() => store.set(4))
  expect(result.current).toBe(4)
})
