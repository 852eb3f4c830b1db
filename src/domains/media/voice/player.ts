import { errorText } from '../../../../shared/errors.ts'
import { SK } from '../../../ground/prefs/index.ts'
import { createStore, type Store } from '../../../ground/state/store.ts'
import type { AudioEngine } from './audio-engine.ts'
import { type KeyValues, PlayedStore } from './played.ts'
import { type VoiceHistory, voiceQueueAfter } from './queue.ts'
import { knownPlaybackRate, nextPlaybackRate, type PlaybackRate } from './rates.ts'
import { toFraction } from './waveform.ts'

export interface VoicePlayerState {
  mediaId: string | null
  conversationRef: string | null
  /** Whose message it is. */
  label: string
  status: 'idle' | 'loading' | 'playing' | 'paused' | 'error'
  positionSec: number
  /** 0 while unknown. */
  durationSec: number
  rate: PlaybackRate
  /** How many more messages would play after this one. */
  upNext: number
}

export interface VoiceSource {
  src: string
  release(): void
}

export interface VoiceNoteEntry {
  mediaId: string
  conversationRef: string
  label: string
  durationMs: number
  /** Makes the note playable; null when it can't. */
  resolve(): Promise<VoiceSource | null>
}

const IDLE = (rate: PlaybackRate): VoicePlayerState => ({
  mediaId: null,
  conversationRef: null,
  label: '',
  status: 'idle',
  positionSec: 0,
  durationSec: 0,
  rate,
  upNext: 0,
})

export const hasStarted = ({ status }: VoicePlayerState): boolean => status === 'playing' || status === 'paused'

/** Plays one note at a time, and goes on to the conversation's next unplayed one. */
export class VoiceNotePlayer {
  readonly played: PlayedStore
  readonly #engine: AudioEngine
  readonly #kv: KeyValues
  readonly #selfId: () => string | null
  readonly #state: Store<VoicePlayerState>
  readonly #entries = new Map<string, VoiceNoteEntry>()
  readonly #histories = new Map<string, VoiceHistory>()
  #source: VoiceSource | null = null
  /** Grows at every start and stop, so that a wait that ends late changes nothing. */
  #epoch = 0

  constructor(engine: AudioEngine, kv: KeyValues, selfId: () => string | null) {
    this.played = new PlayedStore(kv)
    this.#engine = engine
    this.#kv = kv
    this.#selfId = selfId
    this.#state = createStore(IDLE(knownPlaybackRate(Number(kv.get(SK.voiceRate)))))
    engine.setListener({
      time: (positionSec, durationSec) => this.#onTime(positionSec, durationSec),
      ended: () => this.#onEnded(),
      error: () => this.#fail('the sound could not be decoded'),
    })
  }

  getState = () => this.#state.get()
  subscribe = (listener: () => void) => this.#state.subscribe(listener)

  /** Only a registered note can play. Returns the function that ends this. */
  register(entry: VoiceNoteEntry): () => void {
    this.#entries.set(entry.mediaId, entry)
    this.#refreshUpNext()
    return () => {
      if (this.#entries.get(entry.mediaId) === entry) this.#entries.delete(entry.mediaId)
      this.#refreshUpNext()
    }
  }

  /** Lets the player find a conversation's next note. Returns the function that ends this. */
  registerHistory(conversationRef: string, history: VoiceHistory): () => void {
    this.#histories.set(conversationRef, history)
    this.#refreshUpNext()
    return () => {
      if (this.#histories.get(conversationRef) === history) this.#histories.delete(conversationRef)
    }
  }

  toggle(mediaId: string) {
    if (!this.#isUnderWay(mediaId)) void this.#start(mediaId, 0)
    else if (this.getState().status === 'playing') this.pause()
    else this.resume()
  }

  /** Starts the note at that point unless it is under way. */
  seekFraction(mediaId: string, fraction: number) {
    if (!this.#isUnderWay(mediaId)) return void this.#start(mediaId, toFraction(fraction))
    const positionSec = toFraction(fraction) * this.getState().durationSec
    this.#engine.seek(positionSec)
    this.#patch({ positionSec })
  }

  pause = () => {
    if (this.getState().status !== 'playing') return
    this.#engine.pause()
    this.#patch({ status: 'paused' })
  }

  resume = () => {
    if (this.getState().status === 'paused') void this.#follow(this.#engine.resume())
  }

  cycleRate = () => {
    const rate = nextPlaybackRate(this.getState().rate)
    this.#kv.set(SK.voiceRate, String(rate))
    this.#engine.setRate(rate)
    this.#patch({ rate })
  }

  stop = () => {
    this.#silence()
    this.#state.set(IDLE(this.getState().rate))
  }

  forget(mediaId: string) {
    if (this.getState().mediaId === mediaId) this.stop()
  }

  #isUnderWay(mediaId: string) {
    return this.getState().mediaId === mediaId && hasStarted(this.getState())
  }

  async #start(mediaId: string, fraction: number) {
    const entry = this.#entries.get(mediaId)
    if (!entry) return
    this.#silence()
    const epoch = this.#epoch
    const { conversationRef, label } = entry
    const durationSec = entry.durationMs / 1000
    const positionSec = fraction * durationSec
    this.played.mark(mediaId)
    this.#patch({ mediaId, conversationRef, label, status: 'loading', positionSec, durationSec })
    this.#refreshUpNext()

    const source = await entry.resolve().catch((error) => console.warn('[voice] load failed:', errorText(error)))
    if (epoch !== this.#epoch) return source?.release()
    if (!source) return this.#patch({ status: 'error' })
    this.#source = source
    await this.#follow(this.#engine.play(source.src, positionSec, this.getState().rate))
  }

  async #follow(playing: Promise<void>) {
    const epoch = this.#epoch
    try {
      await playing
      if (epoch === this.#epoch) this.#patch({ status: 'playing' })
    } catch (error) {
      if (epoch === this.#epoch) this.#fail(errorText(error))
    }
  }

  #onTime(positionSec: number, durationSec: number) {
    if (!hasStarted(this.getState())) return
    this.#patch(Number.isFinite(durationSec) && durationSec > 0 ? { positionSec, durationSec } : { positionSec })
  }

  #onEnded() {
    const [next] = this.#queue()
    if (next) void this.#start(next, 0)
    else this.stop()
  }

  #fail(reason: string) {
    console.warn('[voice] playback failed:', reason)
    this.#silence()
    this.#patch({ status: 'error' })
  }

  #silence() {
    this.#epoch++
    this.#engine.stop()
    this.#source?.release()
    this.#source = null
  }

  #queue(): string[] {
    const { mediaId, conversationRef } = this.getState()
    const history = conversationRef === null ? undefined : this.#histories.get(conversationRef)
    if (!mediaId || !history) return []
    const isDrawn = (id: string) => this.#entries.has(id)
    return voiceQueueAfter(history(), mediaId, { selfId: this.#selfId(), played: this.played.has, isDrawn })
  }

  #refreshUpNext() {
    const upNext = this.#queue().length
    if (upNext !== this.getState().upNext) this.#patch({ upNext })
  }

  #patch(changes: Partial<VoicePlayerState>) {
    this.#state.set({ ...this.getState(), ...changes })
  }
}
