// The page's one player of voice messages. Not built yet: it stays idle.
import { useSyncExternalStore } from 'react'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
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

export interface VoiceHistoryItem {
  senderId: string
  attachments?: readonly AttachmentDescriptor[]
}

export interface VoicePlayer {
  getState(): VoicePlayerState
  subscribe(listener: () => void): () => void
  pause(): void
  resume(): void
  cycleRate(): void
  stop(): void
  /** Lets the player find a conversation's next voice message. Returns the function that ends this. */
  registerHistory(ref: string, messages: () => VoiceHistoryItem[]): () => void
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
  registerHistory: () => () => {},
}

export const useVoicePlayerState = (player: VoicePlayer): VoicePlayerState =>
  useSyncExternalStore(player.subscribe, player.getState)
