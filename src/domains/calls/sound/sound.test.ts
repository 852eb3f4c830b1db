/*
 * Checks the speaking detector and the speaker hook with plain numbers and device lists. `listen`
 * keeps one clock and one detector, so successive `hear` calls form a single timeline in which
 * earlier levels still count. `chooseSpeaker` renders the hook with 'usb' as the pick; a
 * `rerender` brings a new device list, and `told` reads the warnings so far.
 */
import { renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useCallSpeaker } from './speaker.ts'
import { createSpeakingDetector } from './speaking.ts'

/** `hear` plays the levels of me, Ada and Bo for a time, at 50 frames a second. */
function listen() {
  const detect = createSpeakingDetector(['me', 'ada', 'bo'].map((id) => ({ id, self: id === 'me' })))
  let now = 0
  return function hear(ms: number, ...levels: number[]) {
    for (let frame = 1; frame < ms / 20; frame++) detect(levels, now + frame * 20)
    now += ms
    return detect(levels, now)
  }
}

test('a ring lights above one level, stays above a lower one, and outlasts a short pause', () => {
  const hear = listen()
  expect(hear(200, 0.04).speaking.size).toBe(0)
  const lit = hear(20, 0.06)
  expect(lit).toEqual({ speaking: new Set(['me']), active: null })
  expect(hear(2000, 0.03)).toBe(lit)
  // From 0.03 the smoothed level takes three or four frames to fall below 0.025, and the hold of
  // 500 ms starts there. The ring goes out after 560 to 580 ms, between this check and the next.
  expect(hear(480, 0)).toBe(lit)
  expect(hear(200, 0).speaking.size).toBe(0)
})

test('the floor passes only to someone who stays clearly louder, and silence leaves it where it is', () => {
  const hear = listen()
  expect(hear(20, 0.9, 0.1, 0.1).active).toBe('ada')
  expect(hear(2000, 0, 0.1, 0.12).active).toBe('ada')
  hear(500, 0, 0.1, 0.2)
  // For one frame Bo's 0.2 is below 1.4 · 0.15 = 0.21, which ends his candidacy. His 600 ms start
  // anew, so 580 more are not enough.
  hear(20, 0, 0.15, 0.2)
  expect(hear(580, 0, 0.1, 0.2).active).toBe('ada')
  expect(hear(200, 0, 0.1, 0.2).active).toBe('bo')
  expect(hear(5000, 0, 0, 0)).toEqual({ speaking: new Set(), active: 'bo' })
})

function chooseSpeaker() {
  const toast = vi.fn()
  const present = (ids: string[]) => ids.map((deviceId) => ({ deviceId }))
  const hook = renderHook((ids: string[]) => useCallSpeaker('usb', present(ids), toast), { initialProps: [''] })
  return { ...hook, told: () => toast.mock.calls.map(([text]) => String(text).split(' — ')[0]) }
}

test('an unplugged speaker stays the pick, and each unplugging is told once', () => {
  const { result, rerender, told } = chooseSpeaker()
  // This refusal is held while the devices are unknown, then dropped when 'usb' turns out to be
  // missing, so only the unplugging is told.
  result.current.onSinkError(null, 'usb')
  const sinkIds = [['inner'], ['inner', 'tv'], ['usb'], ['inner']].map((ids) => {
    rerender(ids)
    return result.current.sinkId
  })
  expect(sinkIds).toEqual(['', '', 'usb', ''])
  expect(told()).toEqual(["Your speaker isn't connected", "Your speaker isn't connected"])
})

test('a speaker that refuses is told of once, and not before the devices are known', () => {
  const { result, rerender, told } = chooseSpeaker()
  result.current.onSinkError(null, 'usb')
  expect(told()).toEqual([])
  rerender(['usb'])
  expect(told()).toHaveLength(1)
  result.current.onSinkError(null, 'usb')
  expect(told()).toEqual(["That speaker didn't accept audio"])
})
