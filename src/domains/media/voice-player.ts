// The page's one player of voice messages. Not built yet: it stays idle.
import { useSyncExternalStore } from 'react'
import { notBuilt } from '../../ground/state/later.ts'

export interface VoicePlayerState {
  mediaId: string | null
  /** Whose message it is. */
  label: string
  status: 'idle' | 'loading' | 'playing' | 'paused' | 'error'
  positionSec: number
  /** 0 while unknown. */
  durationSec: number
  rate: 1 | 1.5 | 2
  /** How many more messages would play after this one. */
  upNext: number
}

export interface VoicePlayer {
  getState(): VoicePlayerState
  subscribe(listener: () => void): () => void
  pause(): void
  resume(): void
  cycleRate(): void
  stop(): void
}

const IDLE: VoicePlayerState = {
  mediaId: null,
  label: '',
  status: 'idle',
  positionSec: 0,
  durationSec: 0,
  rate: 1,
  upNext: 0,
}

export const voicePlayer: VoicePlayer = {
  getState: () => IDLE,
  subscribe: () => () => {},
  pause: notBuilt,
  resume: notBuilt,
  cycleRate: notBuilt,
  stop() {},
}

export const useVoicePlayerState = (player: VoicePlayer): VoicePlayerState =>
  useSyncExternalStore(player.subscribe, player.getState)
