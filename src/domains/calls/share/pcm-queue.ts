const CAPACITY_S = 2
/** Sound arrives as fast as it is played, so a backlog after a stall would otherwise stay for good. */
const MAX_LAG_S = 0.15
const TARGET_LAG_S = 0.05

export interface PcmBlock {
  /** Interleaved by channel. */
  pcm: Float32Array
  channels?: number
}

/** The samples between their arrival and their turn. It runs on the audio thread, and allocates only once. */
export class PcmQueue {
  readonly #ring: Float32Array
  readonly #sampleRate: number
  #channels = 2
  #read = 0
  #held = 0

  constructor(sampleRate: number) {
    this.#sampleRate = sampleRate
    this.#ring = new Float32Array(sampleRate * CAPACITY_S * 2)
  }

  push({ pcm, channels }: PcmBlock): void {
    if (channels && channels !== this.#channels) {
      this.#channels = channels
      this.#held = 0
    }
    const ring = this.#ring
    for (let at = 0; at < pcm.length; at++) {
      if (this.#held === ring.length) this.#drop(1)
      ring[(this.#read + this.#held++) % ring.length] = pcm[at] ?? 0
    }
    const frames = Math.floor(this.#held / this.#channels)
    if (frames > this.#sampleRate * MAX_LAG_S) this.#drop(frames - Math.round(this.#sampleRate * TARGET_LAG_S))
  }

  /** Fills one array for each output channel. What is not held is silence. */
  pull(output: Float32Array[]): void {
    const frames = Math.min(output[0]?.length ?? 0, Math.floor(this.#held / this.#channels))
    for (let channel = 0; channel < output.length; channel++) {
      const samples = output[channel]?.fill(0)
      if (!samples || channel >= this.#channels) continue
      for (let frame = 0; frame < frames; frame++) {
        samples[frame] = this.#ring[(this.#read + frame * this.#channels + channel) % this.#ring.length] ?? 0
      }
    }
    this.#drop(frames)
  }

  #drop(frames: number) {
    this.#read = (this.#read + frames * this.#channels) % this.#ring.length
    this.#held -= frames * this.#channels
  }
}
