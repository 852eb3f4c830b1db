// Notes on the page's one audio output.

export interface Note {
  /** Hz */
  freq: number
  /** Seconds from the tone's start. */
  at: number
  /** Seconds until it is silent again. */
  dur: number
  type?: 'sine' | 'triangle'
  gain?: number
  /** Seconds of the fade at its end. */
  release?: number
}

const PEAK_GAIN = 0.18
const ATTACK_S = 0.012
const RELEASE_S = 0.09
const LEAD_S = 0.01
const TAIL_S = 0.02
/** A new or sleeping output needs a moment. Tones that waited longer are stale, and would all sound at once. */
const WAKE_PATIENCE_MS = 1000

let ctx: AudioContext | null = null

function getCtx(): AudioContext | null {
  try {
    ctx ??= new AudioContext()
    return ctx
  } catch {
    return null // a machine without sound stays silent
  }
}

/** Making the output holds the page up for several frames: do it ahead of the first tone. It sleeps until then. */
export async function prepareOutput(): Promise<void> {
  if (!ctx) await getCtx()?.suspend()
}

function scheduleNote(output: AudioContext, note: Note, volume: number, startAt: number) {
  const { freq, at, dur, type = 'sine', gain = 1, release = RELEASE_S } = note
  const t0 = startAt + at
  const peak = PEAK_GAIN * volume * gain

  const envelope = output.createGain()
  envelope.gain.setValueAtTime(0, t0)
  envelope.gain.linearRampToValueAtTime(peak, t0 + ATTACK_S)
  envelope.gain.setValueAtTime(peak, t0 + Math.max(ATTACK_S, dur - release))
  envelope.gain.linearRampToValueAtTime(0, t0 + dur)

  const oscillator = output.createOscillator()
  oscillator.type = type
  oscillator.frequency.value = freq
  oscillator.connect(envelope).connect(output.destination)
  oscillator.start(t0)
  oscillator.stop(t0 + dur + TAIL_S)
}

export function playCue(notes: readonly Note[], volume: number): void {
  const output = volume > 0 && getCtx()
  if (!output) return
  const play = () => {
    const startAt = output.currentTime + LEAD_S
    for (const note of notes) scheduleNote(output, note, volume, startAt)
  }
  if (output.state === 'running') play()
  else whenAwake(output, play)
}

function whenAwake(output: AudioContext, play: () => void) {
  const giveUpAt = performance.now() + WAKE_PATIENCE_MS
  output.resume().then(
    () => performance.now() <= giveUpAt && play(),
    (error) => console.warn('[notify] no sound:', error),
  )
}

/** Returns the function that starts a repeating tone. Only one runs at a time; stopping lets a burst finish. */
export function repeating(notes: readonly Note[], periodMs: number) {
  let running: ReturnType<typeof setInterval> | undefined
  return (volume: number): (() => void) => {
    clearInterval(running)
    playCue(notes, volume)
    const timer = setInterval(() => playCue(notes, volume), periodMs)
    running = timer
    return () => clearInterval(timer)
  }
}
