/*
 * Plays server frames, fake time and competing registrations against the hooks and the opener
 * registry, and checks what a screen would see. In the rights test, frames go in through `hear`
 * and the rendered hooks are read back, so both are exercised together. The clock test swaps in
 * fake timers and restores the real ones when it finishes. The opener test needs no rendering.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { communityOf, everyoneRole, memberOf, roleOf } from '../../../shared/communities/test-records.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { canOpenCommunitySettings, openCommunitySettings, registerCommunitySettingsOpener } from './settings-openers.ts'
import { useLockoutClock } from './use-lockout-clock.ts'
import { useChannelPerms, useGrantScope } from './use-rights.ts'

test('rights follow the record and the roster, and presence redraws nothing', () => {
  const yard = communityOf('yard', { roles: [everyoneRole(), roleOf('mod', 2)] })
  const { wrapper, hear, takeSent } = playDomains()
  hear({ type: 'community-list', communities: [yard] })
  const { result } = renderHook(() => ({ scope: useGrantScope(yard, 'me'), ...useChannelPerms('yard', 'talk') }), {
    wrapper,
  })
  // Rendering alone asks for the roster, and just once although two hooks are mounted.
  expect(takeSent()).toEqual([{ type: 'community-roster-req', communityId: 'yard' }])
  expect(result.current).toMatchObject({ canPost: true, scope: { myMaxRank: 0 } })

  hear(
    { type: 'community-roster', communityId: 'yard', members: [memberOf('Me', { roleIds: ['mod'] })] },
    { type: 'community-upsert', community: { ...yard, myPerms: { ...yard.myPerms, channels: { talk: 0 } } } },
  )
  const drawn = result.current
  expect(drawn).toMatchObject({ canPost: false, scope: { myMaxRank: 2 } })
  hear({ type: 'presence', userId: 'me', status: 'away' })
  // The callback builds a new object on each render, so getting the same one back proves that
  // nothing rendered.
  expect(result.current).toBe(drawn)
})

test('the lockout clock reports the end at each tick after it, until the lockout is gone', () => {
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const onExpired = vi.fn()
  const { result, rerender } = renderHook<number, number | null>((until) => useLockoutClock(until, onExpired), {
    initialProps: 90_000,
  })
  act(() => vi.advanceTimersByTime(180_000))
  rerender(null)
  // Fake time ends at 360_000. A result that still reads 180_000 shows that the clock stood still
  // once the lockout was null.
  act(() => vi.advanceTimersByTime(180_000))
  expect([result.current, onExpired.mock.calls.length]).toEqual([180_000, 2])
})

test('an opener that was replaced can’t remove its successor', () => {
  const open = vi.fn()
  const removeFirst = registerCommunitySettingsOpener('yard', vi.fn())
  const removeSecond = registerCommunitySettingsOpener('yard', open)
  removeFirst()
  expect(openCommunitySettings('yard', { tab: 'roles' })).toBe(true)
  removeSecond()
  expect([canOpenCommunitySettings('yard'), openCommunitySettings('yard', { tab: 'bots' })]).toEqual([false, false])
  expect(open.mock.calls).toEqual([[{ tab: 'roles' }]])
})
