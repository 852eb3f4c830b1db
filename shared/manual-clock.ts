import type { Clock } from './clock.ts'

interface ManualClock extends Clock {
  /** Runs every timer that falls due on the way, each at its own time. */
  advance(ms: number): void
  /** Time passes and no timer runs, as while the machine sleeps; overdue ones run at the next `advance`. */
  jump(ms: number): void
  /** Sets the time of day forward, or back with a negative `ms`. No time passes for timers and `monotonic`. */
  shiftTimeOfDay(ms: number): void
  pendingTimers(): number
}

interface Timer {
  dueAt: number
  run(): void
  repeatMs?: number
}

/** The clock of tests: it moves only when told. */
export function manualClock(startAt = Date.UTC(2026, 0, 5, 9)): ManualClock {
  let now = 0
  let timeOfDayAtZero = startAt
  const timers = new Set<Timer>()

  const arm = (timer: Timer) => {
    timers.add(timer)
    return () => void timers.delete(timer)
  }
  const nextDue = (until: number) => [...timers].filter((t) => t.dueAt <= until).sort((a, b) => a.dueAt - b.dueAt)[0]

  return {
    now: () => timeOfDayAtZero + now,
    monotonic: () => now,
    after: (ms, run) => arm({ dueAt: now + ms, run }),
    every: (ms, run) => arm({ dueAt: now + ms, run, repeatMs: ms }),
    advance(ms) {
      const until = now + ms
      for (let timer = nextDue(until); timer; timer = nextDue(until)) {
        now = Math.max(now, timer.dueAt)
        if (timer.repeatMs === undefined) timers.delete(timer)
        else timer.dueAt = now + timer.repeatMs
        timer.run()
      }
      now = until
    },
    jump(ms) {
      now += ms
    },
    shiftTimeOfDay(ms) {
      timeOfDayAtZero += ms
    },
    pendingTimers: () => timers.size,
  }
}
