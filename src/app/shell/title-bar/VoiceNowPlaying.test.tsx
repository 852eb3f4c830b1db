import { act, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { type VoicePlayerState, voicePlayer } from '../../../domains/media/index.ts'
import { createStore } from '../../../ground/state/store.ts'
import { VoiceNowPlaying } from './VoiceNowPlaying.tsx'

function play(fields: Partial<VoicePlayerState>) {
  const state = createStore<VoicePlayerState>({ ...voicePlayer.getState(), mediaId: 'm', status: 'playing', ...fields })
  const actions = { pause: vi.fn(), resume: vi.fn(), cycleRate: vi.fn(), stop: vi.fn() }
  render(<VoiceNowPlaying player={{ ...voicePlayer, ...actions, getState: state.get, subscribe: state.subscribe }} />)
  const change = (changes: Partial<VoicePlayerState>) => act(() => state.set({ ...state.get(), ...changes }))
  return { ...actions, change }
}

const strip = () => screen.queryByRole('region', { name: 'Voice message playing' })
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

test.each([
  [{ positionSec: Number.NaN }, 'Voice message · 0:00 / 1×'],
  [{ positionSec: 59.6, durationSec: 3725, upNext: 2 }, 'Voice message · 1:00 / 1:02:05 · next: 2 more1×'],
])('the strip of %j', (state, line) => {
  play({ label: 'Ilvo', ...state })
  expect(strip()?.textContent).toBe(`Ilvo${line}`)
})

test('its buttons drive the player, except while the message loads, and a failure takes it away', async () => {
  const { change, pause, resume, cycleRate, stop } = play({ status: 'loading', rate: 1.5 })
  await press('Play voice message')
  change({ status: 'playing' })
  await press('Pause voice message')
  change({ status: 'paused' })
  await press('Play voice message')
  await press('Playback speed 1.5×')
  await press('Stop voice message')
  for (const action of [pause, resume, cycleRate, stop]) expect(action).toHaveBeenCalledOnce()

  change({ status: 'error' })
  expect(strip()).toBeNull()
})
