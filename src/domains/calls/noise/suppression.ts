import type { Clock } from '../../../../shared/clock.ts'
import type { OutgoingSound } from '../sound/graph.ts'
import { isEngineMode, type NsMode, wantsCaptureNs } from './modes.ts'

const ENGINE_ACTIVATE_DEBOUNCE_MS = 200 // quick changes of mode, device or mesh build only one engine

export type CreateSuppressor = (input: MediaStreamTrack) => Promise<OutgoingSound>

const loadSuppressor: CreateSuppressor = async (input) => (await import('./suppressor.ts')).createNoiseSuppressor(input)

interface SuppressionOptions {
  clock: Clock
  send(track: MediaStreamTrack): void
  /** Returns the track that replaced the live one, if any. */
  reopenMic(): Promise<MediaStreamTrack | null>
  onFallback(): void
  createSuppressor?: CreateSuppressor
}

/** Decides which track carries the microphone to the others: the raw one, or the neural engine's. */
export function createNoiseSuppression(options: SuppressionOptions) {
  const { clock, send, reopenMic, onFallback, createSuppressor = loadSuppressor } = options
  // A device may ignore the flag. Reopening it for the same flag again would never end.
  const reopened = { on: new WeakSet<MediaStreamTrack>(), off: new WeakSet<MediaStreamTrack>() }
  let current = new AbortController()

  /** Returns whether a fresh track replaced `raw`. That change applies the mode anew. */
  async function reopenFor(mode: NsMode, raw: MediaStreamTrack): Promise<boolean> {
    const want = wantsCaptureNs(mode)
    const have = raw.getSettings().noiseSuppression
    const tried = reopened[want ? 'on' : 'off']
    if (have === undefined || have === want || tried.has(raw)) return false
    tried.add(raw)
    const fresh = await reopenMic()
    if (fresh) tried.add(fresh)
    return fresh !== null
  }

  async function run(mode: NsMode, raw: MediaStreamTrack, signal: AbortSignal) {
    if (raw.readyState === 'ended' || (await reopenFor(mode, raw))) return
    if (signal.aborted || !isEngineMode(mode)) return
    try {
      const suppressor = await createSuppressor(raw)
      if (signal.aborted) return suppressor.stop()
      signal.addEventListener('abort', suppressor.stop)
      send(suppressor.track)
    } catch (error) {
      console.warn(`${mode} noise suppression unavailable; using raw mic`, error)
      if (!signal.aborted) onFallback()
    }
  }

  /** Called after every change of mode, microphone or mesh. Without a microphone it only ends what ran before. */
  return function apply(mode: NsMode, raw: MediaStreamTrack | null) {
    current.abort()
    current = new AbortController()
    if (!raw) return
    // The person is heard while the engine is being built.
    if (raw.readyState === 'live') send(raw)
    const { signal } = current
    const cancel = clock.after(isEngineMode(mode) ? ENGINE_ACTIVATE_DEBOUNCE_MS : 0, () => void run(mode, raw, signal))
    signal.addEventListener('abort', cancel)
  }
}
