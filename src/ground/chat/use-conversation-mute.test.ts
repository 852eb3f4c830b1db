/*
 * Mounts three views of two conversations on fake timers and checks that a mute reaches the views
 * of its own conversation and no other.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useConversationMute } from './use-conversation-mute.ts'

test('a mute shows in every view of its conversation, and a timed one ends by itself', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const view = (id: string) => renderHook(() => useConversationMute(id)).result
  const [menu, header, other] = [view('ada'), view('ada'), view('bea')]

  act(() => menu.current.mute(30_000))
  expect([header.current.muted, other.current.muted]).toEqual([true, false])
  act(() => other.current.mute(Number.POSITIVE_INFINITY))
  // At exactly 30 s the end is no longer later than now, so the timed mute is over.
  act(() => void vi.advanceTimersByTime(30_000))
  expect([header.current.muted, other.current.muted]).toEqual([false, true])
})
