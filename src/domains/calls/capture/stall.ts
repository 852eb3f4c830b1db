// A camera can stop delivering frames while its track still reads as live.

export const CAMERA_WATCH = {
  pollMs: 1000,
  /** A webcam in low light drops to five frames a second, far inside this. */
  stallMs: 4000,
  /** One late sample, as after sleep, is no stall. */
  minFlatSamples: 3,
  firstFrameMs: 10_000,
  /** The least wait after the latest restart, by the number of restarts in the window. */
  backoffMs: [0, 10_000, 30_000],
  maxRestarts: 3,
  windowMs: 300_000,
} as const

interface StallState {
  lastFrames: number | null
  lastProgressAt: number
  flatSamples: number
  sawFrame: boolean
  mutedSince: number | null
  mutedSamples: number
}

interface Sample {
  now: number
  /** Null when no counter can be read. */
  frames: number | null
  muted: boolean
}

export type StallVerdict =
  { stalled: false } | { stalled: true; reason: 'frames' | 'muted'; stalledMs: number; frames: number | null }

export const newStallState = (now: number): StallState => ({
  lastFrames: null,
  lastProgressAt: now,
  flatSamples: 0,
  sawFrame: false,
  mutedSince: null,
  mutedSamples: 0,
})

function counted(state: StallState, { now, frames }: Sample): StallState {
  if (frames === null) return state
  if (state.lastFrames === null) return { ...state, lastFrames: frames }
  if (frames === state.lastFrames) return { ...state, flatSamples: state.flatSamples + 1 }
  const sawFrame = state.sawFrame || frames > state.lastFrames
  return { ...state, lastFrames: frames, lastProgressAt: now, flatSamples: 0, sawFrame }
}

function verdictOf(state: StallState, { now, frames }: Sample): StallVerdict {
  const { stallMs, firstFrameMs, minFlatSamples } = CAMERA_WATCH
  if (frames !== null && state.flatSamples < minFlatSamples) return { stalled: false }
  const flatMs = now - state.lastProgressAt
  if (frames !== null && flatMs >= (state.sawFrame ? stallMs : firstFrameMs)) {
    return { stalled: true, reason: 'frames', stalledMs: flatMs, frames }
  }
  const mutedMs = now - (state.mutedSince ?? now)
  if (mutedMs < stallMs || state.mutedSamples < minFlatSamples) return { stalled: false }
  return { stalled: true, reason: 'muted', stalledMs: mutedMs, frames }
}

export function stepStall(before: StallState, sample: Sample): { state: StallState; verdict: StallVerdict } {
  const state = {
    ...counted(before, sample),
    mutedSince: sample.muted ? (before.mutedSince ?? sample.now) : null,
    mutedSamples: sample.muted ? before.mutedSamples + 1 : 0,
  }
  return { state, verdict: verdictOf(state, sample) }
}

/** The times of the restarts made, oldest first. */
export type RestartBudget = readonly number[]

const recent = (budget: RestartBudget, now: number) => budget.filter((at) => now - at < CAMERA_WATCH.windowMs)

export function restartDecision(budget: RestartBudget, now: number): 'restart' | 'wait' | 'give-up' {
  const restarts = recent(budget, now)
  if (restarts.length >= CAMERA_WATCH.maxRestarts) return 'give-up'
  const sinceLatest = now - (restarts.at(-1) ?? now)
  return sinceLatest < (CAMERA_WATCH.backoffMs[restarts.length] ?? 0) ? 'wait' : 'restart'
}

export const noteRestart = (budget: RestartBudget, now: number): RestartBudget => [...recent(budget, now), now]
