/*
 * Drives the mounted conversation slice with server frames and checks its state, the frames it
 * sends and its calls to the mute sink.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { MuteSink } from './types.ts'
import { useConversationSync } from './use-conversation-sync.ts'

/**
 * `send` returns true, as if connected, until a test makes it return false.
 */
function setUp() {
  const send = vi.fn(() => true)
  const unregister = vi.fn()
  const muteSink = { applyAll: vi.fn(), applyOne: vi.fn(), register: vi.fn<MuteSink['register']>(() => unregister) }
  return { send, unregister, muteSink, ...renderHook(() => useConversationSync({ send, muteSink })) }
}

test('the list is unknown until the server sends it, even an empty one, and again after a reset', () => {
  const { result } = setUp()
  act(() => result.current.handle({ type: 'conversation-list', conversations: [] }))
  expect(result.current.api.get().conversationList).toEqual([])
  act(result.current.reset)
  expect(result.current.api.get().conversationList).toBeNull()
})

test('the same list again is news: it may undo what this device has closed since', () => {
  const { result } = setUp()
  const hear = () => {
    const conversations = [{ id: 'ada', kind: 'dm', unread: 0, lastActivityTs: 1 } as const]
    act(() => result.current.handle({ type: 'conversation-list', conversations }))
    return result.current.api.get().conversationList
  }
  const [before, after] = [hear(), hear()]
  // The list must be a new array even when nothing in it changed, while the unchanged entry keeps
  // its identity.
  expect(after).not.toBe(before)
  expect(after?.[0]).toBe(before?.[0])
})

test('what is opened or closed offline is named with the next list, also after a restart', () => {
  const { result, send } = setUp()
  const { api, handle, restoreOutbox } = result.current
  const untoldIn = (conversations: []) => {
    act(() => handle({ type: 'conversation-list', conversations }))
    return [...api.get().untold]
  }
  // `ada` comes from the restored outbox. `ben` is sent at once and so isn't untold, whereas `cy`
  // is, because `send` then returns false.
  restoreOutbox?.([{ msg: { type: 'conversation-hide', convoId: 'ada', hidden: true }, queuedAt: 1 }])
  api.get().hideConvo('ben')
  send.mockReturnValue(false)
  api.get().unhideConvo('cy')
  // The first list carries the untold ids and starts a fresh set, so the second names none.
  expect([untoldIn([]), untoldIn([])]).toEqual([['ada', 'cy'], []])
})

test('mutes travel both ways for as long as the slice is mounted', () => {
  const { result, unmount, send, muteSink, unregister } = setUp()
  const mute = { convoId: 'ada', mutedUntil: 5 }
  act(() => result.current.handle({ type: 'conversation-list', conversations: [], mutes: [mute] }))
  // Needs no `act`, since this frame reaches only the mute map and the sink, not the store.
  result.current.handle({ type: 'conversation-muted', convoId: 'ben', mutedUntil: 0 })
  expect([muteSink.applyAll.mock.calls, muteSink.applyOne.mock.calls]).toEqual([[[[mute]]], [['ben', 0]]])

  // Calls the function that the slice registered with the sink, as a mute set on this device
  // would.
  muteSink.register.mock.lastCall?.[0]('ada', 5)
  expect(send.mock.calls).toEqual([[{ type: 'conversation-mute', ...mute }]])
  expect(unregister).not.toHaveBeenCalled()
  unmount()
  expect(unregister).toHaveBeenCalledOnce()
})
