import { type PcmBlock, PcmQueue } from './pcm-queue.ts'

// The globals of an audio worklet, which the page's types don't have.
declare const sampleRate: number
declare const AudioWorkletProcessor: new () => { port: MessagePort }
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void

class PcmPlayer extends AudioWorkletProcessor {
  readonly #queue = new PcmQueue(sampleRate)

  constructor() {
    super()
    this.port.onmessage = ({ data }: MessageEvent<PcmBlock>) => this.#queue.push(data)
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    if (outputs[0]) this.#queue.pull(outputs[0])
    return true
  }
}

registerProcessor('pcm-player', PcmPlayer)
