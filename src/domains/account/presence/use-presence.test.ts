import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CH } from '../../../../bridge/channels.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { SK } from '../../../ground/prefs/index.ts'
import { playMain } from '../../../test-bridge.ts'
import type { AiStatus } from '../../ai/index.ts'
import { useAdvertisePresence, usePresence } from './use-presence.ts'

const NOW = 1_800_000_000_000
const SELF = { id: 'me', username: 'Mirel#2070', displayName: 'Mirel' }

interface Situation {
  signedIn?: boolean
  inCall?: boolean
  aiStatus?: AiStatus
}

function start() {
  const clock = manualClock(NOW)
  const main = playMain()
  const advertise = vi.fn()
  const page = renderHook((situation?: Situation) => {
    const { signedIn = true, inCall = false, aiStatus = null } = situation ?? {}
    const presence = usePresence(signedIn, { inCall, autoBusyInCall: true, aiStatus, clock })
    useAdvertisePresence(signedIn ? SELF : null, presence, advertise)
    return presence
  })
  const nextPoll = () => act(async () => clock.advance(15_000))
  return {
    ...page,
    clock,
    main,
    advertise,
    nextPoll,
    status: () => page.result.current.effectiveStatus,
    async polled(idleSeconds: number, locked = false) {
      main.serve(CH.system.getIdleSeconds, () => idleSeconds)
      main.serve(CH.system.getScreenLocked, () => locked)
      await nextPoll()
      return page.result.current.effectiveStatus
    },
  }
}

test.each([
  ['busy', NOW + 1, ['busy', NOW + 1]],
  ['busy', NOW, ['online', null]],
  ['busy', 'soon', ['busy', null]],
  ['away', NOW + 1, ['away', null]],
  ['invisible', NOW + 1, ['online', null]],
])('a stored %s until %s is advertised as %j', (word, until, advertised) => {
  localStorage.setItem(SK.manualPresence, word)
  localStorage.setItem(SK.busyUntil, String(until))
  expect(start().advertise.mock.calls).toEqual([advertised])
})

test('five idle minutes are away, 30 s behind a locked screen too, and any input ends it', async () => {
  const { polled, status } = start()
  expect(await polled(299)).toBe('online')
  expect(await polled(300)).toBe('away')
  act(() => window.dispatchEvent(new Event('mousemove')))
  expect(status()).toBe('online')

  expect(await polled(29, true)).toBe('online')
  expect(await polled(30, true)).toBe('away')
  expect(await polled(0, true)).toBe('away')
  expect(await polled(0)).toBe('online')
})

test('idle time counts even when the lock state is unknown', async () => {
  const { main, nextPoll, status } = start()
  main.serve(CH.system.getIdleSeconds, () => 300)
  main.serve(CH.system.getScreenLocked, () => Promise.reject(new Error('unknown')))
  await nextPoll()
  expect(status()).toBe('away')
})

test('an answer from before the screen was locked does not undo the away', async () => {
  const { main, nextPoll, status } = start()
  const answer = main.hold(CH.system.getIdleSeconds)
  await nextPoll()
  act(() => main.push(CH.system.screenLocked, true))
  await act(async () => answer(0))
  expect(status()).toBe('away')
})

test('nothing is watched or sent after sign-out, and the next sign-in does not start idle', async () => {
  const { polled, rerender, advertise, clock } = start()
  await polled(300)
  advertise.mockClear()
  rerender({ signedIn: false })
  expect(clock.pendingTimers()).toBe(0)
  rerender({})
  expect(advertise.mock.calls).toEqual([['online', null]])
})

test('a timed Busy has no end during a call, and clears itself after the computer slept', () => {
  const { result, rerender, clock, advertise } = start()
  const until = NOW + 3_600_000
  act(() => result.current.setManualStatus('busy', until))
  rerender({ inCall: true })
  rerender({})
  clock.jump(3_600_000)
  act(() => window.dispatchEvent(new Event('focus')))

  expect(advertise.mock.calls.slice(1)).toEqual([
    ['busy', until],
    ['busy', null],
    ['busy', until],
    ['online', null],
  ])
  expect([localStorage.getItem(SK.manualPresence), localStorage.getItem(SK.busyUntil)]).toEqual(['online', null])
})

test("an AI tool's status replaces the picked one, and a call's Busy is advertised again over it", () => {
  const { result, rerender, advertise } = start()
  rerender({ inCall: true })
  advertise.mockClear()
  rerender({ inCall: true, aiStatus: { presence: 'away', tokenName: 'Agent', at: NOW } })
  expect(result.current.manualStatus).toBe('away')
  expect(advertise.mock.calls).toEqual([['busy', null]])
})
