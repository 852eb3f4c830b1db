import { expect, test, vi } from 'vitest'
import type { AudioEngine, AudioListener } from './audio-engine.ts'
import { PlayedStore } from './played.ts'
import { VoiceNotePlayer, type VoiceSource } from './player.ts'
import { decodeWaveform, waveformFromLevels } from './waveform.ts'

const settle = () => new Promise((resolve) => setTimeout(resolve))

function setUp(stored: Record<string, string> = {}) {
  const kv = {
    get: (key: string) => stored[key] ?? null,
    set: (key: string, text: string) => void Object.assign(stored, { [key]: text }),
  }
  const play = vi.fn<AudioEngine['play']>(async () => {})
  const setListener = vi.fn<(listener: AudioListener) => void>()
  const engine = { play, setListener, resume: async () => {}, pause() {}, seek() {}, setRate() {}, stop() {} }
  const player = new VoiceNotePlayer(engine, kv, () => 'me')
  const draw = (mediaId: string, resolve = async (): Promise<VoiceSource | null> => ({ src: mediaId, release() {} })) =>
    player.register({ mediaId, conversationRef: 'dm:ann', label: 'Ann', durationMs: 40_000, resolve })
  return { player, play, draw, kv, end: () => setListener.mock.lastCall?.[0].ended() }
}

test.each([
  [[], undefined],
  [[0.5], '_'.repeat(64)],
  [[0.01, 0.01], 'B'.repeat(64)],
  [[Number.NaN, -1, Number.POSITIVE_INFINITY], 'A'.repeat(64)],
  [Array.from({ length: 9000 }, (_, at) => (at === 8999 ? 3 : 0)), `${'A'.repeat(63)}_`],
])('levels become a waveform (%#)', (levels, waveform) => {
  expect(waveformFromLevels(levels)).toBe(waveform)
})

test('a waveform is read only in its own alphabet and lengths', () => {
  expect(decodeWaveform(`${'A'.repeat(15)}_`)).toEqual([...Array(15).fill(0.06), 1])
  expect(['A'.repeat(15), 'A'.repeat(129), '+'.repeat(16)].map(decodeWaveform)).toEqual([null, null, null])
})

test('notes play on in turn, past own, played and undrawn ones, at the chosen rate', async () => {
  const { player, play, draw, end } = setUp({ 'palvorin.voicePlayed': '["heard", 7]', 'palvorin.voiceRate': '1.5' })
  const ids = ['first', 'own', 'heard', 'undrawn', 'last']
  player.registerHistory('dm:ann', () =>
    ids.map((mediaId) => ({ senderId: mediaId === 'own' ? 'me' : 'ann', attachments: [{ kind: 'voice', mediaId }] })),
  )
  for (const id of ids) if (id !== 'undrawn') draw(id)
  player.seekFraction('first', 0.25)
  await settle()
  expect(player.getState()).toMatchObject({ status: 'playing', upNext: 1 })
  player.cycleRate()
  end()
  await settle()
  end()
  expect(play.mock.calls).toEqual([
    ['first', 10, 1.5],
    ['last', 0, 2],
  ])
  expect(player.getState()).toMatchObject({ status: 'idle', mediaId: null, rate: 2 })
})

test('a source or a resume that comes after a stop changes nothing', async () => {
  const { player, play, draw } = setUp()
  const release = vi.fn()
  draw('slow', async () => ({ src: 'slow', release }))
  draw('next')
  player.toggle('slow')
  player.toggle('next')
  await settle()
  expect([play.mock.calls.map(([src]) => src), release.mock.calls.length]).toEqual([['next'], 1])
  player.pause()
  player.resume()
  player.forget('next')
  await settle()
  expect(player.getState().status).toBe('idle')
})

test('the played list survives a restart and forgets its oldest note beyond 2000', () => {
  const { player, kv } = setUp({
    'palvorin.voicePlayed': JSON.stringify(Array.from({ length: 2000 }, (_, n) => `n${n}`)),
  })
  player.played.mark('n0')
  player.played.mark('new')
  expect(['n0', 'n1', 'new'].map(new PlayedStore(kv).has)).toEqual([false, true, true])
})
