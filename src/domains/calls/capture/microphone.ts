import { deviceSwitchFailureMessage, fellBackMessage, micSwitchFailedNoPreviousMessage } from '../devices/failures.ts'
import { micConstraints, openCallMic, stopTrack, stopTracks } from '../devices/open.ts'
import type { NsMode } from '../noise/modes.ts'
import type { LocalCall } from './local-call.ts'

const MIC_FLAP_MAX = 3
const MIC_FLAP_WINDOW_MS = 10_000

const TEXTS = {
  flapping: 'Your microphone keeps disconnecting — pick one in Audio settings, or leave and rejoin.',
  lost: 'Lost your microphone — pick one in Audio settings, or leave and rejoin.',
  reconnected: 'Your microphone dropped out — reconnected.',
  onDefault: 'Your microphone disconnected — switched to the default one.',
  back: 'Your microphone is back — using it again.',
}

/** The two differ while a call runs on the default microphone because the saved one failed. */
interface MicPick {
  saved: string
  inUse: string
}

/** The microphone of one call. Of overlapping switches and reopenings, only the newest finishes. */
export class Microphone {
  readonly #call: LocalCall
  readonly #nsMode: () => NsMode
  readonly #onChanged: (track: MediaStreamTrack | null) => void
  #inUse = ''
  #operation = 0
  #recentEnds: number[] = []
  /** The last pick that really opened, for as long as a switch is under way. */
  #beforeSwitch: MicPick | null = null

  constructor(call: LocalCall, nsMode: () => NsMode, onChanged: (track: MediaStreamTrack | null) => void) {
    this.#call = call
    this.#nsMode = nsMode
    this.#onChanged = onChanged
  }

  get #track(): MediaStreamTrack | undefined {
    return this.#call.stream.getAudioTracks()[0]
  }

  /** Takes over the track that the join opened. The person may have picked another microphone meanwhile. */
  adopt(joined: MicPick): void {
    const track = this.#track
    const { micId } = this.#call.devices.get()
    this.#inUse = joined.inUse
    if (track) this.#watchEnd(track)
    if (micId !== joined.saved) void this.switchTo(micId, joined)
    else if (track?.readyState === 'ended') void this.reopen('ended')
  }

  async switchTo(id: string, restore?: MicPick): Promise<void> {
    const { devices, signal } = this.#call
    const before = restore ?? this.#beforeSwitch ?? { saved: devices.get().micId, inUse: this.#inUse }
    this.#beforeSwitch = before
    this.#inUse = id
    const overtaken = this.#begin()
    devices.choose({ micId: id })
    try {
      const opened = await navigator.mediaDevices.getUserMedia(micConstraints(id, this.#nsMode()))
      const [track] = opened.getAudioTracks()
      if (track && !overtaken()) this.#swapInMic(track)
      else stopTracks(opened)
    } catch (error) {
      console.error('mic switch failed', error)
      if (this.#inUse !== id || signal.aborted) return
      if (devices.get().micId === id) devices.choose({ micId: before.saved })
      if (!overtaken()) await this.#keepPrevious(before, error)
    }
  }

  /** The processing flags of another noise suppression tier need a new track, as does a track that has ended. */
  async reopen(reason: 'ended' | 'tier'): Promise<MediaStreamTrack | null> {
    const id = this.#inUse
    const overtaken = this.#begin()
    this.#track?.stop()
    const opened = await openCallMic(id, this.#nsMode(), overtaken)
    const track = opened.stream?.getAudioTracks()[0]
    if (overtaken() || !opened.stream || !track) {
      stopTracks(opened.stream)
      if (!overtaken()) this.#drop(TEXTS.lost)
      return null
    }
    if (opened.fellBackBecause) this.#inUse = ''
    this.#swapInMic(track)
    if (reason === 'ended') this.#call.warn(this.#inUse ? TEXTS.reconnected : TEXTS.onDefault)
    else if (opened.fellBackBecause) this.#call.warn(fellBackMessage(opened.fellBackBecause, 'call'))
    return track
  }

  /** The saved microphone is back under a new id. */
  async reattach(from: string, to: string): Promise<void> {
    if (this.#inUse !== '' && this.#inUse !== from) return
    await this.switchTo(to, { saved: to, inUse: this.#inUse })
    if (this.#inUse === to && !this.#call.signal.aborted) this.#call.warn(TEXTS.back)
  }

  /** Starts an operation, and returns the test of whether it has lost its turn. */
  #begin(): () => boolean {
    const mine = ++this.#operation
    return () => mine !== this.#operation || this.#call.signal.aborted
  }

  async #keepPrevious(before: MicPick, error: unknown) {
    this.#inUse = before.inUse
    this.#beforeSwitch = null
    const state = this.#track?.readyState
    if (state === 'live') return this.#call.warn(deviceSwitchFailureMessage(error, 'microphone'))
    this.#call.warn(micSwitchFailedNoPreviousMessage(error))
    if (state === 'ended') await this.reopen('tier')
  }

  #removeTracks() {
    this.#beforeSwitch = null
    for (const track of this.#call.stream.getAudioTracks()) {
      this.#call.stream.removeTrack(track)
      stopTrack(track)
    }
  }

  #swapInMic(track: MediaStreamTrack) {
    track.enabled = false // until the mute state has been applied to it
    this.#removeTracks()
    this.#call.stream.addTrack(track)
    this.#watchEnd(track)
    this.#onChanged(track)
  }

  #drop(text: string) {
    this.#operation++
    this.#recentEnds = []
    this.#removeTracks()
    void this.#call.mesh()?.setMicTrack(null)
    this.#onChanged(null)
    this.#call.warn(text)
  }

  #watchEnd(track: MediaStreamTrack) {
    track.onended = () => {
      if (track !== this.#track || this.#call.signal.aborted) return
      const now = this.#call.clock.monotonic()
      this.#recentEnds = [...this.#recentEnds.filter((at) => now - at < MIC_FLAP_WINDOW_MS), now]
      const flapping = this.#recentEnds.length > MIC_FLAP_MAX
      console.warn(`[media] the mic track ended mid-call — ${flapping ? 'giving up' : 're-opening'}`)
      if (flapping) this.#drop(TEXTS.flapping)
      else void this.reopen('ended')
    }
  }
}
