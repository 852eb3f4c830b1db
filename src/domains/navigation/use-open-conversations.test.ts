import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { SK } from '../../ground/prefs/index.ts'
import { constant } from '../../ground/state/source.ts'
import { createStore } from '../../ground/state/store.ts'
import { useOpenConversations } from './use-open-conversations.ts'

beforeEach(() => localStorage.clear())

test.each([
  [SK.openConversations, { activity: { ada: 5, bea: 'soon' } }, { ada: 5 }],
  [SK.openConversationsLegacy, ['ada', 7, 'bea'], { ada: 0, bea: 0 }],
])('what is sound in %s is loaded, and stored under the current key', (key, stored, activity) => {
  localStorage.setItem(key, JSON.stringify(stored))
  renderHook(() => useOpenConversations())
  expect(JSON.parse(localStorage.getItem(SK.openConversations) ?? '')).toEqual({ activity, closedAt: {} })
})

test('the server hears only of an opening or a closing that changes something', () => {
  const told = { onHide: vi.fn(), onUnhide: vi.fn() }
  const { open, close, bump } = renderHook(() => useOpenConversations(told)).result.current
  act(() => {
    for (const change of [close, open, open, close, close]) change('ada')
    bump('bea', 5)
  })
  expect(told.onUnhide.mock.calls).toEqual([['ada']])
  expect(told.onHide.mock.calls).toEqual([['ada']])
})

test.each([60_000, -60_000])(
  'a closed conversation returns only for newer activity, with the server’s clock %i ms off',
  (skew) => {
    const { result } = renderHook(() => useOpenConversations())
    const lastTs = Date.now() + skew
    act(() => result.current.bump('ada', lastTs))
    act(() => result.current.close('ada'))
    act(() => result.current.open('ada'))
    act(() => result.current.close('ada'))
    act(() => result.current.bump('ada', lastTs))
    expect(result.current.activity.get()).toEqual({})
    act(() => result.current.bump('ada', lastTs + 1))
    expect(result.current.activity.get()).toEqual({ ada: lastTs + 1 })
  },
)

test('the server’s list decides what is open, and old messages don’t undo that', () => {
  localStorage.setItem(SK.openConversations, JSON.stringify({ activity: { ada: 9, bea: 5 }, closedAt: { cy: 50 } }))
  const conversationList = ['ada', 'cy'].map((id) => ({ id, lastActivityTs: 7 }))
  const serverConversations = constant({ conversationList, untold: new Set<string>() })
  const { result } = renderHook(() => useOpenConversations({ serverConversations }))
  act(() => result.current.bump('bea', 5))
  act(() => result.current.bump('cy', 8))
  expect(result.current.activity.get()).toEqual({ ada: 9, cy: 8 })
})

test('what was closed or opened offline outlasts the first list after it, but not newer activity', () => {
  const onUnhide = vi.fn()
  const list = (untold: string[], lastActivityTs = 7) => ({
    conversationList: ['ada', 'bea'].map((id) => ({ id, lastActivityTs })),
    untold: new Set(untold),
  })
  const serverConversations = createStore(list([]))
  const { result } = renderHook(() => useOpenConversations({ serverConversations, onUnhide }))
  const { open, close, activity } = result.current
  act(() => close('ada'))
  act(() => open('cy'))
  act(() => serverConversations.set(list(['ada', 'cy'])))
  expect(activity.get()).toEqual({ bea: 7, cy: 0 })

  act(() => close('bea'))
  onUnhide.mockClear()
  act(() => serverConversations.set(list(['bea'], 8)))
  expect(activity.get()).toEqual({ ada: 8, bea: 8 })
  expect(onUnhide.mock.calls).toEqual([['bea']])
})
