import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { createStore } from '../../ground/state/store.ts'
import type { ShowToast } from '../../ground/ui/feedback/index.ts'
import { eventOf } from '../calendar/test-events.ts'
import type { CallState } from './state.ts'
import { useEventCallBinding } from './use-event-call-binding.ts'

const callIn = (room: string): Pick<CallState, 'binding' | 'room'> => ({
  room,
  binding: { kind: 'event', communityId: 'yard', eventId: 'e' },
})

function inEventCall(startsAt = Date.now()) {
  const { domains, hear } = playDomains()
  hear({ type: 'community-list', communities: [communityOf('yard')] })
  const own = { state: createStore(callIn('first')), toast: vi.fn<ShowToast>(), leave: vi.fn() }
  const { result } = renderHook(() => useEventCallBinding({ ...domains, ...own }))
  const listWith = (live: boolean) => ({
    type: 'community-events' as const,
    communityId: 'yard',
    events: [eventOf('e', { startsAt, live })],
  })
  return { ...own, result, hear, hearLive: (...flags: boolean[]) => hear(...flags.map(listWith)) }
}

test('a call that stops and runs again has moved, even between two draws, until it is rejoined', async () => {
  const { result, hearLive, toast, state } = inEventCall()
  hearLive(false, true)
  expect(result.current).toEqual({ eventId: 'e', moved: false })
  hearLive(false, true, false, true)
  expect([result.current?.moved, toast.mock.calls.length]).toEqual([true, 1])
  toast.mock.calls[0]?.[2]?.action?.onClick()
  await vi.waitFor(() => expect(toast).toHaveBeenLastCalledWith(expect.stringMatching(/^You’re offline/), 'warn'))
  act(() => state.set(callIn('second')))
  expect(result.current?.moved).toBe(false)
})

test('after its event, a moved call offers nothing; without its community, it ends', () => {
  const { hear, hearLive, toast, leave } = inEventCall(0)
  hearLive(true, false, true)
  expect(toast).not.toHaveBeenCalled()
  hear({ type: 'community-removed', communityId: 'yard' })
  expect([leave.mock.calls.length, toast.mock.calls.length]).toEqual([1, 1])
})
