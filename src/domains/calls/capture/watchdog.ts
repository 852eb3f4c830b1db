/*
 * Polls a camera track for new frames and asks the camera's owner to restart it, or to give up,
 * when they stop coming. Each poll reads a frame count, steps the stall state with it, and hands a
 * stalled verdict to onStall, which weighs it against the restart budget. Starting a watch aborts
 * the one before, but the budget outlives single watches, so restarts over successive tracks count
 * together until it is reset.
 */
import { errMessage } from '../devices/failures.ts'
import type { LocalCall, MediaSenders } from './local-call.ts'
import {
  CAMERA_WATCH,
  newStallState,
  noteRestart,
  type RestartBudget,
  restartDecision,
  type StallVerdict,
  stepStall,
} from './stall.ts'

interface WatchedCamera {
  /** A switch or restart is under way. A stall then waits, and costs nothing. */
  changing(): boolean
  restart(track: MediaStreamTrack): void
  giveUp(): void
}

/**
 * Prefers the track's own count and asks the mesh only when the track has none. Without a mesh or
 * a count there, frames is null and via is 'none'.
 */
async function readFrames(track: MediaStreamTrack, mesh: MediaSenders | null) {
  const stats = 'stats' in track ? track.stats : null
  const own = typeof stats === 'object' && stats !== null && 'totalFrames' in stats ? stats.totalFrames : null
  if (typeof own === 'number') return { frames: own, via: 'track' }
  const frames = (await mesh?.cameraSourceFrames()) ?? null
  return { frames, via: frames === null ? 'none' : 'sender' }
}

function describeTrack(track: MediaStreamTrack): string {
  const { width, height, frameRate } = track.getSettings()
  // A missing or zero side prints as ?x?. With 1280, 720 and 29.97 the result ends in 1280x720@30.
  const size = width && height ? `${width}x${height}` : '?x?'
  return `"${track.label || 'camera'}" ${size}${frameRate ? `@${Math.round(frameRate)}` : ''}`
}

const describeStall = (track: MediaStreamTrack, stall: StallVerdict & { stalled: true }, via: string) =>
  `reason=${stall.reason} for ${Math.round(stall.stalledMs)}ms, frames=${stall.frames ?? 'n/a'} (via ${via}), ` +
  `muted=${track.muted}, ${describeTrack(track)}, window=${document.visibilityState ?? '?'}`

/** Decides when a frozen camera is restarted or given up. It touches neither track nor mesh itself. */
export function createCameraWatchdog({ clock, mesh }: Pick<LocalCall, 'clock' | 'mesh'>, camera: WatchedCamera) {
  // Kept outside the watch, because each restart opens a new watch and a budget made there would
  // start empty every time.
  let budget: RestartBudget = []
  // A controller that nothing listens to yet, so stop can be called before the first watch.
  let watch = new AbortController()
  let waitLogged = false

  const stop = () => watch.abort()
  const msSince = (time: number) => Math.round(clock.monotonic() - time)

  // The signal removes both listeners with the watch, so a replaced track logs nothing more.
  function logMutes(track: MediaStreamTrack, signal: AbortSignal) {
    let mutedAt: number | null = null
    const onMute = () => {
      mutedAt = clock.monotonic()
      console.info(`[camera] mute (${describeTrack(track)})`)
    }
    const onUnmute = () => {
      // The time is unknown when the track was already muted as the watch began.
      console.info(`[camera] unmute after ${mutedAt === null ? '?' : msSince(mutedAt)}ms`)
      mutedAt = null
    }
    track.addEventListener('mute', onMute, { signal })
    track.addEventListener('unmute', onUnmute, { signal })
  }

  function onStall(track: MediaStreamTrack, detail: string) {
    const log = (outcome: string) => console.warn(`[camera] stall: ${detail} — ${outcome}`)
    // Asked first, so a stall during a change never reaches the budget.
    const decision = camera.changing() ? 'changing' : restartDecision(budget, clock.monotonic())
    if (decision === 'changing' || decision === 'wait') {
      // The stall comes back with every poll while it waits, so only the first one is logged.
      if (!waitLogged) log(decision === 'wait' ? 'waiting out the backoff' : 'a camera change is under way, waiting')
      waitLogged = true
      return
    }
    // Ends the watch before acting, or the next poll would report the same stall again.
    stop()
    if (decision === 'give-up') {
      log(`${budget.length} restarts did not hold, turning the camera off`)
      return camera.giveUp()
    }
    budget = noteRestart(budget, clock.monotonic())
    log(`restarting (${budget.length}/${CAMERA_WATCH.maxRestarts})`)
    camera.restart(track)
  }

  /** Ends the watch before it. `restartedAt` is when the restart that opened this track began. */
  function watchCameraStall(track: MediaStreamTrack, restartedAt?: number) {
    stop()
    watch = new AbortController()
    waitLogged = false
    const { signal } = watch
    let state = newStallState(clock.monotonic())
    let sampling = false

    async function sample() {
      if (track.readyState !== 'live') return stop()
      const { frames, via } = await readFrames(track, mesh())
      // The watch may have been stopped or replaced during the read, and this result must not
      // restart a track that is no longer watched.
      if (signal.aborted) return
      const next = stepStall(state, { now: clock.monotonic(), frames, muted: track.muted })
      if (restartedAt !== undefined && next.state.sawFrame && !state.sawFrame) {
        console.info(`[camera] first frame ${msSince(restartedAt)}ms after the restart`)
      }
      state = next.state
      if (next.verdict.stalled) onStall(track, describeStall(track, next.verdict, via))
      else waitLogged = false
    }

    async function tick() {
      // A read can outlast the poll interval. Overlapping samples would both step from the same
      // old state.
      if (sampling) return
      sampling = true
      // A failed read costs one poll. Without the catch, sampling would stay true and end the
      // polling for good.
      await sample().catch((error: unknown) => console.warn('[camera] watchdog sample failed', errMessage(error)))
      sampling = false
    }

    logMutes(track, signal)
    // What clock.every returns is called on abort, which ends the polling.
    signal.addEventListener('abort', clock.every(CAMERA_WATCH.pollMs, tick))
  }

  function resetCameraStallBudget() {
    budget = []
  }

  return { watchCameraStall, resetCameraStallBudget, stop }
}
