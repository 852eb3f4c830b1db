import type { Clock } from '../../../shared/clock.ts'
import type { Point } from './desktop.ts'

const WATCH_TICK_MS = 250
const TAKEOVER_PX = 40
const TAKEOVER_STRIKES = 2
const IDLE_PX = 4
const IDLE_RESUME_TICKS = 10

export type TakeoverWatch = ReturnType<typeof startTakeoverWatch>

/** Pauses control when the cursor leaves the place where the gate put it, and resumes once it has come to rest. */
export function startTakeoverWatch(clock: Clock, cursor: () => Point, onPaused: (paused: boolean) => void) {
  let lastCursor = cursor()
  let lastInjectedDip = lastCursor
  let paused = false
  /** Successive ticks that speak for changing `paused`. */
  let ticks = 0

  const hasLeft = ({ x, y }: Point) => Math.hypot(x - lastInjectedDip.x, y - lastInjectedDip.y) > TAKEOVER_PX
  const isStill = ({ x, y }: Point) => Math.max(Math.abs(x - lastCursor.x), Math.abs(y - lastCursor.y)) <= IDLE_PX

  function tick() {
    const now = cursor()
    ticks = (paused ? isStill(now) : hasLeft(now)) ? ticks + 1 : 0
    lastCursor = now
    if (ticks < (paused ? IDLE_RESUME_TICKS : TAKEOVER_STRIKES)) return
    ticks = 0
    paused = !paused
    lastInjectedDip = now
    onPaused(paused)
  }

  return {
    isPaused: () => paused,
    injectedAt(dip: Point) {
      lastInjectedDip = dip
    },
    stop: clock.every(WATCH_TICK_MS, tick),
  }
}
