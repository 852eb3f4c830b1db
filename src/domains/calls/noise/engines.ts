import { GtcrnWorkletNode, loadGtcrn } from '@sapphi-red/web-noise-suppressor'
import gtcrnWasmUrl from '@sapphi-red/web-noise-suppressor/gtcrn.wasm?url'
// Copied as it is: bundled as a worker it would read `self.location`, which an audio worklet doesn't have.
import gtcrnWorkletUrl from '@sapphi-red/web-noise-suppressor/gtcrnWorklet.js?url'

export type Engine = (context: AudioContext) => Promise<AudioWorkletNode>

const DEEPFILTER_ATTEN_LIM = 12 // dB by which noise is lowered at most

/** Like the model's files, this script is not part of the build: a release may put it beside the page's own. */
const DEEPFILTER_WORKLET = 'deepfilter-worklet.js'
const deepfilterWorkletUrl = new URL(DEEPFILTER_WORKLET, import.meta.url).href

/** Keeps a successful load for the page's life. After a failure, the next call loads again. */
function loadedOnce<Value>(load: () => Promise<Value>): () => Promise<Value> {
  let loading: Promise<Value> | null = null
  return () =>
    (loading ??= load().catch((error: unknown) => {
      loading = null
      throw error
    }))
}

const loadAssets = loadedOnce(async () => {
  if (!window.palvorin) throw new Error('no bridge')
  const { wasm, model } = await window.palvorin.noiseSuppression.deepfilterAssets()
  return { wasmModule: await WebAssembly.compile(wasm), modelBytes: model }
})

const createDeepfilterNode: Engine = async (context) => {
  const assets = await loadAssets()
  await context.audioWorklet.addModule(deepfilterWorkletUrl)
  return new AudioWorkletNode(context, 'deepfilter-audio-processor', {
    outputChannelCount: [1],
    processorOptions: { ...assets, suppressionLevel: DEEPFILTER_ATTEN_LIM },
  })
}

const loadGtcrnBinary = loadedOnce(async () => {
  const binary = await loadGtcrn({ url: gtcrnWasmUrl })
  if (!WebAssembly.validate(binary)) throw new Error('the model file is missing or damaged')
  return binary
})

const createGtcrnNode: Engine = async (context) => {
  const [wasmBinary] = await Promise.all([loadGtcrnBinary(), context.audioWorklet.addModule(gtcrnWorkletUrl)])
  return new GtcrnWorkletNode(context, { maxChannels: 1, wasmBinary })
}

/** The first one that starts is used. The first needs installed resources; the second comes with the page. */
export const ENGINES: Record<string, Engine> = { deepfilter: createDeepfilterNode, gtcrn: createGtcrnNode }
