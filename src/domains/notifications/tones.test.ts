import { beforeEach, expect, test, vi } from 'vitest'
import { playCue } from './synth.ts'
import { audio, plugInAudio } from './test-audio.ts'
import { playFriendOnline, playMessage, startRingtone } from './tones.ts'

const RING_NOTES = 14

beforeEach(() => {
  plugInAudio()
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

test('a note holds its peak until its release; a short one falls straight after the attack', () => {
  playFriendOnline(1)
  expect(audio.envelope.splice(0).join(' ')).toBe('0,0.01 0.144,0.022 0.144,0.08 0,0.17')
  playCue([{ freq: 440, at: 1, dur: 0.06 }], 0.5)
  expect(audio.envelope.join(' ')).toBe('0,1.01 0.09,1.022 0.09,1.022 0,1.07')
})

test('of the tones asked for while the output slept, only a fresh one sounds when it wakes', async () => {
  audio.state = 'suspended'
  playMessage(1)
  vi.advanceTimersByTime(5000)
  playFriendOnline(1)
  expect(audio.played).toEqual([])
  for (const wake of audio.sleepers) wake()
  await vi.advanceTimersByTimeAsync(0)
  expect(audio.played).toEqual([587])
})

test('one ringtone runs at a time, and only its own stop ends it', () => {
  const stopFirst = startRingtone(1)
  startRingtone(1)
  audio.played = []
  vi.advanceTimersByTime(2240)
  stopFirst()
  vi.advanceTimersByTime(2240)
  expect(audio.played.splice(0)).toHaveLength(2 * RING_NOTES)

  const stopSilent = startRingtone(0)
  vi.advanceTimersByTime(10_000)
  stopSilent()
  expect([audio.played, vi.getTimerCount()]).toEqual([[], 0])
})
